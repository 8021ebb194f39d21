/** Text that runs from right to left. */

import { RTL_LANGUAGES } from '#shared/translation.ts';

export function isRtlLanguage(language: unknown): boolean {
  return typeof language === 'string' && RTL_LANGUAGES.includes(language);
}

/** The encoding of an ASS style; with -1 each paragraph takes the direction of its own text. */
export function assEncodingFor(rightToLeft: boolean): -1 | 1 {
  return rightToLeft ? -1 : 1;
}

const RTL_MARK = '\u200f';

/** A paragraph runs as its first letter does, so one that opens with a Latin name would run the wrong way. */
function rtlMarkAssText(text: string): string {
  return text.replace(/(^|\\N)((?:\{[^}]*\})*)/g, (start) => start + RTL_MARK);
}

/** Marks the events of one style. */
export function rtlMarkAssEvents(events: readonly string[], styleName: string): string[] {
  const head = new RegExp(`^Dialogue:(?:[^,]*,){3}${styleName},(?:[^,]*,){5}`);
  return events.map((event) => {
    const [fields] = head.exec(event) ?? [];
    return fields === undefined ? event : fields + rtlMarkAssText(event.slice(fields.length));
  });
}
