import { Observable } from '../../../app/observable';
import type { Clock, FileReading } from '../surroundings';
import { type FileKind, kindOf, MAX_ATTACHMENT_SIZE_BYTES } from './file-kinds';

const MAX_IMAGES = 10;
const SHOW_ERROR_MS = 4_000;

/** What is to go with the next message. */
export interface StagedAttachment extends FileKind {
  id: string;
  file: File;
  /** Shows an image before it is stored. */
  preview?: string;
  /** Of an image, in pixels, as soon as it is known. */
  size?: { width: number; height: number };
  base64: Promise<string>;
}

type Staged = readonly StagedAttachment[];

/**
 * The files picked, dropped or pasted for the next message: pictures, or one document. Each has its
 * place at once and is read meanwhile, so that the limits hold and the order stays.
 */
export class Staging {
  readonly staged = new Observable<Staged>([]);
  /** Why a file was not taken, for a moment. */
  readonly error = new Observable<string | undefined>(undefined);
  private cancelError = () => {};

  constructor(
    private readonly files: FileReading,
    private readonly clock: Clock,
  ) {}

  /** Takes what can be taken, and says what can't. Answers whether anything was taken. */
  readonly add = (files: readonly File[]): boolean => {
    let isAnyTaken = false;
    let hasDocument = false;
    for (const file of files) {
      const kind = kindOf(file);
      const problem =
        this.problemWith(file, kind) ??
        (hasDocument && kind?.kind === 'file' ? ONE_DOCUMENT : undefined);
      if (problem || !kind) {
        this.tell(problem ?? UNSUPPORTED);
        continue;
      }
      hasDocument ||= kind.kind === 'file';
      this.stage(file, kind);
      isAnyTaken = true;
    }
    return isAnyTaken;
  };

  readonly remove = (id: string): void => {
    const gone = this.staged.value.find((one) => one.id === id);
    if (gone?.preview) this.files.forget(gone.preview);
    this.staged.set(this.staged.value.filter((one) => one !== gone));
  };

  /** Hands everything over to a message. */
  take(): Staged {
    const { value } = this.staged;
    this.staged.set([]);
    return value;
  }

  /** Takes back what could not be sent, before what was picked since. */
  giveBack(attachments: Staged): void {
    for (const attachment of attachments) void this.check(attachment);
    this.staged.set([...attachments, ...this.staged.value]);
  }

  tell(problem: string): void {
    this.cancelError();
    this.error.set(problem);
    this.cancelError = this.clock.after(SHOW_ERROR_MS, () => this.error.set(undefined));
  }

  private problemWith({ name, size, type }: File, kind: FileKind | undefined): string | undefined {
    if (!kind) {
      return type.startsWith('image/')
        ? `Unsupported file type: ${type}. Only PNG, JPEG, GIF, and WebP are allowed.`
        : UNSUPPORTED;
    }
    if (size > MAX_ATTACHMENT_SIZE_BYTES) return `File "${name}" exceeds the 5 MB limit.`;
    const { value } = this.staged;
    if (value.some((one) => one.kind !== kind.kind)) {
      return kind.kind === 'image'
        ? 'Remove the staged file before attaching images.'
        : 'Remove staged images before attaching a file.';
    }
    const isFull = kind.kind === 'image' && value.length >= MAX_IMAGES;
    return isFull ? 'Maximum 10 images per message' : undefined;
  }

  private stage(file: File, kind: FileKind): void {
    const isImage = kind.kind === 'image';
    const attachment: StagedAttachment = {
      ...kind,
      id: crypto.randomUUID(),
      file,
      preview: isImage ? this.files.preview(file) : undefined,
      base64: this.files.read(file),
    };
    void this.check(attachment);
    // Another document takes the place of the first.
    this.staged.set(isImage ? [...this.staged.value, attachment] : [attachment]);
  }

  /** A file that can't be read, or an image that is none, is better known of now than at sending. */
  private async check(attachment: StagedAttachment): Promise<void> {
    const { file, kind } = attachment;
    try {
      if (kind === 'image') attachment.size = await this.files.measure(file);
      await attachment.base64;
    } catch (error) {
      console.warn('[Chat] A file could not be read:', error);
      this.remove(attachment.id);
      this.tell(`"${file.name}" could not be read.`);
    }
  }
}

const UNSUPPORTED = 'Unsupported file type. Only images, PDF, CSV, XLSX, and DOCX are allowed.';
const ONE_DOCUMENT = 'Only one document per message';
