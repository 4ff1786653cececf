import { shell } from 'electron';
import { messageOf } from '../../../bridge/message-of';
import { handle } from '../../shell/channels';
import { downloadMedia, resolveMedia, saveMedia } from './media-store';

export function registerMediaChannels(): void {
  handle('media:save', (base64, mimeType) => {
    try {
      return { success: true, ...saveMedia(base64, mimeType) };
    } catch (error) {
      return { success: false, error: messageOf(error) };
    }
  });
  handle('media:resolve', resolveMedia);
  handle('media:download', async (hash, ext, fileName) => {
    const result = await downloadMedia(hash, ext, fileName);
    if (result.success) shell.showItemInFolder(result.destPath);
    return result;
  });
}
