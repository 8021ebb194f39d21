/** One step of the alignment between two texts. A side without a character has no index. */
export interface AlignStep {
  /** "=" equal, "S" substituted, "D" only in the first text, "I" only in the second. */
  op: '=' | 'S' | 'D' | 'I';
  one: number | null;
  other: number | null;
}

const [DIAGONAL, UP, LEFT] = [0, 1, 2];

const codesOf = (chars: readonly string[]) => Int32Array.from(chars, (char) => char.codePointAt(0) ?? 0);

/**
 * Returns the shortest way to turn one list of characters into another. Takes one byte of memory for each pair of
 * characters.
 */
export function alignOps(one: readonly string[], other: readonly string[]): AlignStep[] {
  const [rows, columns] = [codesOf(one), codesOf(other)];
  const width = columns.length + 1;
  const directions = new Uint8Array((rows.length + 1) * width).fill(LEFT, 0, width);
  let above = Int32Array.from({ length: width }, (_, column) => column);
  let current = new Int32Array(width);
  for (let row = 1; row <= rows.length; row++) {
    const code = rows[row - 1];
    const base = row * width;
    directions[base] = UP;
    current[0] = row;
    for (let column = 1; column < width; column++) {
      let best = above[column - 1]! + (code === columns[column - 1] ? 0 : 1);
      let direction = DIAGONAL!;
      if (above[column]! + 1 < best) {
        best = above[column]! + 1;
        direction = UP!;
      }
      if (current[column - 1]! + 1 < best) {
        best = current[column - 1]! + 1;
        direction = LEFT!;
      }
      current[column] = best;
      directions[base + column] = direction;
    }
    [above, current] = [current, above];
  }

  const steps: AlignStep[] = [];
  let [row, column] = [rows.length, columns.length];
  while (row > 0 || column > 0) {
    const direction = directions[row * width + column];
    if (direction !== LEFT) row -= 1;
    if (direction !== UP) column -= 1;
    if (direction === UP) steps.push({ op: 'D', one: row, other: null });
    else if (direction === LEFT) steps.push({ op: 'I', one: null, other: column });
    else steps.push({ op: rows[row] === columns[column] ? '=' : 'S', one: row, other: column });
  }
  return steps.reverse();
}
