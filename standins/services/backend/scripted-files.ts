import { type ModelMessage, partsOf, textOf } from './model-messages';
import { answeredCall, type Step, toolCall } from './scripted-step';

/** A message with files: documents are read, pictures only counted, since a script has no eyes. */
export function readFiles(message: ModelMessage): Step | undefined {
  const words = textOf(message.content);
  const [, name, path] = /^\[Attached file: (.+)\]\nFile saved at: (.+)$/m.exec(words) ?? [];
  if (path) return { text: `I'll read ${name}.`, call: toolCall('read_file', { path }) };

  const [, table, text] = /^\[Attached: (.+)\]\n`{3,}\n([\s\S]*?)\n`{3,}/m.exec(words) ?? [];
  if (text) {
    const [head = '', ...rows] = text.trim().split('\n');
    return { text: `I have read ${table}: ${rows.length} rows, with the columns ${head}.` };
  }
  const pictures = partsOf(message).filter(({ type }) => type === 'image').length;
  if (pictures === 0) return undefined;
  const what = pictures === 1 ? 'Your picture has' : `Your ${pictures} pictures have`;
  return {
    text: `${what} arrived. A script can't look at pictures; with a model connected, I can.`,
  };
}

export function showFile(messages: ModelMessage[]): Step | undefined {
  const { name, output = '' } = answeredCall(messages) ?? {};
  if (name !== 'read_file') return undefined;
  const lines = output.split('\n').filter((line) => line.trim());
  const begin = lines.slice(0, 6).map((line) => `> ${line.slice(0, 300)}`);
  return {
    text: `I have read it: ${output.length} characters. It begins:\n\n${begin.join('\n>\n')}`,
  };
}
