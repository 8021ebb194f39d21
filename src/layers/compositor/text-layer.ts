/** A text layer: one subtitle event, and the box that it covers. Lengths are in pixels of the document's grid. */

import { alphaText, getAssOverrideColor } from '#ass/ass-colour.ts';
import { styleLine } from '#ass/ass-lines.ts';
import { dialogueLine, escapeAssText } from '#ass/ass-text.ts';
import { graphemesOf } from '#shared/letters.ts';
import { DEFAULT_PLAY_RES } from '#shared/limits.ts';
import { roundTo } from '#shared/numbers.ts';
import { DEFAULT_TEXT_SIZE } from '#shared/project/layers/layer-kinds.ts';
import type { TextLayer } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { type DrawnLayer, LAYER_STYLE_COLOURS, TOP_ASS_LAYER } from './drawn-layer.ts';

const TEXT_ANIM_IN_MS = 260;
const TEXT_ANIM_OUT_MS = 200;
/** In pixels of the upright grid. */
const TEXT_SLIDE_PX = 56;
const TEXT_TYPING_STEP_MS = 55;

/** The outline of a text for which neither box nor outline was chosen. */
const PLAIN_OUTLINE = { width: 4, alpha: 0xaa, colour: '&HAA000000' };
const BOX_STYLE_OUTLINE = 12;
/** Assumed width of a letter that can't be measured, as a share of the font size. */
const LETTER_WIDTH = 0.9;

const boxReach = (size: number) => Math.round(size * 0.28);

/**
 * Names of the text styles in a document, by family and box. A box requires a style, because no tag can switch it on.
 */
export type TextStyleNames = Map<string, string>;

function styleNameFor(names: TextStyleNames, family: string, boxed: boolean): string {
  const key = `${family},${boxed}`;
  if (!names.has(key)) names.set(key, names.size === 0 ? 'LayerText' : `LayerText${names.size + 1}`);
  return names.get(key)!;
}

function lookTags({ box, outline, shadow, bold, italic }: TextLayer, size: number): string {
  const edge = (color: string, width: number) => `\\3c${getAssOverrideColor(color)}\\3a&H00&\\bord${width}`;
  return [
    box && `${edge(box, boxReach(size))}\\shad0`,
    !box && outline && edge(outline.color, outline.width),
    shadow && `\\4c${getAssOverrideColor(shadow.color)}\\4a&H00&\\shad${shadow.depth}`,
    bold && '\\b1',
    italic && '\\i1',
  ]
    .filter(Boolean)
    .join('');
}

/** Opacity of letters, outline and shadow after the entrance animation. */
function alphaTags({ box, outline, opacity = 1 }: TextLayer): string {
  const faded = (alpha: number) => alphaText(255 - Math.round((255 - alpha) * opacity));
  return `\\1a${faded(0)}\\3a${faded(box || outline ? 0 : PLAIN_OUTLINE.alpha)}\\4a${faded(0)}`;
}

function placeTag({ x, y, anim }: TextLayer, playRes: PlayRes): string {
  const [left, top] = [Math.round(x * playRes.x), Math.round(y * playRes.y)];
  const slide = Math.round((TEXT_SLIDE_PX * playRes.y) / DEFAULT_PLAY_RES.height);
  const moveFrom = (start: string) => `\\move(${start},${left},${top},0,${TEXT_ANIM_IN_MS})`;
  if (anim === 'slide-up') return moveFrom(`${left},${top + slide}`);
  return anim === 'slide-left' ? moveFrom(`${left - slide},${top}`) : `\\pos(${left},${top})`;
}

function typedLetter(letter: string): string {
  if (letter.endsWith('\n')) return '\\N';
  if (/\s/.test(letter)) return ' ';
  return escapeAssText(letter);
}

/** The text is trimmed like all others, so that it ends at the same place. */
function typedText(layer: TextLayer): string {
  const shown = alphaTags(layer);
  return Array.from(graphemesOf(layer.text.trim()), (letter, index) => {
    const at = index * TEXT_TYPING_STEP_MS;
    return `{\\alpha&HFF&\\t(${at},${at + 1},${shown})}${typedLetter(letter)}`;
  }).join('');
}

export function textLayerSettle({ anim, text }: TextLayer): number {
  if (!anim) return 0;
  return (anim === 'typing' ? graphemesOf(text).length * TEXT_TYPING_STEP_MS : TEXT_ANIM_IN_MS) / 1000;
}

export function textLayerEvents(
  layer: TextLayer,
  playRes: PlayRes,
  family: string,
  styleNames: TextStyleNames,
): DrawnLayer {
  const { anim, box } = layer;
  const escaped = escapeAssText(layer.text);
  if (!escaped) return { styles: [], events: [] };
  const { size = DEFAULT_TEXT_SIZE } = layer;
  const style = styleNameFor(styleNames, family, Boolean(box));
  const tags = [
    placeTag(layer, playRes),
    layer.align === 'center' ? '\\an8' : '\\an7',
    `\\fs${size}\\c${getAssOverrideColor(layer.color)}`,
    lookTags(layer, size),
    layer.opacity === undefined ? '' : alphaTags(layer),
    anim ? `\\fad(${anim === 'typing' ? 0 : TEXT_ANIM_IN_MS},${TEXT_ANIM_OUT_MS})` : '',
  ].join('');
  const text = `{${tags}}${anim === 'typing' ? typedText(layer) : escaped}`;
  const edge = box
    ? { borderStyle: 3 as const, outline: BOX_STYLE_OUTLINE }
    : { outlineColour: PLAIN_OUTLINE.colour, outline: PLAIN_OUTLINE.width };
  return {
    styles: [styleLine({ ...LAYER_STYLE_COLOURS, ...edge, name: style, font: family, size, alignment: 7 })],
    events: [dialogueLine({ layer: TOP_ASS_LAYER, start: layer.from, end: layer.to, style, text })],
    settle: textLayerSettle(layer),
  };
}

/** In shares of the frame, relative to the layer's position. */
export interface TextLayerRect {
  offsetX: number;
  offsetY: number;
  w: number;
  h: number;
}

export function textLayerRect(
  layer: TextLayer,
  { playRes, widthOf }: { playRes: PlayRes; widthOf?: (row: string, size: number) => number | null },
): TextLayerRect {
  const { size = DEFAULT_TEXT_SIZE } = layer;
  // White space around the text isn't drawn.
  const rows = layer.text.trim().split('\n');
  const widest = Math.max(
    ...rows.map((row) => widthOf?.(row, size) ?? Array.from(row).length * size * LETTER_WIDTH),
  );
  const reach = layer.box ? boxReach(size) : PLAIN_OUTLINE.width;
  const shift = layer.align === 'center' ? widest / 2 : 0;
  return {
    offsetX: roundTo((-reach - shift) / playRes.x, 4),
    offsetY: roundTo(-reach / playRes.y, 4),
    w: roundTo((widest + 2 * reach) / playRes.x, 4),
    h: roundTo((rows.length * size + 2 * reach) / playRes.y, 4),
  };
}
