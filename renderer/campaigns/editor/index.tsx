import { onDemand } from '../../app/on-demand';

export type { RichTextHandle } from './rich-text-editor';

// The editor and the cleaning of HTML are much code for what few open.
export const RichTextEditor = onDemand(
  async () => (await import('./rich-text-editor')).RichTextEditor,
  // About the place that it will take.
  <div style={{ height: 260 }} />,
);
export const EmailPreview = onDemand(async () => (await import('./email-preview')).EmailPreview);
