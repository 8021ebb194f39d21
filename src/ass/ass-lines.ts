/** A subtitle document, and the two kinds of lines that it is made of. */

import { decimalText } from '#shared/numbers.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { withFallbackFonts } from './font-fallback.ts';

export const STYLE_FORMAT =
  'Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, ' +
  'Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, ' +
  'MarginR, MarginV, Encoding';
export const EVENT_FORMAT = 'Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text';

/** Colours are `&HAABBGGRR`. What is left out is off or 0. */
export interface AssStyle {
  name: string;
  font: string;
  size: number;
  primary: string;
  outlineColour: string;
  backColour: string;
  /** -1 is on, as for the two below. */
  bold?: number;
  italic?: number;
  underline?: number;
  spacing?: number;
  /** 1: outline and shadow. 3: a box in the outline colour. */
  borderStyle?: 1 | 3;
  outline?: number;
  shadow?: number;
  alignment: number;
  marginL?: number;
  marginR?: number;
  marginV?: number;
  /** -1: the text's own direction decides; 1 otherwise. */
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

/** For drawings: their size is in the drawing, so the style has none. */
export function shapeStyleLine(name: string, primary: string, edge = primary): string {
  const colours = { primary, outlineColour: edge, backColour: edge };
  return styleLine({ name, font: 'Arial', size: 1, ...colours, alignment: 7 });
}

export interface AssEvent {
  layer: number;
  /** ASS times. */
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
  /** Further lines of the head, such as a wrap style. */
  info?: string[];
  styles: readonly string[];
  events: readonly string[];
  /** Hears of each letter that none of our fonts has. */
  onMissingLetter?: (letter: string) => void;
}

/** Letters that their font lacks are given a fallback font here, so no writer of events has to think of them. */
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
    // Without this line newer releases of ffmpeg draw other colours on a picture in RGB.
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

/** Lines for the head that make `\blur` count in the document's pixels; without them it counts in the video's. */
export const layoutResLines = ({ x, y }: PlayRes) => [`LayoutResX: ${x}`, `LayoutResY: ${y}`];
