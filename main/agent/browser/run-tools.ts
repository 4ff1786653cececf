import type { ToolCallEvent } from '../../../bridge/agent';
import { briefJson } from '../brief-json';
import { isBrowserTool } from './browser-action';
import { endOfSentences, findTools } from './tools-in-text';

export type ToolCall = Pick<ToolCallEvent, 'tool' | 'input' | 'output'>;

/** What is known of one run's tools. The gateway doesn't report all of them as events. */
export class RunTools {
  private hasEvents = false;
  private usesBrowser = false;
  private searched = 0;
  private readonly reported = new Set<string>();

  /** The gateway reports the run's tools itself: hints of them elsewhere would only repeat it. */
  noteEvent(): void {
    this.hasEvents = true;
  }

  /** The gateway names a tool that the run uses, though not as an event. */
  noteUse(tool: string): void {
    this.usesBrowser ||= isBrowserTool(tool);
  }

  /** Whether a hint of a tool is news; the same one with the same input is so once. */
  isNews({ tool, input }: ToolCall): boolean {
    const key = `${tool}-${briefJson(input ?? '', 100)}`;
    if (this.hasEvents || this.reported.has(key)) return false;
    this.reported.add(key);
    return true;
  }

  /** The tools that the agent newly speaks of, sentence by sentence. */
  readText(turn: string): ToolCall[] {
    if (this.hasEvents) return [];
    const end = endOfSentences(turn, this.searched);
    const news = turn.slice(this.searched, end);
    this.searched = end;
    // Only while a browser is at work is "click" a step, and not a word like others.
    return news ? findTools(news, this.usesBrowser) : [];
  }

  startTurn(): void {
    this.searched = 0;
  }

  startAgain(): void {
    this.reported.clear();
  }
}
