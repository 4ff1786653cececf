/*
 * Records completion as a local note, the one hasCompletedTour reads, and passes it on to the
 * profile without waiting for the answer.
 */
import { messageOf } from '../../../bridge/shared/message-of';
import { recall, remember } from '../../app/local-notes';

export const DEMO_TOUR_STORAGE_KEY = 'tindral_demo_tour_completed';
export const DEMO_TOUR_REPLAY_EVENT = 'demo-tour-replay';

/** Here, and in the profile for the user's other machines. */
export const hasCompletedTour = () => recall(DEMO_TOUR_STORAGE_KEY) === 'true';

export function markTourCompleted(): void {
  remember(DEMO_TOUR_STORAGE_KEY, 'true');
  tellProfile(new Date().toISOString(), 'sync');
}

export function clearTourCompleted(): void {
  remember(DEMO_TOUR_STORAGE_KEY, undefined);
  tellProfile(null, 'clear');
}

/**
 * A rejected update is logged and goes no further, so the local note stands even when the profile
 * lacks it.
 */
function tellProfile(demo_tour_completed_at: string | null, what: 'sync' | 'clear'): void {
  const task = what === 'sync' ? 'sync completion to' : 'clear tour completion on';
  window.api.user
    .updateProfile({ demo_tour_completed_at })
    .catch((error) => console.error(`[DemoTour] Failed to ${task} backend:`, messageOf(error)));
}
