import type { BridgeApi } from '../../../../bridge';
import type { WireAttachment } from '../../../../bridge/agent';
import { accepted } from '../../../app/answers';
import { endingOf } from './file-kinds';
import type { StagedAttachment } from './staging';
import type { AttachmentRef } from './types';

/** How a message shows an attachment until that is stored. */
export function placeholderFor({
  file: { name, size: fileSize },
  kind,
  mimeType,
  preview,
  size,
}: StagedAttachment): AttachmentRef {
  return {
    hash: '',
    ext: endingOf(name) || 'bin',
    mimeType,
    fileName: name,
    fileSize,
    kind,
    ...(preview && { preview }),
    ...size,
  };
}

/** Stores every file. One that can't be stored fails them all: the agent would look for it in vain. */
export function storeAttachments(
  api: BridgeApi,
  attachments: readonly StagedAttachment[],
): Promise<AttachmentRef[]> {
  return Promise.all(
    attachments.map(async (attachment) => {
      const { mimeType, file } = attachment;
      const saving = api.mediaSave(await attachment.base64, mimeType, file.name);
      const { hash, ext, width, height } = await accepted(saving);
      return { ...placeholderFor(attachment), hash, ext, ...(width > 0 && { width, height }) };
    }),
  );
}

export function forTheAgent(attachments: readonly StagedAttachment[]): Promise<WireAttachment[]> {
  return Promise.all(
    attachments.map(async ({ mimeType, file, base64 }) => {
      return { mimeType, fileName: file.name, content: await base64 };
    }),
  );
}
