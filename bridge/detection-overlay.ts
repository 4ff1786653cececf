import { send } from './define';

/** The answers of the card that tells of a meeting. */
export const detectionOverlay = {
  record: send('detection-overlay:record'),
  /** Opens the meeting's link. */
  join: send('detection-overlay:join'),
  dismiss: send('detection-overlay:dismiss'),
};
