/** Splits text that arrives in pieces into whole lines. `rest` returns the last line, which has no line end yet. */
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
