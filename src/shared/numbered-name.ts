/** A name that no other has: the second of a name gets a 2. `stem` is what stands before the number. */
export function numberedName(
  wanted: string,
  others: readonly { name: string }[],
  stem: string = wanted,
): string {
  let name = wanted;
  for (let number = 2; others.some((other) => other.name === name); number += 1) name = `${stem} ${number}`;
  return name;
}
