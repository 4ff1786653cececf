import { messageOf } from '../../../bridge/message-of';

export const DEMO_TOUR_STORAGE_KEY = 'tindral_demo_tour_completed';
export const DEMO_TOUR_REPLAY_EVENT = 'demo-tour-replay';

/** Here, and in the profile for the user's other machines. */
export function hasCompletedTour(): boolean {
  try {
    return localStorage.getItem(DEMO_TOUR_STORAGE_KEY) === 'true';
  } catch {
    return false;
  }
}

export function markTourCompleted(): void {
  attempt(() => localStorage.setItem(DEMO_TOUR_STORAGE_KEY, 'true'));
  tellProfile(new Date().toISOString(), 'sync');
}

export function clearTourCompleted(): void {
  attempt(() => localStorage.removeItem(DEMO_TOUR_STORAGE_KEY));
  tellProfile(null, 'clear');
}

function tellProfile(demo_tour_completed_at: string | null, what: 'sync' | 'clear'): void {
  const task = what === 'sync' ? 'sync completion to' : 'clear tour completion on';
  window.api.user
    .updateProfile({ demo_tour_completed_at })
    .catch((error) => console.error(`[DemoTour] Failed to ${task} backend:`, messageOf(error)));
}

/** A full or locked storage is no reason to stop the tour. */
function attempt(write: () => void): void {
  try {
    write();
  } catch {}
}
