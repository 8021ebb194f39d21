// How moments and lengths are written everywhere: a clock for moments and for media, words for how much something takes.

const tenthsOf = (seconds: number) => Math.round(seconds * 10);

/** The whole seconds that a clock shows. 2.97 s are 3 s, as they are when tenths are shown, too. */
export const clockSeconds = (seconds: number): number => Math.floor(tenthsOf(seconds) / 10);

/** Writes seconds as "1:05" or "1:02:03". */
export function clockText(seconds: number): string {
  const whole = clockSeconds(seconds);
  const two = (value: number) => String(value).padStart(2, '0');
  const minutes = Math.floor(whole / 60);
  return minutes < 60
    ? `${minutes}:${two(whole % 60)}`
    : `${Math.floor(minutes / 60)}:${two(minutes % 60)}:${two(whole % 60)}`;
}

/** Writes seconds as "1:05.3". */
export const tenthsText = (seconds: number): string => `${clockText(seconds)}.${tenthsOf(seconds) % 10}`;

/** Writes a length as "5초", "5.3초" or "1분 5초". */
export function durationText(seconds: number): string {
  const whole = clockSeconds(seconds);
  if (whole < 60) return `${tenthsOf(seconds) / 10}초`;
  const parts = [`${Math.floor(whole / 3600)}시간`, `${Math.floor(whole / 60) % 60}분`, `${whole % 60}초`];
  return parts.filter((part) => !part.startsWith('0')).join(' ');
}
