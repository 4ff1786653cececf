/** Blanks, a text in single or double quotes, a character behind a backslash, or plain characters. */
const PART = /([^\S\n]|\\\r?\n)+|'([^']*)'|"((?:\\[\s\S]|[^"\\])*)"|\\([^\r\n])|([^\s'"\\]+)/y;

/**
 * The words of one plain command as a shell would read them. What a shell would do beyond that is
 * refused, and so is every variable but the given ones.
 */
export function readWords(line: string, variables: Record<string, string>): string[] {
  const words: string[] = [];
  let isOpen = false;
  const add = (text: string) => {
    words.push((isOpen ? words.pop() : '') + text);
    isOpen = true;
  };
  const command = line.trim();
  PART.lastIndex = 0;
  while (PART.lastIndex < command.length) {
    const at = PART.lastIndex;
    const [, blank, single, double, escaped, plain] = PART.exec(command) ?? [];
    if (blank !== undefined) isOpen = false;
    else if (single !== undefined) add(single);
    else if (double !== undefined) add(expand(double, variables));
    else if (escaped !== undefined) add(escaped);
    else if (plain !== undefined && !/[;&|<>()]/.test(plain)) add(expand(plain, variables));
    else
      throw new Error(
        `Only one plain command can be run, and texts stand in single quotes. This can't be read: ${command.slice(at, at + 40)}`,
      );
  }
  return words;
}

function expand(text: string, variables: Record<string, string>): string {
  return text.replace(/\\([\\"$`])|\\\r?\n|`|\$(?:\{?(\w+)\}?|\()/g, (found, escaped, name) => {
    if (escaped) return escaped;
    if (found.startsWith('\\')) return '';
    if (name && Object.hasOwn(variables, name)) return variables[name]!;
    throw new Error(
      `A shell would replace ${found}. Put texts in single quotes, and an apostrophe in them as '\\''.`,
    );
  });
}
