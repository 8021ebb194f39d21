/** Names a fallback font in an event wherever the font in force lacks a letter. Other events keep their bytes. */
import { fontRuns } from '#media/font-coverage.ts';

const STYLE = /^Style: ([^,]*),([^,]*),(?:(?:[^,]*,){11}([^,]*),)?/;
const EVENT = /^(Dialogue:(?:[^,]*,){3}([^,]*),(?:[^,]*,){5})(.*)$/s;
/** Escapes and blocks of tags; what lies between them is drawn. */
const MARKUP = /(\\[Nnh{}]|\{[^}]*\})/;
/** What joins several characters into one emoji: a flag, a skin colour, a family. */
const JOINED = /[\u200d\u20e3\u{1f1e6}-\u{1f1ff}\u{1f3fb}-\u{1f3ff}]/u;
/** Invisible, but a letter of some script: without any in its event, libass joins few emoji. */
const LETTER = '\u180e';
const FONT_TAGS = /\\(fn|fsp|r|p(?=\d))([^\\}]*)/g;
/** Invisible; keeps a typed backslash from escaping the brace behind it. */
const WORD_JOINER = '\u2060';

/** A text that a block of tags may follow. */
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
        // Between spaced letters libass joins nothing.
        const [close, spaced] = isJoined && Number(spacing) ? ['\\fsp0', `\\fsp${spacing}`] : ['', ''];
        const drawn = isJoined ? LETTER + run : run;
        written = `${beforeTags(written)}{\\fn${fallback.family}${close}}${beforeTags(drawn)}{\\fn${font}${spaced}}`;
      }
    }
    return written;
  });
}
