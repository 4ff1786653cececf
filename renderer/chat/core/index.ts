/**
 * The conversations of the signed-in user, without a screen. Everything inside `AppProvider` may
 * use it:
 *
 *   function Transcript() {
 *     const ids = useMessageIds();          // redraws when messages come or go
 *     return ids.map((id) => <Block key={id} id={id} />);
 *   }
 *   function Block({ id }: { id: string }) {
 *     const message = useMessage(id);       // redraws when this message changes
 *     ...
 *   }
 *   function Composer() {
 *     const { composer, stop } = useChat(); // what can be done; never redraws
 *     const text = useDraft();
 *     const isWorking = useIsWorking();
 *     ...
 *     onChange={(event) => composer.setText(event.target.value)}
 *     onKeyDown: Enter → composer.submit()  // refused texts come back into the draft
 *     Stop → stop()
 *   }
 *
 * More to do, all on `useChat()`: `send(text)` from a button or another panel;
 * `conversations.create() / switchTo(id) / rename(id, name) / delete(id)`;
 * `connection.connect()` for the button beside `useConnection().error`, `dismissError()`;
 * `setup.save(answers)` and `setup.complete()` when the wizard ends; `signOut()`.
 *
 * Messages come ready to show: in order, without machine noise, errors in friendly words.
 */

export { ACCEPT, endingOf } from './attachments/file-kinds';
export type { StagedAttachment } from './attachments/staging';
export { type AttachmentRef, formatFileSize, isImage } from './attachments/types';
export { DEFAULT_NAME, hasContent, lastUse, latestFirst } from './conversations';
export {
  AppProvider,
  useActionHistory,
  useActiveConversationId,
  useChat,
  useConnection,
  useConversations,
  useDraft,
  useHasOpenJob,
  useHoldUp,
  useIsAgentReserved,
  useIsOpening,
  useIsReady,
  useIsThinking,
  useIsWorking,
  useJobs,
  useLatestReplyId,
  useMessage,
  useMessageIds,
  useNotifications,
  useRefusedSkill,
  useRunningConversations,
  useSetup,
  useStagedFiles,
  useUserId,
  useWork,
} from './hooks';
export type { MessageCard } from './messages/cards';
export { type Feedback, getFeedback, saveFeedback } from './messages/feedback';
export type { ConversationSearchResult } from './messages/message-search';
export { readableText } from './messages/message-text';
export { type StartedWork, workStartedBy } from './messages/started-work';
export { describeSkillStep, stripMarkdown } from './messages/tool-description';
export type { NotificationItem, NotificationResponse } from './notifications';
export type {
  AgentMessage,
  ChatMessage,
  ConnectionStatus,
  Conversation,
  StatusMessage,
  ToolCallRecord,
  UserMessage,
} from './types';
export { getLabel } from './work/job-label';
export type { Job } from './work/job-progress';
export type { ProjectAction } from './work/projects';
export type { ActionHistoryEntry, Work } from './work/work';
