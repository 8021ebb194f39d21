/** Helpers for text that is written from right to left. */

import { RTL_LANGUAGES } from '#shared/translation.ts';

export function isRtlLanguage(language: unknown): boolean {
  return typeof language === 'string' && RTL_LANGUAGES.includes(language);
}

/** The encoding of an ASS style. With -1 each paragraph uses the writing direction of its own text. */
export function assEncodingFor(rightToLeft: boolean): -1 | 1 {
  return rightToLeft ? -1 : 1;
}

/** An invisible letter that is written from right to left. The marks beside it follow it. */
export const RTL_MARK = '\u200f';

/**
 * Adds a direction mark to each paragraph. Without it a paragraph that begins with a Latin name would be written from
 * left to right.
 */
function rtlMarkAssText(text: string): string {
  return text.replace(/(^|\\N)((?:\{[^}]*\})*)/g, (start) => start + RTL_MARK);
}

/** Adds direction marks to all events of one style. */
export function rtlMarkAssEvents(events: readonly string[], styleName: string): string[] {
  const head = new RegExp(`^Dialogue:(?:[^,]*,){3}${styleName},(?:[^,]*,){5}`);
  return events.map((event) => {
    const [fields] = head.exec(event) ?? [];
    return fields === undefined ? event : fields + rtlMarkAssText(event.slice(fields.length));
  });
}
