const KIB = 1024;
const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

export function sizeText(bytes: number): string {
  let size = Math.max(0, bytes);
  let unit = 0;
  while (size >= 999.5 && unit < UNITS.length - 1) {
    size /= KIB;
    unit += 1;
  }
  const isSmall = unit > 2 && size < 9.95;
  return `${isSmall ? size.toFixed(1) : Math.round(size)}${UNITS[unit]}`;
}
