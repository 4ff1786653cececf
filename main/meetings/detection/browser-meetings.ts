import { MEET_HOSTS } from '../../../bridge/shared/meet-links';

/** A meeting that was noticed, and what tells it from others of the same application. */
export interface FoundMeeting {
  app: { id: string; label: string };
  meetingKey: string;
}

const { meet, zoom, teams, personalTeams, webex } = MEET_HOSTS;

export const BROWSERS = ['Google Chrome', 'Arc', 'Brave Browser'];

/** What the address of a tab contains in which there may be a meeting. */
const BROWSER_MEETING_PATTERNS = [
  `${meet}/`,
  `${zoom}/j/`,
  `${zoom}/my/`,
  `${zoom}/wc/`,
  `${teams}/l/meetup-join/`,
  `${personalTeams}/`,
  `${webex}/meet/`,
  `${webex}/join/`,
];

const GOOGLE_MEET = { id: 'meet', label: 'Google Meet' };
const ZOOM = { id: 'zoom-web', label: 'Zoom Call' };
const TEAMS = { id: 'teams-web', label: 'Microsoft Teams' };
const WEBEX = { id: 'webex-web', label: 'Webex Meeting' };

const APP_OF_HOST = [
  [meet, GOOGLE_MEET],
  [zoom, ZOOM],
  [teams, TEAMS],
  [personalTeams, TEAMS],
  [webex, WEBEX],
] as const;

const MEET_CODE_RE = /meet\.google\.com\/[a-z]{3}-[a-z]{4}-[a-z]{3}([/?#]|$)/i;

const WINDOW_TITLE_PATTERNS = [
  [/^Meet\s[-–]\s/, GOOGLE_MEET],
  [/^Zoom Meeting/, ZOOM],
  [/Microsoft Teams/, TEAMS],
] as const;

/** The meeting at a tab's address. Google Meet's own pages have addresses like its meetings. */
export function meetingAt(url: string): FoundMeeting[] {
  if (url.includes(`${meet}/`) && !MEET_CODE_RE.test(url)) return [];
  const [, app] = APP_OF_HOST.find(([host]) => url.includes(`${host}/`)) ?? [];
  return app ? [{ app, meetingKey: url }] : [];
}

/** The meeting in a browser's window, as far as its title tells. */
export function meetingTitled(title: string): FoundMeeting[] {
  const clean = title.replace(/[^\w\s\-–—.,:()]/g, '').trim();
  const [, app] = WINDOW_TITLE_PATTERNS.find(([pattern]) => pattern.test(clean)) ?? [];
  return app ? [{ app, meetingKey: `meeting-window://${clean}` }] : [];
}

const BETWEEN = '|||';

export const readList = (output: string) => output.trim().split(BETWEEN).filter(Boolean);

/** AppleScript that answers the addresses of a browser's tabs in which there may be a meeting. */
export const tabsScript = (browser: string) => `
set found to {}
if application "${browser}" is running then
  tell application "${browser}"
    repeat with aWindow in windows
      repeat with aTab in tabs of aWindow
        set link to (URL of aTab) as text
        if ${BROWSER_MEETING_PATTERNS.map((part) => `link contains "${part}"`).join(' or ')} then
          set end of found to link
        end if
      end repeat
    end repeat
  end tell
end if
set AppleScript's text item delimiters to "${BETWEEN}"
return found as text`;

/** AppleScript that answers the titles of the browsers' windows. */
export const TITLES_SCRIPT = `
set found to {}
tell application "System Events"
  repeat with aProcess in (processes whose name contains "Google Chrome" or name contains "Brave Browser")
    repeat with aWindow in windows of aProcess
      set end of found to name of aWindow
    end repeat
  end repeat
end tell
set AppleScript's text item delimiters to "${BETWEEN}"
return found as text`;
