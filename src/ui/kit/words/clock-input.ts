const CLOCK = /^(?:(?:(\d+):)?(\d+):)?(\d+(?:\.\d*)?)$/;
const SPOKEN = /^(?:(\d+)시간)?(?:(\d+)분)?(?:(\d+(?:\.\d*)?)초?)?$/;

/** Parses times such as "83", "1:23.5" or "1분 23초" to seconds; null for anything else. */
export function parseClock(typed: string): number | null {
  const text = typed.normalize('NFKC').replace(/\s/g, '');
  const found = text && (CLOCK.exec(text) ?? SPOKEN.exec(text));
  if (!found) return null;
  const [, hours = 0, minutes = 0, seconds = 0] = found;
  return 3600 * Number(hours) + 60 * Number(minutes) + Number(seconds);
}
