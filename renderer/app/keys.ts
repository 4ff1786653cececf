const IS_MAC = /mac/i.test(navigator.platform);

/** What stands before a letter where a key is shown. */
export const COMMAND_KEY = IS_MAC ? '⌘' : 'Ctrl+';

/** The same within a sentence. */
export const COMMAND_KEY_NAME = IS_MAC ? 'Cmd' : 'Ctrl';
