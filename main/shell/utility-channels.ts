/*
 * Registers two channels: one copies text to the clipboard, the other hands an address to the
 * system's browser once `httpsOnly` has let it through.
 */
import { clipboard, shell } from 'electron';
import { handle, listen } from './channels';

/** The clipboard and the system's browser, which screens may use before anything else is ready. */
export function registerUtilityChannels(): void {
  listen('clipboard:write-text', (text) => {
    if (typeof text !== 'string') return;
    clipboard.writeText(text).catch((error) => console.error('Nothing was copied:', error));
  });
  handle('shell:open-external', async (url) => {
    try {
      await shell.openExternal(httpsOnly(url).href);
    } catch (error) {
      console.error(`[shell:open-external] Invalid URL: ${url}`, error);
      // Thrown again after logging, so that the handler's promise rejects.
      throw error;
    }
  });
}

function httpsOnly(text: string): URL {
  // This throws by itself on text that is no address, such as 'calc.exe'.
  const url = new URL(text);
  if (url.protocol !== 'https:') {
    console.warn(`[shell:open-external] Rejected non-https URL: ${text}`);
    throw new Error('Only HTTPS URLs are allowed');
  }
  return url;
}
