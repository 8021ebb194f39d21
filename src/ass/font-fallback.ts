/**
 * Adapts the text of events to its font: a letter that the font lacks gets a fallback font, and a figure gets a gap
 * before a syllable that looks like one more digit. Other events stay unchanged.
 */

import { figureGapsIn } from '#media/figure-gaps.ts';
import { fontRuns, RIGHT_TO_LEFT } from '#media/font-coverage.ts';
import { roundTo } from '#shared/numbers.ts';
import { RTL_MARK } from './rtl-text.ts';

const STYLE = /^Style: ([^,]*),([^,]*),([^,]*)(?:,(?:[^,]*,){10}([^,]*),)?/;
const EVENT = /^(Dialogue:(?:[^,]*,){3}([^,]*),(?:[^,]*,){5})(.*)$/s;
/** Matches escaped characters and blocks of tags, which aren't drawn as text. */
const MARKUP = /(\\[Nnh{}]|\{[^}]*\})/;
/** Characters that join several others to one emoji: a flag, a skin colour, a family. */
const JOINED = /[\u200d\u20e3\u{1f1e6}-\u{1f1ff}\u{1f3fb}-\u{1f3ff}]/u;
/** An invisible letter. Without any letter in an event, libass doesn't join most emoji. */
const LETTER = '\u180e';
const FONT_TAGS = /\\(fn|fsp|fs(?=\d)|r|p(?=\d))([^\\}]*)/g;
/** Returns the character that is drawn behind a part of an event, or nothing at the end of a line. */
function letterAfter(parts: readonly string[], index: number): string {
  const next = parts.findIndex((part, at) => at > index && part !== '' && !part.startsWith('{'));
  return next % 2 === 0 ? parts[next]!.charAt(0) : '';
}

interface TextLook {
  font: string;
  size: string;
  spacing: string;
}

/** Spaces a figure wider where a gap must follow it. `next` is the character behind the text. */
const withFigureGaps = (text: string, next: string, { font, size, spacing }: TextLook) =>
  text.replace(/\d/g, (figure, at: number) => {
    const gap = figureGapsIn(figure + (text.charAt(at + 1) || next), font);
    if (gap === 0) return figure;
    const wide = roundTo(Number(spacing) + gap * Number(size), 1);
    return `{\\fsp${wide}}${figure}{\\fsp${spacing}}`;
  });

export function withFallbackFonts(
  styles: readonly string[],
  events: readonly string[],
  onMissingLetter?: (letter: string) => void,
): string[] {
  const styleOf = new Map(
    styles
      .map((line) => STYLE.exec(line)?.slice(1) ?? [])
      .map(([name, font, size, spacing = '0']) => [name, { font: font!, size: size!, spacing }]),
  );

  return events.map((event) => {
    const [, head, style, text] = EVENT.exec(event) ?? [];
    const own = styleOf.get(style);
    if (!text || !own) return event;
    let inForce = own;
    let { font, size, spacing } = own;
    let isDrawing = false;
    let written = head!;
    const parts = text.split(MARKUP);
    for (const [index, part] of parts.entries()) {
      if (index % 2 === 1) {
        for (const [, tag, value] of part.matchAll(FONT_TAGS)) {
          if (tag === 'r') {
            inForce = styleOf.get(value) ?? own;
            ({ font, size, spacing } = inForce);
          } else if (tag === 'p') isDrawing = Number(value) > 0;
          else if (tag === 'fn') font = value || inForce.font;
          else if (tag === 'fs') size = value!;
          else spacing = value || inForce.spacing;
        }
      }
      if (index % 2 === 1 || isDrawing) {
        written += part;
        continue;
      }
      const runs = fontRuns(part, font, onMissingLetter);
      for (const [place, { text: run, fallback }] of runs.entries()) {
        if (!fallback) {
          const next = place === runs.length - 1 ? letterAfter(parts, index) : '';
          written += withFigureGaps(run, next, { font, size, spacing });
          continue;
        }
        const isJoined = JOINED.test(run);
        // libass doesn't join characters when letter spacing is set, so it is switched off for emoji.
        const [close, spaced] = isJoined && Number(spacing) ? ['\\fsp0', `\\fsp${spacing}`] : ['', ''];
        const around = RIGHT_TO_LEFT.test(run) ? RTL_MARK : '';
        const drawn = isJoined ? LETTER + run : around + run + around;
        written += `{\\fn${fallback.family}${close}}${drawn}{\\fn${font}${spaced}}`;
      }
    }
    return written;
  });
}
