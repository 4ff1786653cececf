/*
 * Builds the HTML of the detection card as one string, with style and script inline. Title and
 * subtitle pass through escapeHtml on their way in; of the meeting link only its presence is used,
 * for a button label and a boolean. In the page, runOverlay ties the buttons to
 * window.detectionOverlay, whose calls act on the card that the main process holds.
 */
import type { Api } from '../../../bridge/define';
import type { detectionOverlay } from '../../../bridge/detection-overlay';
import { AUTO_DISMISS_MS, type OverlayRequest } from './overlay';

/** The page of the card, whole: it loads nothing. Its texts come from outside, its link stays here. */
export function getOverlayHtml({ title, subtitle, meetLink }: OverlayRequest, logo: string) {
  // The policy forbids every load but images from data URLs, so the logo has to be one; without a
  // logo the letter T takes its place. Putting a function into the template yields its source
  // text, which the script calls at once.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:;
  style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<title>Meeting detected</title>
<style>${STYLE}</style>
<body>
  <header>
    <span id="mark">${logo ? `<img src="${logo}" alt="">` : 'T'}</span>
    <i id="dot"></i>
    <h1>${escapeHtml(title)}</h1>
    <button id="close" title="Close" aria-label="Close">×</button>
  </header>
  <p>${escapeHtml(subtitle)}</p>
  <footer>
    <button id="record"><i></i>${meetLink ? 'Join &amp; Record' : 'Record'}</button>
    <button id="dismiss">Dismiss</button>
  </footer>
  <div id="time"></div>
  <script>(${runOverlay})(window.detectionOverlay, ${Boolean(meetLink)})</script>`;
}

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
  '`': '&#96;',
};

/**
 * One pass over the text, so the ampersands it puts in are not escaped again. Each letter in the
 * pattern needs an entry in ENTITIES, or the word "undefined" would take its place.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"'`]/g, (letter) => ENTITIES[letter]!);

/**
 * The window takes this as its background colour too, so it matches before the page is drawn.
 */
export const GROUND = '#1a1918';

/**
 * The bar runs out in AUTO_DISMISS_MS, the time after which the card closes by itself. The left
 * margin of 44px puts subtitle and buttons under the title: 22 for the mark, 6 for the dot and two
 * gaps of 8. The body drags the window, so buttons need no-drag to get their clicks.
 */
const STYLE = `
:root { --ground: ${GROUND}; --ink: #fff; --record: #dc2626; --live: #f87171; }
* { box-sizing: border-box; margin: 0; padding: 0; }
html, body { height: 100%; overflow: hidden; user-select: none; }
body {
  display: flex; flex-direction: column; gap: 3px; padding: 10px 10px 0 12px;
  background: var(--ground); color: var(--ink); font: 12px system-ui, sans-serif;
  -webkit-app-region: drag;
}
header { display: flex; align-items: center; gap: 8px; }
#mark {
  width: 22px; height: 22px; flex: none; border-radius: 6px; font-weight: 700;
  display: grid; place-items: center; background: color-mix(in srgb, var(--ink) 10%, transparent);
}
#mark img { width: 14px; height: 14px; object-fit: contain; filter: brightness(0) invert(1); }
#dot {
  width: 6px; height: 6px; flex: none; border-radius: 50%; background: var(--live);
  animation: pulse 2s ease-in-out infinite;
}
h1, p { white-space: nowrap; overflow: hidden; text-overflow: ellipsis; }
h1 { flex: 1; font-size: 13px; font-weight: 600; }
p, footer { margin-left: 44px; }
p { margin-right: 8px; color: color-mix(in srgb, var(--ink) 62%, transparent); font-size: 11px; }
footer { display: flex; gap: 6px; margin-top: 5px; }
button {
  display: flex; align-items: center; gap: 6px; height: 26px; padding: 0 12px; border: 0;
  border-radius: 13px; background: none; color: inherit; font: 500 12px system-ui, sans-serif;
  cursor: pointer; -webkit-app-region: no-drag;
}
button:hover { background: color-mix(in srgb, var(--ink) 12%, transparent); }
button:focus-visible { outline: 2px solid var(--ink); outline-offset: 1px; }
#close { width: 22px; height: 22px; padding: 0; justify-content: center; font-size: 15px; }
#close, #dismiss { color: color-mix(in srgb, var(--ink) 75%, transparent); }
#record { background: var(--record); }
#record:hover { background: color-mix(in srgb, var(--record) 88%, var(--ink)); }
#record i { width: 6px; height: 6px; border-radius: 50%; background: var(--ink); }
#time {
  position: fixed; inset: auto 0 0; height: 2px; background: var(--live); transform-origin: left;
  animation: run-out ${AUTO_DISMISS_MS}ms linear forwards;
}
@keyframes pulse { 50% { opacity: 0.3; } }
@keyframes run-out { to { transform: scaleX(0); } }
@media (prefers-reduced-motion: reduce) { #dot { animation: none; } }
`;

/** Runs in the page, as text: it uses nothing outside itself. */
function runOverlay(overlay: Api<typeof detectionOverlay>, hasLink: boolean): void {
  const onClick = (id: string, react: () => void) =>
    document.getElementById(id)?.addEventListener('click', react);
  onClick('close', overlay.dismiss);
  onClick('dismiss', overlay.dismiss);
  // Join has to come first: record takes the card away, and join would then find no link.
  onClick('record', () => {
    if (hasLink) overlay.join();
    overlay.record();
  });
}
