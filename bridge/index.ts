/**
 * The bridge between the page and the main process, whole: every member of `window.api`, its
 * channel, its arguments and its answer. Both sides take their types from this table.
 */
import { accounts } from './accounts';
import { agent } from './agent';
import { analytics } from './analytics';
import { tindral, voice } from './backend';
import { calendar, gmail, whatsapp } from './connections';
import { network } from './datasets';
import { alive } from './deals';
import type { Api, Events, RequestHandlers, Sends } from './define';
import { dialog } from './dialog';
import { meetings } from './meetings';
import { notifications } from './notifications';
import { byok } from './own-key';
import { permissions } from './permissions';
import { cron } from './routines';
import { auth } from './sign-in';
import { skills } from './skills';
import { updater } from './updates';
import { user } from './user';
import { window } from './windows';

export const bridge = {
  ...agent,
  ...accounts,
  auth,
  tindral,
  byok,
  gmail,
  calendar,
  cron,
  alive,
  whatsapp,
  voice,
  updater,
  user,
  skills,
  dialog,
  meetings,
  network,
  notifications,
  analytics,
  permissions,
  window,
};

export type BridgeApi = Api<typeof bridge>;
export type BridgeRequests = RequestHandlers<typeof bridge>;
export type BridgeSends = Sends<typeof bridge>;
export type BridgeEvents = Events<typeof bridge>;
