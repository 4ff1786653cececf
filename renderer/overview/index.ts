/** What is around the conversations: where something was, what goes on, and what comes next. */
export { CommandBar } from './command-bar/command-bar';
export { DashboardHome } from './dashboard/dashboard-home';
export { getRandomGreeting } from './dashboard/greetings';
export { type Persona, usePersona } from './dashboard/persona';
export { ConversationSwitcher } from './switcher/conversation-switcher';
