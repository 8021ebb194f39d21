/** The words in which two lines differ, without those that both begin and end with. */
export function changedWords(was: readonly string[], is: readonly string[]) {
  const shortest = Math.min(was.length, is.length);
  let head = 0;
  while (head < shortest && was[head] === is[head]) head += 1;
  let tail = 0;
  while (tail < shortest - head && was.at(-1 - tail) === is.at(-1 - tail)) tail += 1;
  return { head, tail, old: was.slice(head, was.length - tail), next: is.slice(head, is.length - tail) };
}
