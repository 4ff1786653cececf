import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const answers = () => join(user.home, 'dialog-answers');
const open = () => user.open({ TINDRAL_DIALOG_ANSWERS: answers() });
const { button } = user;
const showSkills = () => button('Skills').click();

beforeAll(async () => {
  await open();
  await user.signIn();
});

test('a skill that was described runs from the chat, and is there after a restart', async () => {
  await showSkills();
  await user.page.getByRole('tab', { name: 'Build' }).click();
  await button(/^Generate with AI/).click();
  await user.page
    .getByRole('textbox', { name: 'What the agent should do' })
    .fill('Every Monday list quiet companies and draft a note');
  await button('Generate skill').click();
  await user.page.getByLabel('Name').fill('Quiet Companies');
  await user.page.getByLabel('Step 2', { exact: true }).fill('Draft a friendly note');
  await user.page.getByLabel('Step 2', { exact: true }).press('Enter');
  await user.page.keyboard.type('Ask me before you send it');
  await button('Create Skill').click();
  await user.page.getByText('“Quiet Companies” is saved').waitFor();

  await button('Chat').click();
  const message = user.page.getByLabel('Message', { exact: true });
  await message.fill('/quiet');
  await user.page.getByRole('option', { name: /quiet-companies.*yours/ }).waitFor();
  await message.press('Enter');
  const reply = user.page.getByRole('article', { name: 'Tindral' });
  await reply.getByText('Ask me before you send it').waitFor();
  expect(await user.page.getByRole('article', { name: 'You' }).innerText()).toMatch(
    /^\/quiet-companies\s+\d/,
  );

  await user.quit();
  await open();
  await showSkills();
  await button('View Quiet Companies details').click();
  await user.page.getByText(/^1 run · /).waitFor();
  await user.page.getByText('Draft a friendly note').waitFor();
});

test('an edit survives a quit, and the text before it can be had back', async () => {
  await button('Edit Quiet Companies').last().click();
  await user.page.getByLabel('Step 1', { exact: true }).fill('List silent companies');
  await user.page.getByRole('tab', { name: 'Browse' }).click();
  await button('Keep editing').click();
  await user.quit();

  await open();
  await showSkills();
  await button('Edit Quiet Companies').click();
  await button('Restore').click();
  await button('Save Changes').click();
  await button('Edit Quiet Companies').click();
  const step = user.page.getByLabel('Step 1', { exact: true });
  expect(await step.inputValue()).toBe('List silent companies');
  await button('Version History (1)').click();
  await button('Restore').click();
  await button('Restore').click();
  await expect.poll(() => step.inputValue()).toBe('List quiet companies');
  await user.page.getByRole('tab', { name: 'Browse' }).click();
});

test('a new skill is not thrown away without a question', async () => {
  await user.page.getByRole('tab', { name: 'Build' }).click();
  await button(/^Blank/).click();
  await user.page.getByLabel('Name').fill('Half a skill');
  await button('Cancel').click();
  await button('Keep editing').click();
  expect(await user.page.getByLabel('Name').inputValue()).toBe('Half a skill');
  await button('Templates').click();
  await button('Discard').click();
  await button(/^Blank/).click();
  expect(await user.page.getByLabel('Name').inputValue()).toBe('');
  await user.page.getByRole('tab', { name: 'Browse' }).click();
});

test('skills travel in a file', async () => {
  const file = join(user.home, 'mine.tindral');
  const lines = [
    { kind: 'showSaveDialog', answer: file },
    { kind: 'showOpenDialog', answer: [file] },
  ];
  writeFileSync(answers(), lines.map((line) => JSON.stringify(line)).join('\n'));
  await button('Export All').click();
  await user.page.getByText('Your skills were exported.').waitFor();
  const exported = JSON.parse(readFileSync(file, 'utf8'));
  exported.skills.push({ name: 'Broken' });
  writeFileSync(file, JSON.stringify(exported));

  await button('Delete Quiet Companies').click();
  await button('Confirm delete Quiet Companies').click();
  await user.page.getByText('was deleted').waitFor();
  await button('Import skills').click();
  await user.page.getByText(/1 skill was imported.*“Broken”: Missing/).waitFor();
  await button('View Quiet Companies details').waitFor();
});

test('a skill that no longer fits the search closes', async () => {
  await user.page.setViewportSize({ width: 1300, height: 900 });
  await button('View Quiet Companies details').click();
  const instructions = user.page.getByRole('heading', { name: 'Instructions' });
  await instructions.waitFor();
  await user.page.getByLabel('Search skills').fill('linkedin');
  await instructions.waitFor({ state: 'detached' });
});
