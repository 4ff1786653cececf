/*
 * Reduces the update state and the connection state to one record that the status button can draw
 * without knowing either. The checks run by priority and the first match wins: a running download,
 * a finished one, a failed one, and only then the connection.
 */
import type { UpdateStatus } from '../../app/use-update-status';
import type { ConnectionStatus } from '../../chat';

/**
 * The label is the visible caption, the tooltip serves the folded rail, and the name is what
 * assistive technology reads.
 */
interface RailStatus {
  tone: 'accent' | 'error' | 'success' | 'warning' | 'faint';
  label: string;
  tooltip: string;
  name: string;
  /** Share of the update that has come, 0 to 100. */
  percent?: number;
  /**
   * Set only for a finished download; it switches the button's click from opening settings to
   * installing.
   */
  isUpdateReady?: true;
}

/** What the dot at the foot of the rail says: news of an update before the connection. */
export function railStatus(update: UpdateStatus, connection: ConnectionStatus): RailStatus {
  if (update.downloading) {
    // Rounded once, so that the texts and the ring agree: 41.6 gives 42 in all of them.
    const percent = Math.round(update.percent);
    return {
      tone: 'accent',
      label: `Updating ${percent}%`,
      tooltip: `Downloading update — ${percent}%`,
      name: `Downloading update ${percent}%`,
      percent,
    };
  }
  if (update.downloaded) {
    const text = 'Update ready — restart to install';
    return {
      tone: 'accent',
      label: 'Restart to update',
      tooltip: text,
      name: text,
      isUpdateReady: true,
    };
  }
  if (update.error) {
    return {
      tone: 'error',
      label: 'Update failed',
      tooltip: `Update failed — ${update.error}`,
      name: 'Update failed — open settings',
    };
  }
  switch (connection) {
    case 'connected':
      return {
        tone: 'success',
        label: 'Online',
        tooltip: 'Online',
        name: 'Online — open settings',
      };
    case 'connecting':
    case 'retrying':
      return {
        tone: 'warning',
        label: 'Connecting...',
        tooltip: 'Connecting...',
        name: 'Connecting...',
      };
    // Covers every other status, a failed connection as well as a closed one.
    default:
      return {
        tone: 'faint',
        label: 'Offline',
        tooltip: 'Offline — click to configure',
        name: 'Offline — open settings',
      };
  }
}
