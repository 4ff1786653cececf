/** Conversations with the agent: what is known of them (`core`), and what shows them. */
export * from './core';

export { ChatView } from './view/chat-view';
export { DropArea } from './view/composer/drop-area';
export { focusComposer, isTyping } from './view/composer/focus-composer';
export { SuggestionPills } from './view/composer/suggestion-pills';
export { ConnectButton, isTrying } from './view/connect-button';
export { ConnectionErrorTooltip, withoutPrefix } from './view/connection-notice';
export { NotificationBell } from './view/header/notification-bell';
export { WorkGoesOn } from './view/transcript/stopped-note';
export { WorkingStrip } from './view/working/working-strip';
