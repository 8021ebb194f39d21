/** Writes a subtitle document and its two kinds of lines, styles and events. */

import { decimalText } from '#shared/numbers.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { withFallbackFonts } from './font-fallback.ts';

export const STYLE_FORMAT =
  'Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, ' +
  'Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, ' +
  'MarginR, MarginV, Encoding';
export const EVENT_FORMAT = 'Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text';

/** The values of an ASS style. Colours are `&HAABBGGRR`. Absent values are off or 0. */
export interface AssStyle {
  name: string;
  font: string;
  size: number;
  primary: string;
  outlineColour: string;
  backColour: string;
  /** -1 is on, 0 is off, as in the two fields below. */
  bold?: number;
  italic?: number;
  underline?: number;
  spacing?: number;
  /** 1 draws outline and shadow, 3 a box in the outline colour. */
  borderStyle?: 1 | 3;
  outline?: number;
  shadow?: number;
  alignment: number;
  marginL?: number;
  marginR?: number;
  marginV?: number;
  /** -1 chooses the writing direction by the text. The default is 1. */
  encoding?: -1 | 1;
}

export function styleLine(style: AssStyle): string {
  const number = (value: number | undefined) => decimalText(value ?? 0);
  return `Style: ${[
    style.name,
    style.font,
    number(style.size),
    style.primary,
    '&H000000FF',
    style.outlineColour,
    style.backColour,
    ...[style.bold, style.italic, style.underline, 0, 100, 100, style.spacing, 0].map(number),
    ...[style.borderStyle ?? 1, style.outline, style.shadow, style.alignment].map(number),
    ...[style.marginL, style.marginR, style.marginV, style.encoding ?? 1].map(number),
  ].join(',')}`;
}

/** A style for drawings. It has no font size, since drawings contain their own sizes. */
export function shapeStyleLine(name: string, primary: string, edge = primary): string {
  const colours = { primary, outlineColour: edge, backColour: edge };
  return styleLine({ name, font: 'Arial', size: 1, ...colours, alignment: 7 });
}

export interface AssEvent {
  layer: number;
  /** The start time in the form of ASS documents, like `end`. */
  start: string;
  end: string;
  style: string;
  marginV?: number;
  text: string;
}

export function eventLine({ layer, start, end, style, marginV = 0, text }: AssEvent): string {
  return `Dialogue: ${layer},${start},${end},${style},,0,0,${marginV},,${text}`;
}

interface DocumentLines {
  /** Additional lines for the document's head, such as a wrap style. */
  info?: string[];
  styles: readonly string[];
  events: readonly string[];
  /** Called with each letter that is missing in all available fonts. */
  onMissingLetter?: (letter: string) => void;
}

/**
 * Joins head, styles and events to a document. Letters that are missing in their font get a fallback font here, so code
 * that writes events needn't care.
 */
export function documentText(
  playRes: PlayRes,
  { info = [], styles, events, onMissingLetter }: DocumentLines,
): string {
  return [
    '[Script Info]',
    'ScriptType: v4.00+',
    `PlayResX: ${playRes.x}`,
    `PlayResY: ${playRes.y}`,
    'ScaledBorderAndShadow: yes',
    // Without this line, newer versions of ffmpeg draw other colours on RGB pictures.
    'YCbCr Matrix: None',
    ...info,
    '',
    '[V4+ Styles]',
    STYLE_FORMAT,
    ...styles,
    '',
    '[Events]',
    EVENT_FORMAT,
    ...withFallbackFonts(styles, events, onMissingLetter),
    '',
  ].join('\n');
}

/** Lines for the document's head that make `\blur` use the document's pixels. Otherwise it uses the video's. */
export const layoutResLines = ({ x, y }: PlayRes) => [`LayoutResX: ${x}`, `LayoutResY: ${y}`];
