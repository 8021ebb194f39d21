/** Switches to a fallback font in an event wherever its font lacks a letter. Other events stay unchanged. */
import { fontRuns } from '#media/font-coverage.ts';

const STYLE = /^Style: ([^,]*),([^,]*),(?:(?:[^,]*,){11}([^,]*),)?/;
const EVENT = /^(Dialogue:(?:[^,]*,){3}([^,]*),(?:[^,]*,){5})(.*)$/s;
/** Matches escaped characters and blocks of tags, which aren't drawn as text. */
const MARKUP = /(\\[Nnh{}]|\{[^}]*\})/;
/** Characters that join several others to one emoji: a flag, a skin colour, a family. */
const JOINED = /[\u200d\u20e3\u{1f1e6}-\u{1f1ff}\u{1f3fb}-\u{1f3ff}]/u;
/** An invisible letter. Without any letter in an event, libass doesn't join most emoji. */
const LETTER = '\u180e';
const FONT_TAGS = /\\(fn|fsp|r|p(?=\d))([^\\}]*)/g;
/** An invisible character that keeps a typed backslash from escaping the brace after it. */
const WORD_JOINER = '\u2060';

/** Prepares a text so that a block of tags can follow it. */
export const beforeTags = (text: string) => (text.endsWith('\\') ? text + WORD_JOINER : text);

export function withFallbackFonts(
  styles: readonly string[],
  events: readonly string[],
  onMissingLetter?: (letter: string) => void,
): string[] {
  const styleOf = new Map(
    styles
      .map((line) => STYLE.exec(line)?.slice(1) ?? [])
      .map(([name, font, spacing = '0']) => [name, { font: font!, spacing }]),
  );

  return events.map((event) => {
    const [, head, style, text] = EVENT.exec(event) ?? [];
    const own = styleOf.get(style);
    if (!text || !own) return event;
    let inForce = own;
    let { font, spacing } = own;
    let isDrawing = false;
    let written = head!;
    for (const [index, part] of text.split(MARKUP).entries()) {
      if (index % 2 === 1) {
        for (const [, tag, value] of part.matchAll(FONT_TAGS)) {
          if (tag === 'r') {
            inForce = styleOf.get(value) ?? own;
            ({ font, spacing } = inForce);
          } else if (tag === 'p') isDrawing = Number(value) > 0;
          else if (tag === 'fn') font = value || inForce.font;
          else spacing = value || inForce.spacing;
        }
      }
      if (index % 2 === 1 || isDrawing) {
        written += part;
        continue;
      }
      for (const { text: run, fallback } of fontRuns(part, font, onMissingLetter)) {
        if (!fallback) {
          written += run;
          continue;
        }
        const isJoined = JOINED.test(run);
        // libass doesn't join characters when letter spacing is set, so it is switched off for emoji.
        const [close, spaced] = isJoined && Number(spacing) ? ['\\fsp0', `\\fsp${spacing}`] : ['', ''];
        const drawn = isJoined ? LETTER + run : run;
        written = `${beforeTags(written)}{\\fn${fallback.family}${close}}${beforeTags(drawn)}{\\fn${font}${spaced}}`;
      }
    }
    return written;
  });
}
