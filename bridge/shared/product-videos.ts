/** The films that present what has a waiting list. A build sets their addresses; most have none. */
export const PRODUCT_VIDEOS = {
  skills: import.meta.env.VITE_SKILLS_VIDEO_URL ?? '',
  geo: import.meta.env.VITE_GEO_VIDEO_URL ?? '',
  meetings: import.meta.env.VITE_MEETINGS_VIDEO_URL ?? '',
};
