import type { Reply } from './http';

/** A page of the local services, in their common look. */
export function shell(title: string, content: string): string {
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
<style>${STYLE}</style>
</head>
<body><main>${content}</main></body>
</html>`;
}

/** The answer that shows one. */
export const pageReply = (html: string, status = 200): Reply => ({
  status,
  body: html,
  headers: { 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' },
});

export function escapeHtml(value: string): string {
  return value.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

const STYLE = `
:root { color-scheme: light dark; --bg: #faf8f5; --card: #fff; --text: #2b2622; --muted: #7a7068;
  --line: #e8e2da; --hover: #f6f2ec; --accent: #b8573a; --on-accent: #fff; --error: #b3372a; }
@media (prefers-color-scheme: dark) { :root { --bg: #1b1917; --card: #242120; --text: #ece6df;
  --muted: #a0968c; --line: #38332f; --hover: #2d2926; --accent: #d97a5b; --on-accent: #1b1917;
  --error: #ef8a7c; } }
* { box-sizing: border-box; }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px;
  background: var(--bg); color: var(--text); font: 15px/1.5 system-ui, sans-serif; }
main { width: 100%; max-width: 400px; padding: 36px 32px 24px; background: var(--card);
  border: 1px solid var(--line); border-radius: 16px; }
h1 { margin: 0; font-size: 22px; font-weight: 600; letter-spacing: -0.01em; }
.lead { margin: 4px 0 24px; color: var(--muted); }
.lead strong { color: var(--text); font-weight: 600; }
button, input { font: inherit; color: inherit; }
button { cursor: pointer; border-radius: 10px; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
.account { display: flex; gap: 12px; align-items: center; width: 100%; padding: 12px;
  background: none; border: 1px solid var(--line); text-align: left; }
.account + .account { margin-top: 8px; }
.account:hover { background: var(--hover); }
.account b, .account small { display: block; }
.account b { font-weight: 600; }
.account small { color: var(--muted); font-size: 13px; }
.face { display: grid; place-items: center; width: 36px; height: 36px; border-radius: 50%;
  background: var(--accent); color: var(--on-accent); font-weight: 600; }
details { margin: 8px 0; border: 1px solid var(--line); border-radius: 10px; }
summary { padding: 12px; cursor: pointer; border-radius: 10px; }
summary:hover { background: var(--hover); }
details form { display: grid; gap: 12px; padding: 4px 12px 12px; }
label { display: grid; gap: 4px; font-size: 13px; color: var(--muted); }
input { width: 100%; padding: 9px 11px; font-size: 15px; color: var(--text); background: var(--bg);
  border: 1px solid var(--line); border-radius: 8px; }
.primary { padding: 10px; border: 0; background: var(--accent); color: var(--on-accent);
  font-weight: 600; }
.quiet { width: 100%; padding: 10px; border: 0; background: none; color: var(--muted); }
.quiet:hover { color: var(--text); }
.error { margin: 0; color: var(--error); font-size: 13px; }
footer { margin-top: 16px; padding-top: 16px; border-top: 1px solid var(--line);
  color: var(--muted); font-size: 12px; text-align: center; }`;
