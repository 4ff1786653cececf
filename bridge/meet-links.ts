/** Where the links of online meetings lead, subdomains included. */
export const ALLOWED_MEET_HOSTS = [
  'meet.google.com',
  'zoom.us',
  'teams.microsoft.com',
  'teams.live.com',
  'webex.com',
];

/** Whether a link that stands in a calendar event may be opened as its meeting. */
export function isSafeMeetLink(link: string | null | undefined): link is string {
  if (!link || !URL.canParse(link)) return false;
  const { protocol, hostname } = new URL(link);
  return (
    protocol === 'https:' &&
    ALLOWED_MEET_HOSTS.some((host) => hostname === host || hostname.endsWith(`.${host}`))
  );
}
