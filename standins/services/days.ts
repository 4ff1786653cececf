export const DAY_MS = 24 * 3600 * 1000;

export const inDays = (days: number): Date => new Date(Date.now() + days * DAY_MS);

/** As the backend writes times. */
export const daysBefore = (days: number): string => inDays(-days).toISOString();
