/** Hands over whole lines of a text that arrives in pieces; `rest` is the line without an end. */
export function createLineReader(onLine: (line: string) => void, lineEnd = /\r?\n/) {
  let rest = '';
  return {
    read(text: string): void {
      const lines = (rest + text).split(lineEnd);
      rest = lines.pop()!;
      for (const line of lines) onLine(line);
    },
    rest: () => rest,
  };
}
