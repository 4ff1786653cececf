/*
 * Turns attached files into a scripted step. readFiles answers the message that brings them: with
 * a read call when a saved path is given, or with a summary of a table pasted into the text. Once
 * that read call has its answer, showFile quotes how the output begins. Both return undefined when
 * nothing here applies, which lets scriptedAnswer try its next road.
 */
import Papa from 'papaparse';
import { type ModelMessage, partsOf, textOf } from './model-messages';
import { answeredCall, type Step, toolCall } from './scripted-step';

/** A message with files: documents are read, pictures only counted, since a script has no eyes. */
export function readFiles(message: ModelMessage): Step | undefined {
  const words = textOf(message.content);
  const pictures = partsOf(message).filter(({ type }) => type === 'image').length;
  const arrived = `${pictures === 1 ? 'Your picture has' : `Your ${pictures} pictures have`} arrived.`;
  const [, name, path] = /^\[Attached file: (.+)\]\nFile saved at: (.+)$/m.exec(words) ?? [];
  const too = pictures > 0 ? `${arrived} ` : '';
  if (path) return { text: `${too}I'll read ${name}.`, call: toolCall('read', { path }) };

  const [, table, text] = /^\[Attached: (.+)\]\n`{3,}\n([\s\S]*?)\n`{3,}/m.exec(words) ?? [];
  if (text) {
    // The first row is taken as the head and doesn't count: a head and two lines below it are
    // reported as 2 rows.
    const [head = [], ...rows] = Papa.parse<string[]>(text, { skipEmptyLines: true }).data;
    return {
      text: `I have read ${table}: ${rows.length} ${rows.length === 1 ? 'row' : 'rows'}, with the columns ${head.join(', ')}.`,
    };
  }
  if (pictures === 0) return undefined;
  return {
    text: `${arrived} A script can't look at pictures; with a model connected, I can.`,
  };
}

export function showFile(messages: ModelMessage[]): Step | undefined {
  const { name, output = '' } = answeredCall(messages) ?? {};
  if (name !== 'read') return undefined;
  const lines = output.split('\n').filter((line) => line.trim());
  const begin = lines.slice(0, 6).map((line) => `> ${line.slice(0, 300)}`);
  return {
    text: `I have read it: ${output.length} characters. It begins:\n\n${begin.join('\n>\n')}`,
  };
}
