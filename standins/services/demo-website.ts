/*
 * Serves a small made-up website under /website by looking up a page function and wrapping its
 * result in the shared shell. Paths outside it give undefined, which lets the caller try its next
 * handler.
 */
import type { Reply } from './http';
import { escapeHtml, shell } from './page';

const PRICE = 19;

/** A small company's website, for the agent's browser to work on: its prices depend on the team. */
export function demoWebsite(path: string, query: URLSearchParams): Reply | undefined {
  // The slash or end after the name keeps a path such as /websites out.
  if (!/^\/website(\/|$)/.test(path)) return undefined;
  // One trailing slash is dropped: /website/ gives the key '' and /website/prices/ gives
  // '/prices'.
  const page = pages[path.slice('/website'.length).replace(/\/$/, '')];
  const [title, content] = page?.(query) ?? ['Not found', '<p>There is no such page.</p>'];
  const menu = '<nav><a href="/website">Home</a> · <a href="/website/prices">Prices</a></nav>';
  const body = shell(`${title} – Oakline Software`, `${menu}<h1>${title}</h1>${content}`);
  return { status: page ? 200 : 404, body };
}

const pages: Record<string, (query: URLSearchParams) => [title: string, content: string]> = {
  '': () => [
    'Planning for small workshops',
    `<p class="lead">Oakline keeps orders, people and machines on one page.</p>
     <p>Made in Leeds by nine people. This website is made up, for you to try things out.</p>`,
  ],
  '/prices': (query) => {
    // A missing value becomes 0 and a word becomes NaN; both fail the check below and show the
    // general price. With people=4 the answer is €76.
    const people = Number(query.get('people'));
    const answer =
      people > 0
        ? `<p role="status"><b>For ${people} people: €${people * PRICE} a month.</b></p>`
        : `<p class="lead">€${PRICE} a month for each person.</p>`;
    return [
      'Prices',
      `${answer}
       <form action="/website/prices">
         <label>People in your team
           <input name="people" inputmode="numeric" value="${escapeHtml(query.get('people') ?? '')}">
         </label>
         <button class="primary">Show price</button>
       </form>`,
    ];
  },
};
