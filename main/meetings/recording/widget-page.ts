/*
 * Builds the recording widget's page as one string with styles, icons, markup and script inside
 * it, since its content policy admits only inline code and `data:` images. `runWidget` travels as
 * its own source text and is called in the page with `window.recordingWidget`. Levels, times and
 * pauses then come in as events, and clicks go out as calls. The page keeps its own clock and its
 * own copy of the paused state, which is also set as a class on the body so that the styles can
 * choose what to show.
 */
import type { Api } from '../../../bridge/define';
import type { recordingWidget } from '../../../bridge/recording-widget';

/** The page of the recording widget, whole: it loads nothing. */
export function getWidgetHtml(logo: string): string {
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:;
  style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<title>Recording</title>
<style>${STYLE}</style>
<body>
  <main id="capsule">
    <div id="mark">${logo ? `<img src="${logo}" alt="">` : '<b>T</b>'}<i></i></div>
    <button id="bars" title="Open Tindral" aria-label="Open Tindral">${'<i></i>'.repeat(5)}</button>
    <button id="play" title="Resume" aria-label="Resume">${PLAY}</button>
    <time id="elapsed">0:00</time>
    <button id="pause" title="Pause/Resume" aria-label="Pause/Resume">${PAUSE}${PLAY}</button>
    <button id="stop" title="Stop recording" aria-label="Stop recording"><i></i></button>
  </main>
  <script>(${runWidget})(window.recordingWidget)</script>`;
}

/**
 * The name becomes a class, by which the styles hide the icon that doesn't fit the paused state.
 */
const icon = (name: string, path: string) =>
  `<svg class="${name}" viewBox="0 0 10 10" width="10" height="10"><path d="${path}"/></svg>`;
const PLAY = icon('when-paused', 'M2.5 1v8L9 5z');
const PAUSE = icon('when-running', 'M2 1h2v8H2zM6 1h2v8H6z');

/**
 * The capsule's 38 by 120 pixels are counted again in the window's size in widget.ts, so both must
 * change together. The window is dragged by the capsule; buttons opt out with `no-drag`, or a
 * press on them would drag instead of click.
 */
const STYLE = `
:root { --ground: #000; --ink: #fff; --recording: #f87171; }
* { box-sizing: border-box; margin: 0; padding: 0; }
html, body { height: 100%; background: transparent; overflow: hidden; user-select: none; }
body { display: grid; place-items: center; font: 500 10px system-ui, sans-serif; }
#capsule {
  width: 38px; height: 120px; padding: 9px 0 7px; border-radius: 19px;
  display: flex; flex-direction: column; align-items: center; justify-content: space-between;
  background: var(--ground); color: var(--ink); fill: var(--ink);
  box-shadow: inset 0 0 0 1px color-mix(in srgb, var(--ink) 18%, transparent);
  position: relative; -webkit-app-region: drag;
}
/* Only its opacity changes, which needs no drawing: a call is long. */
#capsule::after {
  content: ''; position: absolute; inset: 0; border-radius: inherit; pointer-events: none;
  box-shadow: inset 0 0 0 1px color-mix(in srgb, var(--recording) 60%, transparent);
  opacity: 0; animation: breathe 3s ease-in-out infinite;
}
#mark { position: relative; width: 16px; height: 16px; text-align: center; font-size: 13px; }
#mark img { width: 16px; height: 16px; object-fit: contain; filter: brightness(0) invert(1); }
#mark i {
  position: absolute; top: -2px; right: -5px; width: 5px; height: 5px; border-radius: 50%;
  background: var(--recording); animation: pulse 2s ease-in-out infinite;
}
button {
  border: 0; background: none; color: inherit; fill: inherit; cursor: pointer;
  display: flex; align-items: center; justify-content: center; -webkit-app-region: no-drag;
}
time { font-variant-numeric: tabular-nums; -webkit-app-region: no-drag; }
#bars, #play { height: 14px; width: 24px; gap: 2px; }
#bars i { width: 2px; height: 12px; border-radius: 1px; background: var(--ink);
  transform: scaleY(0.12); }
#pause, #stop { width: 20px; height: 20px; border-radius: 50%; }
#pause { background: color-mix(in srgb, var(--ink) 16%, transparent); }
#stop { background: var(--recording); }
#stop i { width: 7px; height: 7px; border-radius: 1.5px; background: var(--ink); }
button:hover { filter: brightness(1.2); }
body:not(.paused) .when-paused, body:not(.paused) #play, .paused #bars, .paused .when-running {
  display: none;
}
.paused #capsule::after, .paused #mark i { animation: none; }
.paused #mark i { opacity: 0.35; }
@keyframes pulse { 50% { opacity: 0.3; } }
@keyframes breathe { 50% { opacity: 1; } }
@media (prefers-reduced-motion: reduce) { *, ::after { animation: none !important; } }
`;

/** Runs in the page, as text: it uses nothing outside itself. */
function runWidget(widget: Api<typeof recordingWidget>): void {
  // One weight for each of the five bars in the markup, the middle one rising highest. It stands
  // in here because a constant of the module would be undefined in the page.
  const weights = [0.7, 0.9, 1, 0.95, 0.75];
  const element = (id: string) => document.getElementById(id) as HTMLElement;
  let isPaused = false;

  // The last loudness heard; the timer below draws it at its own pace, however often levels
  // arrive.
  let level = 0;
  const bars = [...element('bars').children].map((bar, index) => ({
    style: (bar as HTMLElement).style,
    weight: weights[index] ?? 1,
    height: 0.12,
    velocity: 0,
  }));
  // Each bar chases its target like a damped spring. From rest at 0.12 towards 1, the first step
  // gives a velocity of 0.88 * 0.35 * 0.6 = 0.18 and so a height of 0.30.
  setInterval(() => {
    for (const bar of bars) {
      // At most 0.075 either way: bars stir while a sound holds steady, but in silence this stays
      // below the floor of 0.12 and they lie still.
      const noise = (Math.random() - 0.5) * 0.15;
      const target = Math.max(0.12, Math.min(1, level * 1.8) * bar.weight + noise);
      bar.velocity = (bar.velocity + (target - bar.height) * 0.35) * 0.6;
      bar.height = Math.min(1, Math.max(0.08, bar.height + bar.velocity));
      bar.style.transform = `scaleY(${bar.height})`;
    }
  }, 83);
  widget.onAudioLevel((value) => {
    level = value;
  });

  // The time is counted here; the recording only sets it right.
  let before = 0;
  let since = Date.now();
  const elapsed = () => before + (isPaused ? 0 : Math.floor((Date.now() - since) / 1000));
  const showTime = () => {
    const seconds = elapsed();
    const rest = String(seconds % 60).padStart(2, '0');
    // Minutes run on past the hour: 3725 seconds show as 62:05.
    element('elapsed').textContent = `${Math.floor(seconds / 60)}:${rest}`;
  };
  setInterval(showTime, 1000);
  widget.onElapsed((seconds) => {
    before = seconds;
    since = Date.now();
    showTime();
  });
  widget.onPausedState((paused) => {
    // Read before `isPaused` changes: on pausing, this still adds the seconds since `since`; on
    // resuming, it adds none, so the pause itself isn't counted.
    before = elapsed();
    since = Date.now();
    isPaused = paused;
    document.body.classList.toggle('paused', paused);
  });

  element('bars').onclick = () => widget.click();
  element('play').onclick = () => {
    widget.click();
    widget.resume();
  };
  // The click changes nothing here; the button turns over once the paused state comes back as an
  // event.
  element('pause').onclick = () => (isPaused ? widget.resume() : widget.pause());
  element('stop').onclick = () => widget.stop();
}
