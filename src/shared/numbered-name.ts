/** Returns the wanted name, or `stem` with the first free number from 2 on when another item has that name. */
export function numberedName(
  wanted: string,
  others: readonly { name: string }[],
  stem: string = wanted,
): string {
  let name = wanted;
  for (let number = 2; others.some((other) => other.name === name); number += 1) name = `${stem} ${number}`;
  return name;
}
