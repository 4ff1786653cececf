/** One step of a skill, as the editor shows it. Its id tells it apart while it is being edited. */
export interface EditorStep {
  id: string;
  text: string;
  subs: string[];
}

const STEP = /^\d+[.)](?:\s+(.*))?$/s;
const DASH = /^[-–•](?:\s+(.*))?$/s;
const LETTER = /^[a-z][.)]\s+(.+)$/s;

/** Reads every line of a text as a step or a detail of one. */
export function parseSteps(text: string): EditorStep[] {
  const steps: EditorStep[] = [];
  for (const line of linesOf(text)) {
    const latest = steps.at(-1);
    const step = STEP.exec(line.trimStart());
    const sub = latest && readSub(line);
    if (step) steps.push(newStep(step[1]));
    else if (latest && sub !== undefined) latest.subs.push(sub);
    else steps.push(newStep(line.trimStart()));
  }
  return steps;
}

/** The same, numbered from 1, the details under their steps. */
export function serializeSteps(steps: readonly EditorStep[]): string {
  return steps
    .flatMap(({ text, subs }, index) => [
      `${index + 1}. ${text}`,
      ...subs.map((sub) => `   - ${sub}`),
    ])
    .join('\n');
}

/** Whether a text is nothing but steps and details, so that editing them changes no other form. */
export function isStepList(text: string): boolean {
  const lines = linesOf(text);
  return lines.every((line, index) =>
    index === 0
      ? STEP.test(line.trimStart())
      : STEP.test(line.trimStart()) || readSub(line) !== undefined,
  );
}

/** Without the steps and details that nobody has filled in. */
export function withoutEmptySteps(text: string): string {
  if (!isStepList(text)) return text;
  const steps = parseSteps(text);
  const filled = steps
    .map((step) => ({ ...step, subs: step.subs.filter((sub) => sub.trim()) }))
    .filter((step) => step.text.trim() || step.subs.length > 0);
  const isSame =
    filled.length === steps.length &&
    steps.every((step, at) => step.subs.length === filled[at]?.subs.length);
  return isSame ? text : serializeSteps(filled);
}

export function newStep(text = ''): EditorStep {
  return { id: `step-${Math.random().toString(36).slice(2, 8)}`, text, subs: [] };
}

/** The text of a detail; nothing when the line is none. */
function readSub(line: string): string | undefined {
  const dash = DASH.exec(line.trimStart());
  if (dash) return dash[1] ?? '';
  return line.startsWith('  ') ? LETTER.exec(line.trimStart())?.[1] : undefined;
}

function linesOf(text: string): string[] {
  return text.split('\n').filter((line) => line.trim());
}
