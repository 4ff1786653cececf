/*
 * Gathers the functions that register each feature's channels and runs them in one go. Importing
 * this module registers nothing; that happens when `setupIpcHandlers` is called, which
 * `openMainWindow` passes to `createWindow` so that the page finds its channels. The two window
 * channels have no feature module of their own and are registered here.
 */
import { registerAccountChannels } from '../accounts/channels';
import { registerBrowserChannels } from '../agent/browser/browser-channels';
import { registerAgentChannels } from '../agent/channels';
import { registerMediaChannels } from '../agent/media/media-channels';
import { registerOwnKeyChannels } from '../agent/own-key/own-key-channels';
import { registerAnalyticsChannels } from '../analytics';
import { registerBackendChannels } from '../backend/channels';
import { registerConnectionChannels } from '../connections/channels';
import { registerDatasetChannels } from '../datasets/channels';
import { registerDealChannels } from '../deals';
import { registerDetectionChannels } from '../meetings/detection';
import { registerRecordingChannels } from '../meetings/recording/channels';
import { registerPermissionChannels } from '../permissions/channels';
import { registerRoutineChannels } from '../routines/channels';
import { handle } from '../shell/channels';
import { registerFileDialogChannels } from '../shell/file-dialogs';
import { registerNotificationChannels } from '../shell/notifications';
import { maximizeMainWindow, restoreSidebar } from '../shell/window';
import { registerSignInChannels } from '../sign-in/channels';
import { registerUserChannels } from '../sign-in/user-channels';
import { registerSkillChannels } from '../skills';
import { registerUpdateChannels } from '../updates';

/** Every feature's channels, in the order they are registered. A new feature adds its line here. */
const features = [
  registerAgentChannels,
  registerMediaChannels,
  registerBrowserChannels,
  registerAccountChannels,
  registerOwnKeyChannels,
  registerSignInChannels,
  registerBackendChannels,
  registerUserChannels,
  registerConnectionChannels,
  registerUpdateChannels,
  registerAnalyticsChannels,
  registerWindowChannels,
  registerFileDialogChannels,
  registerNotificationChannels,
  registerSkillChannels,
  registerDatasetChannels,
  registerRoutineChannels,
  registerDealChannels,
  registerRecordingChannels,
  registerDetectionChannels,
  registerPermissionChannels,
];

/**
 * Lives as long as the module, not the window: on macOS the main window can be made again in the
 * same process, and the setup is handed over again with it.
 */
let handlersInitialized = false;

/** Registers every channel of the bridge, once for the life of the process. */
export function setupIpcHandlers(): void {
  if (handlersInitialized) return;
  // Set before the loop, so that a call after a failed one does not register the first features a
  // second time. Electron's `ipcMain` refuses a second handler for a channel.
  handlersInitialized = true;
  for (const register of features) register();
}

/**
 * A function declaration, so the list above can name it before this point.
 */
function registerWindowChannels(): void {
  handle('window:maximize', maximizeMainWindow);
  handle('window:restore-sidebar', restoreSidebar);
}
