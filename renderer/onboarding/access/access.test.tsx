// @vitest-environment happy-dom
import { act } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { beforeEach, expect, test, vi } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import { fakeBridge, mountSignedIn, press, signedIn } from '../../app/page-fixture';
import { loadStatus, requestAccess } from './feature-access';
import { GeoPanel } from './gated-panel';
import { WAITLIST_CONFIGS } from './waitlist-configs';
import { WaitlistGate } from './waitlist-gate';

const apiProxy = vi.fn<BridgeApi['tindral']['apiProxy']>();
/**
 * It has to resolve to something, because markSeen chains a catch onto the returned promise.
 */
const setTabSeen = vi.fn().mockResolvedValue({ success: true });

beforeEach(() => {
  // The cached status and the seen marks live here; a leftover geo mark or access row would change
  // what the next test finds.
  localStorage.clear();
  apiProxy.mockReset();
  fakeBridge({ tindral: { apiProxy }, user: { setTabSeen } });
});

const text = () => document.body.textContent;
const pressEnter = (selector: string) =>
  act(async () => {
    // It has to bubble to reach the key handler on the gate's section, and be cancelable for
    // preventDefault to have an effect.
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    document.querySelector(selector)!.dispatchEvent(event);
  });

test('what the backend leaves out stays as it was, here and after a failure', async () => {
  // Each row tests one rule of merge: 1 is turned into true, accounts is ignored because it isn't
  // a gated feature, and a string is no row at all.
  const known = {
    geo: { enabled: 1, requested: 0 },
    accounts: { enabled: false },
    skills: 'no row',
  };
  localStorage.setItem('tindral_feature_access', JSON.stringify(known));
  // Meetings is overwritten, with 'yes' read as true; the null for skills and the absent geo leave
  // the cached values standing.
  apiProxy.mockResolvedValue({
    success: true,
    data: { desktop_meetings: { enabled: 'yes', requested: false }, desktop_skills: null },
  });
  const status = {
    skills: { enabled: false, requested: false },
    geo: { enabled: true, requested: false },
    meetings: { enabled: true, requested: false },
    accounts: { enabled: true, requested: true },
    campaigns: { enabled: true, requested: true },
  };
  expect(await loadStatus()).toEqual(status);
  // The backend's names go out in the order of FEATURE_MAP, with their commas encoded as %2C.
  expect(apiProxy.mock.lastCall?.[1]).toBe(
    '/feature-access/status?features=desktop_skills%2Cdesktop_geo%2Cdesktop_meetings',
  );
  apiProxy.mockRejectedValue(new Error('offline'));
  // The first call saved its merged result, so the failed one returns the same status from the
  // cache.
  expect(await loadStatus()).toEqual(status);
  // Unlike loadStatus, requestAccess lets the failure through, so that the gate can show it.
  await expect(requestAccess('geo', {})).rejects.toThrow('offline');
});

/** The panel as somebody finds it who has followed a link there. */
async function openGeo(flags: object) {
  apiProxy.mockImplementation(async (method) =>
    method === 'GET'
      ? { success: true, data: { desktop_geo: flags } }
      : { success: false, error: 'The list is closed for today.' },
  );
  await act(async () => {
    mountSignedIn(<GeoPanel />);
  });
  // Until the status is there the panel shows only Loading, which doesn't name the module.
  await vi.waitFor(() => expect(text()).toContain('GEO'));
}

test('a refused request keeps what was written; a taken one is remembered', async () => {
  await openGeo({ enabled: false, requested: false });
  expect(text()).toContain('Video coming soon');
  // GEO has no slides, so the gate opens on the film and one Enter leads to the form.
  await pressEnter('section');
  // The second press on the same price takes the choice back; then Free is chosen.
  await press('$25/mo');
  await press('$25/mo');
  await press('Free');
  await pressEnter('textarea');
  expect(text()).toContain('The list is closed for today.');
  // markSeen runs only after the request has been taken.
  expect(setTabSeen).not.toHaveBeenCalled();

  // This replaces the answers to GET as well; the refetch after the request gets no rows, so the
  // cached requested flag stands.
  apiProxy.mockResolvedValue({ success: true, data: null });
  await press('Join Waitlist');
  // Free was chosen before the refusal, so its presence shows that the form kept its state; the
  // empty reason is left out.
  expect(apiProxy).toHaveBeenCalledWith('POST', '/feature-access/request', {
    feature: 'desktop_geo',
    willingness_to_pay: 'Free',
  });
  expect(text()).toContain("You're on the list!");
  expect(setTabSeen).toHaveBeenCalledWith('geo');
  expect(localStorage.getItem('tindral_onboarding_geo_seen')).toBe('true');
});

// Only both flags together replace the gate: enabled without requested still starts at the film.
test.each([
  [{ enabled: false, requested: true }, "You're on the list!"],
  [{ enabled: true, requested: false }, 'Video coming soon'],
  [{ enabled: true, requested: true }, 'Coming soon'],
])('an account with %j reads "%s"', async (flags, expected) => {
  await openGeo(flags);
  expect(text()).toContain(expected);
});

test('slides come first, once; a film is embedded where there is one', async () => {
  const config = WAITLIST_CONFIGS.skills;
  const props = { config, onRequestAccess: async () => {}, onComplete: () => {} };
  const { container } = mountSignedIn(<WaitlistGate {...props} skipOnboarding={false} />);
  const dots = () => container.querySelectorAll('[data-state]').length;
  // Three slides, the film and the form make five dots; the success step has none.
  expect([dots(), text()]).toEqual([5, expect.stringContaining('Extend Tindral with Skills')]);
  // One press for each slide ends on the film, the step right after the last slide.
  for (const _ of config.slides) await press('Next');
  expect(text()).toContain('Video coming soon');

  // As markup: no test loads a foreign page.
  const film = { ...config, videoUrl: 'https://films.example/embed/7' };
  const known = renderToStaticMarkup(
    signedIn(<WaitlistGate {...props} config={film} skipOnboarding />),
  );
  expect(known).toContain('src="https://films.example/embed/7"');
  expect(known).not.toContain('Extend Tindral');
});
