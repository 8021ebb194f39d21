// Reads and changes the lines of a card's subtitle document that determine its layout.

import { shownLines } from '#ass/tag-blocks.ts';

const STYLE_FIELDS = 23;
const FIELD = { size: 2, alignment: 18, marginL: 19, marginR: 20, marginV: 21 };
/** ASS alignments for which the vertical margin counts from the top of the frame. */
const TOP_ALIGNMENTS = ['7', '8', '9'];
const WIDE = /[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7af\uf900-\ufaff\uff00-\uffef]/;

export interface CardStyle extends Record<Exclude<keyof typeof FIELD, 'alignment'>, number> {
  line: string;
  alignment: string;
}

export type StyleChange = Partial<Pick<CardStyle, 'size' | 'marginL' | 'marginV'>>;

/** Returns 0 when the document doesn't state it. */
export const playResOf = (ass: string, axis: 'X' | 'Y') =>
  Number(new RegExp(`^PlayRes${axis}: (\\d+)$`, 'm').exec(ass)?.[1] ?? 0);

export function styleOf(ass: string, name: string): CardStyle | null {
  const line = new RegExp(`^Style: ${name},.*`, 'm').exec(ass)?.[0];
  const fields = line?.split(',');
  if (!line || fields?.length !== STYLE_FIELDS) return null;
  return {
    line,
    alignment: fields[FIELD.alignment]!,
    size: Number(fields[FIELD.size]),
    marginL: Number(fields[FIELD.marginL]),
    marginR: Number(fields[FIELD.marginR]),
    marginV: Number(fields[FIELD.marginV]),
  };
}

/** Returns null when the style is missing or can't be moved by its margins. */
export function movableStyleOf(ass: string, name: string): CardStyle | null {
  const style = styleOf(ass, name);
  if (!style || !TOP_ALIGNMENTS.includes(style.alignment) || style.size <= 0) return null;
  return [style.size, style.marginL, style.marginR, style.marginV].every(Number.isFinite) ? style : null;
}

export function withStyle(ass: string, { line }: CardStyle, change: StyleChange): string {
  const fields = line.split(',');
  for (const [name, value] of Object.entries(change))
    fields[FIELD[name as keyof StyleChange]] = String(value);
  return ass.replace(line, () => fields.join());
}

/** Returns the text of a style's first line, without tags. */
export function dialogueText(ass: string, styleName: string): string {
  const text = new RegExp(`^Dialogue: (?:[^,\\n]*,){3}${styleName},(?:[^,\\n]*,){5}(.*)`, 'm').exec(ass)?.[1];
  return shownLines(text ?? '')
    .join(' ')
    .trim();
}

const widthOf = (text: string, wide: number, other: number) =>
  [...text].reduce((sum, letter) => sum + (WIDE.test(letter) ? wide : other), 0);

/** Estimated width in font sizes. It is rather too large, so that text which should fit does. */
export const textWidthEm = (text: string) => widthOf(text, 0.75, 0.7);
/** Estimated width in font sizes, as exact as possible. */
export const inkWidthEm = (text: string) => widthOf(text, 0.74, 0.55);

export const wrapLines = (text: string, size: number, room: number) =>
  text ? Math.max(1, Math.ceil((textWidthEm(text) * size) / Math.max(1, room))) : 0;
