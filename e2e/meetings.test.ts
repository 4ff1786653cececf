/*
 * Adds a calendar event, edits the notes of a recorded meeting and reads them again after a
 * restart, with the services failing at chosen moments. The tests build on each other in this
 * order: the second leaves its meeting open with a changed budget and a new section, and the third
 * goes on editing there. Faults are added just before the step they should hit and cleared before
 * the next attempt, so one test shows both the failure and the recovery.
 */
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const { goTo } = user;

/**
 * Where several buttons carry the name, the last in the document is meant.
 */
const button = (name: string | RegExp) => user.button(name).last();
const tab = (name: string) => user.page.getByRole('tab', { name, exact: true });
const note = (text: string) => user.page.getByRole('textbox', { name: 'Note' }).getByText(text);

beforeAll(async () => {
  await user.open();
  await user.signIn();
  await goTo('Meetings');
});

test('an event is added, and found again in the month', async () => {
  await user.page.getByText(/\d meetings? today/).waitFor();
  await button('Add event').click();
  await user.page.getByPlaceholder('Event title').fill('Breakfast with Ada');
  // First of its day, whatever day that is.
  await user.page.getByLabel('Start time').fill('00:00');
  // Equal times are the edge case: an event from 00:00 to 00:00 is refused, and 00:40 is then
  // accepted.
  await user.page.getByLabel('End time').fill('00:00');
  await button('Create Event').click();
  await user.page.getByText('End time must be after start time').waitFor();
  await user.page.getByLabel('End time').fill('00:40');
  const events = '/api/v1/google/calendar/events';
  // The form has to stay open with its contents after the 403, since the second Enter sends the
  // same event without filling in anything again.
  await user.services.addFault({ kind: 'turned-away', path: events, status: 403 });
  await user.page.getByPlaceholder('Event title').press('Enter');
  await button('Grant Write Access').waitFor();
  await user.services.clearFaults();
  await user.page.getByPlaceholder('Event title').press('Enter');
  await user.page.getByPlaceholder('Event title').waitFor({ state: 'detached' });

  const details = user.page.getByRole('region', { name: 'Event details' });
  await details.getByText('Breakfast with Ada').waitFor();
  await user.page.getByRole('radio', { name: 'Month' }).click();
  await button('Breakfast with Ada').click();
  await details.getByText('12:00 AM – 12:40 AM').waitFor();
  await details.getByRole('button', { name: 'Record' }).waitFor();
  await user.page.keyboard.press('Escape');
  await details.waitFor({ state: 'detached' });
});

test('a meeting is found by what was said, and its notes are edited, also without a network', async () => {
  await tab('Notes').click();
  await user.page.getByLabel('Search meetings').fill('stockholm team');
  // Waits until the search has taken effect. The meeting clicked next may stand in the unfiltered
  // list too, so finding it alone would not show that the list was narrowed.
  await expect.poll(() => button(/^Product walk-through/).count()).toBe(0);
  await button(/^Quarterly review with Northfold/).click();
  await tab('Transcript').click();
  await user.page.getByText('we start with the Stockholm team in March').waitFor();
  await tab('AI notes').click();

  await note('Budget of 40,000').fill('Not this');
  // Escape gives up the edit, so the old text must be back before the next one begins.
  await user.page.keyboard.press('Escape');
  await note('Budget of 40,000').waitFor();

  await user.services.addFault({ kind: 'server-error', path: '/api/v1/meetings/*' });
  await note('Budget of 40,000').fill('Budget of 50,000 is approved');
  await user.page.keyboard.press('Enter');
  // The message has to stay until the save succeeds; "Try again" sends the edit without it being
  // typed anew.
  await user.page.getByText('Your changes could not be saved').waitFor();
  await user.services.clearFaults();
  await button('Try again').click();
  await user.page.getByText('Your changes could not be saved').waitFor({ state: 'detached' });

  // Whoever adds a section goes on writing.
  await button('Add section').click();
  // These keys go to whatever has the focus. They reach the new section just because adding it put
  // the focus there.
  await user.page.keyboard.type('Call again');
  await user.page.keyboard.press('Enter');
  await note('Call again').waitFor();
});

test('after a restart the notes are as they were left; an account leads to them', async () => {
  // Saving fails from here until the application has quit, and the edit isn't even ended with
  // Enter. Its text can come back after the restart only if the application kept it on this
  // computer.
  await user.services.addFault({ kind: 'server-error', path: '/api/v1/meetings/*' });
  await note('Call again').fill('Call again on Monday');
  await user.page.reload();
  await user.quit();
  await user.services.clearFaults();
  await user.open();
  await goTo('Accounts');
  await user.page.getByRole('searchbox', { name: 'Search accounts' }).fill('Tomas');
  await button('Open Tomas Verhoeven').click();
  await tab('Activity').click();
  await button(/^Meeting completed: Quarterly review/).click();
  await button('View meeting →').click();
  await note('Budget of 50,000 is approved').waitFor();
  await note('Call again on Monday').waitFor();
  await button('Back to meetings').click();
  await button(/^Quarterly review/).click();
  await user.page.getByLabel('Ask Tindral about this meeting').fill('Where do we start?');
  await user.page.keyboard.press('Enter');
  // Limited to the answers, as the same sentence also stands in the transcript.
  const replies = user.page.getByRole('article', { name: 'Tindral' });
  await replies.getByText('we start with the Stockholm team in March').waitFor();
});
