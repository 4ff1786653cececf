/*
 * Works through the chat and the ways to find things again: the search over everything, the
 * activity view and the menu of conversations. One user stays signed in throughout, and later
 * tests look for conversations that earlier ones began, so the order counts. An agent at work
 * shows a stop button; waiting for it to vanish is how a test knows that a reply is complete.
 */
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const { button, replies, say } = user;
const option = (name: string | RegExp) => user.page.getByRole('option', { name });
const sent = () => user.page.getByRole('article', { name: 'You' });
const stopButton = () => button('Stop agent (Esc)');
const activity = () => user.page.getByRole('dialog', { name: 'Activity' });

beforeAll(async () => {
  await user.open();
  await user.signIn();
  await button('Chat').click();
});

test('an empty conversation knows whom Maya looks for, and one click begins the search', async () => {
  // Leaves the wording of the greeting open: it has to end in the name, with or without a question
  // mark.
  await user.page.getByRole('heading', { name: /\w, Maya\??$/ }).waitFor();
  await user.page.getByText('Targeting VP Sales at B2B SaaS companies').waitFor();
  await button('Find leads').click();
  await replies().getByText('Here are all 2').waitFor();
  await stopButton().waitFor({ state: 'detached' });
});

test('a routine runs from the keyboard; what it did stands under Today, and can be asked about', async () => {
  await user.page.evaluate(() => window.api.cron.syncSkillSave('tindral-morning-briefing'));
  // Leaves the chat first, to show that the shortcut works from another screen and brings the user
  // back.
  await button('Accounts').click();
  await user.page.keyboard.press('Control+K');
  await user.page.keyboard.type('morning');
  await option(/^Morning Briefing Begin/).click();
  await replies().getByText('Here is your briefing').waitFor();
  await stopButton().waitFor({ state: 'detached' });

  await button('New conversation').click();
  await button('Ask about Morning Briefing job').click();
  await replies().getByText('Morning Briefing runs every day at 8:00').waitFor();
});

test('a sentence that was said is found from anywhere, and Enter leads to it', async () => {
  // The question at the end of the test before may still be being answered.
  await stopButton().waitFor({ state: 'detached' });
  await button('Accounts').click();
  await user.page.keyboard.press('Control+K');
  await user.page.keyboard.type('are all 2');
  // Enter takes what the list offers at that moment, so the result has to be there first.
  await option(/Here are all 2/).waitFor();
  await user.page.keyboard.press('Enter');
  // The words searched for stood in the reply. Seeing the question that led to it shows that the
  // right conversation was opened.
  await sent().getByText('Find 2 new VP Sales').waitFor();
});

test('search finds a person, a dataset and a campaign, opens what is chosen and remembers', async () => {
  await button('Search everything').click();
  await user.page.keyboard.type('revops');
  await option(/^Ines Calder/).waitFor();
  await option(/^RevOps leaders in Europe/).waitFor();
  await option(/^RevOps round table/).click();
  await user.page.getByRole('heading', { name: 'RevOps round table' }).waitFor();
  await button('Chat').click();
  await button('Search everything').click();
  // A name given as a string matches any part, in either case, and Playwright refuses to click
  // when several options match. So this passes while the remembered search is offered and "RevOps
  // round table" isn't listed beside it.
  await option('revops').click();
  await option(/^Ines Calder/).click();
  await user.page.getByText('ines.calder@oakline.example').first().waitFor();
});

test('one sees what goes on in two conversations, stops one, and Escape stops none', async () => {
  await button('Chat').click();
  await button('New conversation').click();
  await say('Open your browser and take your time');
  await button('New conversation').click();
  await say('Write a long reply');
  // The reply must have begun, so that two agents are at work when Escape is pressed.
  await replies().getByText('Outreach, step by step').waitFor();
  await button('Search everything').click();
  // Escape is also the key that stops an agent. With the search open it may close just that, which
  // "2 running" then proves.
  await user.page.keyboard.press('Escape');
  await user.page.keyboard.press('Control+\\');
  await activity().getByText('2 running').waitFor();
  await activity()
    .getByRole('button', { name: /^Stop Open/ })
    .click();
  // The stopped conversation moves to those that need the user, while the other runs on to its end
  // and is listed as completed.
  await activity().getByRole('region', { name: 'Needs Input' }).getByText('Stopped').waitFor();
  await activity()
    .getByRole('region', { name: 'Completed Today' })
    .getByRole('button', { name: /^Write a Long/ })
    .click();
  await replies().getByText('Begin with the first step').waitFor();
});

test('a message far back in a conversation is brought into view', async () => {
  await button('New conversation').click();
  await user.page.keyboard.press('Control+K');
  await user.page.keyboard.type('write a long');
  await option(/^Write a long reply ?in /).click();
  const asked = sent().getByText('Write a long reply');
  // The position is measured from the top of the window: a question scrolled out above a long
  // reply has a negative y. While it isn't drawn yet there is no box, the comparison fails and the
  // poll tries again.
  await expect.poll(async () => (await asked.boundingBox())?.y).toBeGreaterThan(0);
});

test('the menu of conversations opens what was typed', async () => {
  // The menu's button bears the title of the open conversation, here the one the test before has
  // opened.
  await button(/^Write a long/i).click();
  await user.page.getByRole('combobox', { name: 'Search tasks' }).fill('open your browser');
  await user.page.keyboard.press('Enter');
  await sent().getByText('Open your browser').waitFor();
  // Stopped in the activity view, the agent itself has stopped.
  await replies().getByText('Stopped before it was finished').waitFor();
});
