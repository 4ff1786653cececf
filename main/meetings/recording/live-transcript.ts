import type { RecordingTrack } from '../../../bridge/meetings';
import { trackFile } from './audio-files';
import { transcribeAudio } from './speech-to-text';

/** A track grows every second; whole sentences are understood better. */
export const PIECES_AT_ONCE = 60;

export type TrackTexts = Record<RecordingTrack, string>;

/** Writes down what is said in a meeting while it goes on, so that little is left to do at its end. */
export class LiveTranscript {
  private readonly tracks: Record<RecordingTrack, TrackTranscript>;

  constructor(recordingId: string, transcribe = transcribeAudio) {
    const track = (name: RecordingTrack) =>
      new TrackTranscript(name, trackFile(recordingId, name), transcribe);
    this.tracks = { mic: track('mic'), sys: track('sys') };
  }

  /** A track has grown. */
  grown(track: RecordingTrack): void {
    this.tracks[track].grown();
  }

  /** The recording is over: what is left of both tracks is listened to. */
  end(): void {
    for (const track of Object.values(this.tracks)) track.end();
  }

  /** All that was said on each track; nothing when some of it could not be written down. */
  async texts(): Promise<TrackTexts | null> {
    this.end();
    const { mic, sys } = this.tracks;
    const texts = await Promise.all([mic.text(), sys.text()]);
    const isWhole = (mic.hasSound || sys.hasSound) && !mic.hasFailed && !sys.hasFailed;
    return isWhole ? { mic: texts[0], sys: texts[1] } : null;
  }
}

class TrackTranscript {
  private readonly texts: string[] = [];
  private newPieces = 0;
  /** How far into the recording it has listened, in seconds. */
  private heard = 0;
  private isBehind = false;
  private hasEnded = false;
  hasSound = false;
  /** Its last piece is missing. */
  hasFailed = false;
  private work: Promise<void> | undefined;

  constructor(
    private readonly name: RecordingTrack,
    private readonly file: string,
    private readonly transcribe: typeof transcribeAudio,
  ) {}

  grown(): void {
    this.hasSound = true;
    if (++this.newPieces >= PIECES_AT_ONCE) this.listen();
  }

  end(): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    if (this.hasSound) this.listen();
  }

  async text(): Promise<string> {
    await this.work;
    return this.texts.filter(Boolean).join('\n');
  }

  private listen(): void {
    this.newPieces = 0;
    this.isBehind = true;
    this.work ??= this.catchUp().finally(() => {
      this.work = undefined;
    });
  }

  /** What fails is part of the next piece, since nothing of it counts as heard. */
  private async catchUp(): Promise<void> {
    while (this.isBehind) {
      this.isBehind = false;
      const isOpen = !this.hasEnded;
      try {
        const { text, end } = await this.transcribe([this.file], { from: this.heard, isOpen });
        this.texts.push(text);
        this.heard = end;
        this.hasFailed = false;
      } catch (error) {
        console.error(`[IncrTranscribe] ${this.name} failed from ${this.heard} s on:`, error);
        this.hasFailed = true;
      }
    }
  }
}
