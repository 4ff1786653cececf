export const MAX_ATTACHMENT_SIZE_BYTES = 5 * 1024 * 1024;

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

/** By the ending of a file's name: some systems call a CSV file a spreadsheet, or nothing at all. */
const DOCUMENT_TYPES: Record<string, string> = {
  pdf: 'application/pdf',
  csv: 'text/csv',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
};

/** What the file pickers offer. */
export const ACCEPT = {
  image: IMAGE_TYPES.join(','),
  file: Object.keys(DOCUMENT_TYPES)
    .map((ending) => `.${ending}`)
    .join(','),
};

export interface FileKind {
  kind: 'image' | 'file';
  mimeType: string;
}

/** What a file is to a message; nothing for one that can't be attached. */
export function kindOf({ name, type }: Pick<File, 'name' | 'type'>): FileKind | undefined {
  if (IMAGE_TYPES.includes(type)) return { kind: 'image', mimeType: type };
  const known = Object.values(DOCUMENT_TYPES).includes(type);
  const mimeType = known ? type : DOCUMENT_TYPES[endingOf(name)];
  return mimeType && !type.startsWith('image/') ? { kind: 'file', mimeType } : undefined;
}

/** What follows the last dot of a name; the name itself when it has none. */
export function endingOf(name: string): string {
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase();
}
