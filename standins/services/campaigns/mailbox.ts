/*
 * Serves the mailbox: a list of sent messages, a page for each of them, and the form by which its
 * recipient answers. `answerMailbox` picks the page by the path, and `findMessage` looks through
 * the books of all users, so no user is asked for. Reading a message has an effect, as showing its
 * page marks it as opened. Texts from messages and from the search field are escaped on their way
 * into the HTML; the body of an e-mail goes through `safeHtml` instead, which gives some tags
 * back.
 */
import { BadRequest, fields, type Incoming, type Reply, text } from '../http';
import { escapeHtml, shell } from '../page';
import type { Store } from '../store';
import { allBooks } from './book';
import { answer, findMessage, open } from './mail';
import type { Message } from './records';

const SHOWN = 100;

/** What campaigns sent, as the people see it to whom it went: they open it, and may answer. */
export function answerMailbox(incoming: Incoming, store: Store): Reply {
  const { method, path, query, body, request } = incoming;
  // "/mailbox/abc" splits into "", "mailbox" and "abc"; for "/mailbox" there is no third part, and
  // the list is shown.
  const id = path.split('/')[2];
  if (!id) return page('Mailbox', listPage(store, query.get('to') ?? ''));
  const found = findMessage(store, id);
  if (!found) return page('Mailbox', `${BACK}<h1>This message isn’t here</h1>`, 404);

  // Comes before `open`, so a post alone doesn't mark the message as opened. A request without an
  // `Origin` header is refused as well.
  if (method === 'POST') {
    // No other website may answer in somebody's name.
    if (request.headers.origin !== `http://${request.headers.host}`) {
      throw new BadRequest('Answers are written on the page of the message');
    }
    const words = text(fields(body).answer).trim();
    if (words) answer(store, found, words);
    // With 303 the browser fetches the page anew by GET, so a reload doesn't send the answer
    // twice. A blank answer ends here too, but isn't stored.
    return { status: 303, headers: { location: path } };
  }
  open(store, found);
  return page(found.message.subject || 'Message', messagePage(found.message));
}

function listPage(store: Store, to: string): string {
  const wanted = to.trim().toLowerCase();
  // A blank search is part of any text and so finds everything. Bounced messages reached nobody
  // and are left out. The times are ISO strings in UTC, which sort by date when compared as text.
  const found = Object.values(allBooks(store))
    .flatMap(({ messages }) => messages)
    .filter((one) => !one.has_bounced && `${one.name} ${one.to}`.toLowerCase().includes(wanted))
    .sort((a, b) => (a.sent_at < b.sent_at ? 1 : -1));
  // `found` itself stays whole, because the line below the list needs the full number: "The latest
  // 100 of 250."
  const rows = found.slice(0, SHOWN).map(
    (one) => `
    <li><a href="/mailbox/${one.id}"${one.opened_at ? '' : ' class="new"'}>
      <span>${escapeHtml(one.name || one.to)}</span><time>${shortTime(one.sent_at)}</time>
      <b>${escapeHtml(one.subject || one.body)}</b>
      ${one.answers.length > 0 ? '<i>answered</i>' : ''}
    </a></li>`,
  );
  return `
    <h1>Mailbox</h1>
    <p class="lead">Everything that campaigns and tests have sent. Open a message to read it as the person it went to, and answer.</p>
    <form action="/mailbox"><label>Only to
      <input name="to" value="${escapeHtml(to)}" placeholder="a name or an address"></label></form>
    ${rows.length > 0 ? `<ul>${rows.join('')}</ul>` : '<p class="lead">Nothing has been sent.</p>'}
    ${found.length > SHOWN ? `<p class="lead">The latest ${SHOWN} of ${found.length}.</p>` : ''}
    <footer>This page is on your own machine. No message has left it.</footer>`;
}

function messagePage(message: Message): string {
  // Only an e-mail's body is HTML. The others are plain text, whose line breaks survive through
  // the `plain` style.
  const { id, kind, from, name, to, subject, body, sent_at, planned, answers } = message;
  const known = name ? `${escapeHtml(name)} · ${escapeHtml(to)}` : escapeHtml(to);
  const titles = { email: subject, message: 'LinkedIn message', invitation: 'LinkedIn invitation' };
  return `${BACK}
    <h1>${escapeHtml(titles[kind] || '(no subject)')}</h1>
    <dl><dt>From</dt><dd>${escapeHtml(from)}</dd><dt>To</dt><dd>${known}</dd>
      <dt>Sent</dt><dd>${shortTime(sent_at)}${planned ? `, on the campaign’s schedule ${escapeHtml(planned)}` : ''}</dd></dl>
    <article>${kind === 'email' ? safeHtml(body) : `<p class="plain">${escapeHtml(body)}</p>`}</article>
    ${answers.map((one) => `<article class="answer"><small>Answered ${shortTime(one.at)}</small><p class="plain">${escapeHtml(one.text)}</p></article>`).join('')}
    <form method="post" action="/mailbox/${id}">
      <label>Answer as ${escapeHtml(name || to)}
        <textarea name="answer" rows="4" required></textarea></label>
      <button class="primary">Send answer</button>
    </form>`;
}

const TAGS = 'p|br|strong|b|em|i|u|s|strike|ul|ol|li|h1|h2|h3|blockquote|hr|span|div';

/** Everything is text, but for plain tags and links that lead to the web or to a mail. */
export function safeHtml(html: string): string {
  // The order matters. First everything is escaped, then bare tags are given back, then links are
  // rebuilt with nothing but their address kept. Entities that the text had before come last:
  // restored any earlier, angle brackets written as entities would be taken for a real tag.
  return escapeHtml(html.replaceAll('&nbsp;', ' '))
    .replace(new RegExp(`&#60;(/?(?:${TAGS}|a) ?/?)&#62;`, 'g'), '<$1>')
    .replace(
      /&#60;a (?:(?!&#62;).)*?href=&#34;((?:https?:|mailto:)(?:(?!&#34;).)*)&#34;(?:(?!&#62;).)*&#62;/g,
      '<a href="$1" rel="noreferrer" target="_blank">',
    )
    .replace(/&#38;(amp|lt|gt|quot|#\d+);/g, '&$1;');
}

/**
 * No time zone is given, so this is the zone of the machine that runs the code, unlike `planned`,
 * which is in the campaign's.
 */
const shortTime = (date: string) =>
  new Date(date).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });

const BACK = '<nav><a href="/mailbox">← Mailbox</a></nav>';

/**
 * `no-store` has the list and the answers fetched afresh. The policy lets no script or image load;
 * inline styles must stay allowed, since `STYLE` is put into the page itself.
 */
const page = (title: string, content: string, status = 200): Reply => ({
  status,
  body: shell(title, `<style>${STYLE}</style>${content}`),
  headers: {
    'cache-control': 'no-store',
    'content-security-policy':
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
  },
});

/**
 * The backslash in `content` is doubled because this is a template string: CSS gets a single one,
 * and with it a non-breaking space that gives empty paragraphs their height.
 */
const STYLE = `
body { place-items: start center; }
main { max-width: 620px; }
a { color: var(--accent); }
nav { margin-bottom: 16px; font-size: 13px; }
ul { margin: 16px 0; padding: 0; list-style: none; }
li a { display: grid; grid-template-columns: 1fr auto; gap: 0 12px; padding: 10px 0;
  border-top: 1px solid var(--line); color: var(--text); text-decoration: none; }
li a:hover { background: var(--hover); }
li b { overflow: hidden; font-weight: 400; text-overflow: ellipsis; white-space: nowrap; }
li .new, li .new b { font-weight: 600; }
li time, li i, dl, small { color: var(--muted); font-size: 13px; }
dl { display: grid; grid-template-columns: auto 1fr; gap: 2px 12px; }
dd { margin: 0; overflow-wrap: anywhere; }
article { margin: 16px 0; padding: 16px 18px; border: 1px solid var(--line); border-radius: 12px;
  overflow-wrap: anywhere; }
article > :first-child { margin-top: 0; }
article > :last-child { margin-bottom: 0; }
article ul, article ol { margin: 8px 0; padding-left: 22px; list-style: revert; }
article p:empty::after { content: "\\a0"; }
.answer { margin-left: 32px; background: var(--hover); }
.plain { white-space: pre-wrap; }
textarea { width: 100%; padding: 9px 11px; border: 1px solid var(--line); border-radius: 8px;
  background: var(--bg); color: var(--text); font: inherit; }
form .primary { margin-top: 10px; padding: 9px 16px; }`;
