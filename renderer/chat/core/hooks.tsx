import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { Observable } from '../../app/observable';
import { useValue } from '../../app/use-value';
import { Chat } from './chat';
import { awaitsFirstWord, shownIds, shownMessages } from './messages/shown-messages';
import type { NotificationItem } from './notifications';
import type { SetupState } from './setup';
import { recoverStorage } from './storage/storage';
import { browserSurroundings } from './surroundings';
import type { ChatMessage, ConnectionStatus, Conversation } from './types';
import type { Job } from './work/job-progress';
import { type ActionHistoryEntry, actionHistory, type Work, workOf } from './work/work';

const ChatContext = createContext<Chat | null>(null);

const READING_IS_LATE_MS = 10_000;
const READING_IS_LATE =
  'Your conversations are still being read. After a crash this can take a few minutes.';

interface ProviderProps {
  userId: string;
  /** Draws what stands there while the conversations are read, with a notice once that takes long. */
  placeholder?: (notice?: string) => ReactNode;
  children: ReactNode;
}

/** Holds the conversations of the page's one user for everything inside. */
export function AppProvider({ userId, placeholder, children }: ProviderProps) {
  const [chat, setChat] = useState<Chat>();
  const [notice, setNotice] = useState<string>();
  useEffect(() => {
    let end = () => {};
    let isGone = false;
    const timer = setTimeout(() => setNotice(READING_IS_LATE), READING_IS_LATE_MS);
    void openChat(userId).then((opened) => {
      clearTimeout(timer);
      if (isGone) return;
      end = opened.start();
      setChat(opened);
    });
    return () => {
      isGone = true;
      clearTimeout(timer);
      end();
    };
  }, [userId]);
  return chat ? <ChatContext value={chat}>{children}</ChatContext> : placeholder?.(notice);
}

async function openChat(userId: string): Promise<Chat> {
  const surroundings = browserSurroundings();
  const kept = await recoverStorage(surroundings.storage, surroundings.archive);
  return new Chat(userId, surroundings, kept);
}

/** What can be done: send, stop, open, connect. Never causes a redraw. */
export function useChat(): Chat {
  const chat = useContext(ChatContext);
  if (!chat) throw new Error('useChat must be used within AppProvider');
  return chat;
}

export function useUserId(): string {
  const chat = useContext(ChatContext);
  if (!chat) throw new Error('useUserId must be used within AppProvider');
  return chat.userId;
}

export function useConversations(): readonly Conversation[] {
  return useValue(useChat().conversations.all);
}

export function useActiveConversationId(): string | undefined {
  return useValue(useChat().conversations.activeConversationId);
}

/** The ids of the open conversation's messages, oldest first; the same list while they stay. */
export function useMessageIds(): readonly string[] {
  return useValue(useOpenTranscript(), shownIds);
}

/** One message of the open conversation. Only its own changes redraw the caller. */
export function useMessage(id: string): ChatMessage | undefined {
  const find = useMemo(() => {
    let index = -1;
    return (messages: readonly ChatMessage[]) => {
      const shown = shownMessages(messages);
      // It mostly stays where it was: no change has the whole conversation searched.
      if (shown[index]?.id !== id) index = shown.findLastIndex((message) => message.id === id);
      return shown[index];
    };
  }, [id]);
  return useValue(useOpenTranscript(), find);
}

/** The newest message of the open conversation that the user didn't write. */
export function useLatestReplyId(): string | undefined {
  return useValue(useOpenTranscript(), findLatestReply);
}

/** Whether the open conversation is still on its way from where old ones are kept. */
export function useIsOpening(): boolean {
  const conversationId = useActiveConversationId();
  const arriving = useValue(useChat().transcripts.arriving);
  return conversationId !== undefined && arriving.has(conversationId);
}

/** Whether the agent is at work in the open conversation. */
export function useIsWorking(): boolean {
  const conversationId = useActiveConversationId();
  const working = useRunningConversations();
  return conversationId !== undefined && working.has(conversationId);
}

/** Whether it works and has not yet shown a word or an action of its reply. */
export function useIsThinking(): boolean {
  const isWaiting = useValue(useOpenTranscript(), awaitsFirstWord);
  return useIsWorking() && isWaiting;
}

/** Every conversation at work, open or not. */
export function useRunningConversations(): ReadonlySet<string> {
  return useValue(useChat().activity.working);
}

/** The long jobs of the open conversation: searches, enrichments, outreach. */
export function useJobs(): readonly Job[] {
  const conversationId = useActiveConversationId();
  const jobs = useValue(useChat().jobs.jobs);
  return (conversationId && jobs.get(conversationId)) || NO_JOBS;
}

/** Whether one of them is still under way. */
export function useHasOpenJob(): boolean {
  const conversationId = useActiveConversationId() ?? '';
  return useValue(useChat().jobs.jobs, (jobs) =>
    (jobs.get(conversationId) ?? NO_JOBS).some(({ progress }) => !progress.ended),
  );
}

/**
 * What the agent has worked on in all conversations, oldest first. `useChat().projects.act(id, …)`
 * pauses, resumes, stops or puts aside one of it.
 */
export function useWork(): readonly Work[] {
  const projects = useValue(useChat().projects.all);
  const working = useRunningConversations();
  return useMemo(() => projects.map((project) => workOf(project, working)), [projects, working]);
}

export function useConnection(): { status: ConnectionStatus; error: string | undefined } {
  const { connection } = useChat();
  return { status: useValue(connection.status), error: useValue(connection.error) };
}

/** True from the first connection on: until then there is nothing to show but the loading screen. */
export function useIsReady(): boolean {
  return useValue(useChat().connection.wasConnected);
}

/** What keeps the first connection waiting, once that takes long. */
export function useHoldUp(): string | undefined {
  return useValue(useChat().connection.holdUp);
}

/** Whether this machine's agent is still another user's. */
export function useIsAgentReserved(): boolean {
  return useValue(useChat().connection.isReserved);
}

export function useSetup(): SetupState {
  return useValue(useChat().setup.state);
}

/** The text in the composer. */
export function useDraft(): string {
  return useValue(useChat().composer.text);
}

/** The skill that the open conversation was refused. */
export function useRefusedSkill() {
  const skills = useValue(useChat().composer.refusedSkills);
  return skills.get(useActiveConversationId() ?? '');
}

/** The agent's latest steps in all conversations, newest first. */
export function useActionHistory(): readonly ActionHistoryEntry[] {
  const work = useWork();
  return useMemo(() => actionHistory(work), [work]);
}

/** What the agent did while the user was elsewhere, newest first. */
export function useNotifications(): readonly NotificationItem[] {
  return useValue(useChat().notifications.items);
}

/** The files that are to go with the next message, and why one was not taken. */
export function useStagedFiles() {
  const { files } = useChat().composer;
  return { staged: useValue(files.staged), error: useValue(files.error) };
}

function useOpenTranscript(): Observable<readonly ChatMessage[]> {
  const { transcripts } = useChat();
  const conversationId = useActiveConversationId();
  return useMemo(
    () => (conversationId ? transcripts.of(conversationId) : NO_TRANSCRIPT),
    [transcripts, conversationId],
  );
}

const NO_JOBS: readonly Job[] = [];
const NO_TRANSCRIPT = new Observable<readonly ChatMessage[]>([]);

function findLatestReply(messages: readonly ChatMessage[]): string | undefined {
  return shownMessages(messages).findLast(({ type }) => type !== 'user')?.id;
}
