/** Conversations with the agent: what is known of them (`core`), and what shows them. */
export * from './core';
export { hasContent, recentFirst } from './view/chat-header';
export { ChatView } from './view/chat-view';
export { notConnectedYet } from './view/composer/composer';
export { focusComposer, isTyping } from './view/composer/focus-composer';
export { Pills, SuggestionPills } from './view/composer/suggestion-pills';
export { STARTERS } from './view/composer/suggestions';
export { ConnectButton, isTrying } from './view/connect-button';
export { ConnectionErrorTooltip, withoutPrefix } from './view/connection-notice';
export { WorkingStrip } from './view/working-strip';
