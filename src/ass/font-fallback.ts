/** Names a fallback font in an event wherever the font in force lacks a letter. Other events keep their bytes. */
import { fontRuns } from '#media/font-coverage.ts';

const STYLE = /^Style: ([^,]*),([^,]*),/;
const EVENT = /^(Dialogue:(?:[^,]*,){3}([^,]*),(?:[^,]*,){5})(.*)$/s;
/** Escapes and blocks of tags; what lies between them is drawn. */
const MARKUP = /(\\[Nnh{}]|\{[^}]*\})/;
const FONT_TAGS = /\\(fn|r|p(?=\d))([^\\}]*)/g;
/** Invisible; keeps a typed backslash from escaping the brace behind it. */
const WORD_JOINER = '\u2060';

/** A text that a block of tags may follow. */
export const beforeTags = (text: string) => (text.endsWith('\\') ? text + WORD_JOINER : text);

export function withFallbackFonts(
  styles: readonly string[],
  events: readonly string[],
  onMissingLetter?: (letter: string) => void,
): string[] {
  const fonts = new Map(
    styles.map((line) => STYLE.exec(line)?.slice(1) ?? []).map(([name, font]) => [name, font]),
  );

  return events.map((event) => {
    const [, head, style, text] = EVENT.exec(event) ?? [];
    const ownFont = fonts.get(style);
    if (!text || !ownFont) return event;
    let styleFont = ownFont;
    let font = ownFont;
    let isDrawing = false;
    let written = head!;
    for (const [index, part] of text.split(MARKUP).entries()) {
      if (index % 2 === 1) {
        for (const [, tag, value] of part.matchAll(FONT_TAGS)) {
          if (tag === 'r') styleFont = fonts.get(value) ?? ownFont;
          if (tag === 'p') isDrawing = Number(value) > 0;
          else font = tag === 'fn' && value ? value : styleFont;
        }
      }
      if (index % 2 === 1 || isDrawing) {
        written += part;
        continue;
      }
      for (const { text: run, fallback } of fontRuns(part, font, onMissingLetter)) {
        if (fallback)
          written = `${beforeTags(written)}{\\fn${fallback.family}}${beforeTags(run)}{\\fn${font}}`;
        else written += run;
      }
    }
    return written;
  });
}
