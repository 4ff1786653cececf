export const isMac = () => /mac/i.test(navigator.platform);

/** What stands before a letter where a key is shown. */
export const commandKey = () => (isMac() ? '⌘' : 'Ctrl+');

/** The same within a sentence. */
export const commandKeyName = () => (isMac() ? 'Cmd' : 'Ctrl');
