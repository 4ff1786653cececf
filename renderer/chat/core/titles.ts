import type { BridgeApi } from '../../../bridge';

/** Short titles for what users ask. Each text is asked about once, whoever needs its title. */
export class Titles {
  private readonly known = new Map<string, Promise<string | undefined>>();

  constructor(private readonly api: BridgeApi) {}

  of(text: string): Promise<string | undefined> {
    let title = this.known.get(text);
    if (!title) {
      title = this.ask(text);
      this.known.set(text, title);
      // Another time it may work.
      void title.then((found) => found || this.known.delete(text));
    }
    return title;
  }

  private async ask(text: string): Promise<string | undefined> {
    try {
      const result = await this.api.summarizeTask(text);
      return result.success ? result.title : undefined;
    } catch (error) {
      console.warn('[AppContext] Task summarization failed:', error);
      return undefined;
    }
  }
}
