import { shell } from 'electron';
import { handle } from '../../shell/channels';
import { outcomeOf } from '../../shell/outcome';
import { downloadMedia, resolveMedia, saveMedia } from './media-store';

export function registerMediaChannels(): void {
  handle('media:save', (base64, mimeType) => outcomeOf(() => saveMedia(base64, mimeType)));
  handle('media:resolve', resolveMedia);
  handle('media:download', async (hash, ext, fileName) => {
    const result = await downloadMedia(hash, ext, fileName);
    if (result.success) shell.showItemInFolder(result.destPath);
    return result;
  });
}
