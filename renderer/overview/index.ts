/** What is around the conversations: where something was, what goes on, and what comes next. */
export { ActivitySidebar } from './activity/activity-sidebar';
export { CommandBar } from './command-bar/command-bar';
export { DashboardHome } from './dashboard/dashboard-home';
export { getRandomGreeting } from './dashboard/greetings';
export { SearchDialog } from './search/search-dialog';
export { ConversationSwitcher } from './switcher/conversation-switcher';
