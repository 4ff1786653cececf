/*
 * Lets the model work a web page one step at a time. A step is checked against the schema, carried
 * out on the session's page by take, and answered by describe with the page as it then stands. The
 * names in that answer are what the model gives back as element in its next step, where first
 * looks them up.
 */
import type { Locator, Page } from 'playwright-core';
import { z } from 'zod';
import { type AgentTool, type Outcome, parametersOf } from './tool';

const MAX_TEXT = 20_000;

/**
 * The schema demands only the action. That open needs a url is checked in take, and a missing
 * element or text counts as empty there.
 */
const step = z.object({
  action: z
    .enum(['open', 'read', 'click', 'type', 'look'])
    .describe('open a url, read the page, click an element, type into a field, look at a picture'),
  url: z.url({ protocol: /^https?$/ }).optional(),
  element: z
    .string()
    .optional()
    .describe('The name of the link, button or field, as the page has it.'),
  text: z.string().optional().describe('What to type.'),
  submit: z.boolean().optional().describe('Presses Enter after typing.'),
});
type Step = z.infer<typeof step>;

export const useBrowser: AgentTool = {
  name: 'browser',
  description:
    'Works in a browser that the user can watch. Each step answers with the page as it then stands: its address, its text and the names of its elements.',
  parameters: parametersOf(step),
  prepare(input, { browser, sessionKey }) {
    const wanted = step.parse(input);
    return {
      args: shownAs(wanted),
      run: async (signal) => {
        const page = await browser.page(sessionKey);
        // The stop may have come while the page was being fetched; then the step isn't begun.
        signal.throwIfAborted();
        // Once the page is closed, whatever error the step ended with is replaced by one that
        // tells the model the reason.
        await take(wanted, page).catch((error) => {
          throw page.isClosed() ? new Error('The user has closed the page.') : error;
        });
        // take doesn't get the signal, so a stop during a step takes effect only here, after the
        // step.
        signal.throwIfAborted();
        return describe(page, wanted.action === 'look');
      },
    };
  },
};

/** In the words in which the desktop application tells steps. */
function shownAs({ action, url, element, text }: Step): Record<string, unknown> {
  if (action === 'open') return { action: 'navigate', url };
  if (action === 'look') return { action: 'screenshot' };
  if (action === 'type') return { action, text, fieldName: element };
  return { action, elementName: element };
}

/**
 * read and look match no branch: they do nothing but wait for the page, and describe does the
 * rest.
 */
async function take({ action, url, element = '', text = '', submit }: Step, page: Page) {
  if (action === 'open') {
    if (!url) throw new Error('Which page? Give its url.');
    await page.goto(url, { waitUntil: 'domcontentloaded', timeout: 30_000 });
  } else if (action === 'click') {
    const names = ['link', 'button', 'tab', 'menuitem', 'checkbox', 'radio', 'option'] as const;
    const roles = names.map((role) => page.getByRole(role, { name: element }));
    await first([...roles, page.getByText(element)], element).then((found) => found.click());
  } else if (action === 'type') {
    const fields = [page.getByLabel(element), page.getByPlaceholder(element)];
    const field = await first([page.getByRole('textbox', { name: element }), ...fields], element);
    await field.fill(text);
    if (submit) await field.press('Enter');
  }
  // A click or Enter may have led to another page, whose content has to be there before it is
  // described.
  await page.waitForLoadState('domcontentloaded');
}

async function first(places: Locator[], name: string): Promise<Locator> {
  // This waits for whichever place shows up first, so the places don't each use up a time limit.
  // Without first(), several matches would be an error.
  const any = places.reduce((all, place) => all.or(place)).first();
  await any.waitFor().catch(() => {
    throw new Error(`There is no "${name}" on this page. Read it, and use a name that is there.`);
  });
  // The order of the places is the order of preference: a link of that name wins over plain text.
  // count doesn't wait, so it is of use only after the wait above.
  for (const place of places) if ((await place.count()) > 0) return place.first();
  return any;
}

async function describe(page: Page, withPicture: boolean): Promise<Outcome> {
  const [title, content] = [await page.title(), await page.locator('body').ariaSnapshot()];
  const url = page.url();
  // A page of 20,001 characters loses its last one and gets this note, so the model knows that
  // there is more.
  const rest = content.length > MAX_TEXT ? '\n(The page goes on.)' : '';
  const text = `${title}\n${url}\n\n${content.slice(0, MAX_TEXT)}${rest}`;
  if (!withPicture) return { text, shown: { title, url } };
  // With the scale css a screen of high density doesn't make the picture larger.
  const bytes = await page.screenshot({ type: 'jpeg', quality: 60, scale: 'css' });
  return { text, picture: bytes.toString('base64'), shown: { title, url } };
}
