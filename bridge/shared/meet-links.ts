/** Where the links of online meetings lead, subdomains included. */
export const MEET_HOSTS = {
  meet: 'meet.google.com',
  zoom: 'zoom.us',
  teams: 'teams.microsoft.com',
  personalTeams: 'teams.live.com',
  webex: 'webex.com',
};

/** Whether a link that stands in a calendar event may be opened as its meeting. */
export function isSafeMeetLink(link: string | null | undefined): link is string {
  if (!link || !URL.canParse(link)) return false;
  const { protocol, hostname } = new URL(link);
  return (
    protocol === 'https:' &&
    Object.values(MEET_HOSTS).some((host) => hostname === host || hostname.endsWith(`.${host}`))
  );
}
