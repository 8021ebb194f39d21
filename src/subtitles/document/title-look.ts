/**
 * Colours, outlines and shadows of a title. On a light canvas dark letters stand bare, and whatever would not read
 * there gets an outline; over the video every line has one.
 */

import {
  assColorHex,
  getAssColor,
  getBackgroundAssColor,
  hexToAssColor,
  isDarkTextColor,
  normalizeCaptionTextColor,
} from '#ass/ass-colour.ts';
import { scalePlayResPx } from '#ass/ass-text.ts';
import { contrastRatio, MIN_LIGHT_CONTRAST } from '#ass/light-ink.ts';
import { TITLE_LINES, type TitleLine } from '#shared/project/project-types.ts';
import type { TitleLineLook, TitleLookBase } from '#shared/render/caption-types.ts';
import { normalizeTitleDecor, type TitleDecor } from '../style/text-decor.ts';
import { normalizeTitleBackground } from '../style/text-style.ts';
import {
  normalizeTitleLayers,
  type TitleLayerPlan,
  titleLineLook,
  titleLookExtent,
} from '../titles/title-layers.ts';
import type { TitleLike } from '../titles/title-style.ts';
import type { DocumentContext } from './context.ts';

const BOX_PADDING = 18;
/** Around letters that would be lost on a light canvas, and around all that reach over the video. */
const STRONG_OUTLINE = 8;
const OUTLINE = 5;
const OUTLINE_ON_DARK = '&HAA000000';
const OUTLINE_ON_LIGHT = '&H00181818';

export interface TitleLook {
  decor: TitleDecor;
  plan: TitleLayerPlan | null;
  background: 'none' | 'top-bar' | 'box';
  /** Fill of the bar behind the title, when the user chose its colour. */
  barColor: string | null;
  boxFill: string | null;
  /** What the lines start from. */
  base: TitleLookBase;
  lines: Record<TitleLine, TitleLineLook>;
  /** The title stands on the light canvas, not over the video. */
  onCanvas: boolean;
  /** Outline of the hashtags. */
  tagOutlineColour: string;
  /** Over the video: the outline that a word of another colour than its line needs. */
  edges: Partial<Record<TitleLine, (color: string) => string>>;
}

export interface TitleColours {
  lines: Record<TitleLine, string>;
  /** Style colour of the hashtags. */
  tag: string | null;
}

export function titleColours(title: TitleLike): TitleColours {
  const line2 = title.line2Color ?? title.accentColor ?? 'yellow';
  return {
    lines: { line1: title.line1Color ?? 'white', line2, line3: title.line3Color ?? line2 },
    tag: title.mode === 'fixed' ? normalizeCaptionTextColor(title.tagColor) : null,
  };
}

const hexOf = (color: string) => assColorHex(getAssColor(color))!;

/** The line looks, each from a base of its own. */
function lookLines(
  plan: TitleLayerPlan | null,
  baseOf: (line: TitleLine) => TitleLookBase,
): Record<TitleLine, TitleLineLook> {
  const [line1, line2, line3] = TITLE_LINES.map((line) => titleLineLook(line, baseOf(line), plan));
  return { line1: line1!, line2: line2!, line3: line3! };
}

/** `drawn` are the lines that have text. */
export function settleTitleLook(
  title: TitleLike,
  drawn: readonly TitleLine[],
  colours: TitleColours,
  { options, lightCanvas, scale }: Pick<DocumentContext, 'options' | 'lightCanvas' | 'scale'>,
): TitleLook {
  const background = normalizeTitleBackground(options.titleBackground);
  const decor = normalizeTitleDecor(title);
  const plan = normalizeTitleLayers(title, normalizeCaptionTextColor);
  const boxColor = normalizeCaptionTextColor(title.boxColor);
  const boxFill = background === 'box' ? boxColor : null;

  const onCanvas = lightCanvas !== null && background === 'none';
  const isDark = (line: TitleLine) => isDarkTextColor(colours.lines[line]);
  const reads = (line: TitleLine) =>
    isDark(line) || contrastRatio(hexOf(colours.lines[line]), lightCanvas ?? '') >= MIN_LIGHT_CONTRAST;
  const allRead = drawn.every(isDark) || (onCanvas && drawn.every(reads));

  const boxPadding = scalePlayResPx(BOX_PADDING, scale);
  const plainOutline = lightCanvas === null ? OUTLINE : allRead ? 0 : STRONG_OUTLINE;
  const outlineColour = lightCanvas === null ? OUTLINE_ON_DARK : OUTLINE_ON_LIGHT;
  const base: TitleLookBase = {
    outlineColour: boxFill ?? decor.outlineColor ?? outlineColour,
    backColour: decor.shadowColor ?? getBackgroundAssColor(options.backgroundStrength),
    borderStyle: background === 'box' ? 3 : 1,
    outline: decor.outlineWidth ?? (background === 'box' ? boxPadding : plainOutline),
    shadow: decor.shadowDepth,
    boxed: background === 'box',
    boxFill,
    boxOutline: decor.outlineWidth ?? boxPadding,
    plainOutline: decor.outlineWidth ?? plainOutline,
    plainOutlineColour: decor.outlineColor ?? outlineColour,
  };

  // Lines that read by themselves need no outline just because another one does.
  const mixed = onCanvas && !allRead && decor.outlineWidth === null && drawn.some(reads);
  const bare = { ...base, outline: 0, plainOutline: 0 };
  return {
    decor,
    plan,
    background,
    barColor: background === 'top-bar' ? boxColor : null,
    boxFill,
    base,
    lines: lookLines(plan, (line) => (mixed && reads(line) ? bare : base)),
    onCanvas,
    tagOutlineColour: base.plainOutlineColour,
    edges: {},
  };
}

/** The same title once it turns out to stand over the video: no letter may rely on the canvas. */
export function titleLookOverVideo(look: TitleLook, colours: TitleColours, lightCanvas: string): TitleLook {
  const width = look.decor.outlineWidth ?? STRONG_OUTLINE;
  const base = { ...look.base, outline: width, plainOutline: width };
  if (look.decor.outlineColor) {
    return { ...look, base, lines: lookLines(look.plan, () => base), onCanvas: false };
  }
  const edgeOf = (hex: string | null) =>
    isDarkTextColor(hex) ? hexToAssColor(lightCanvas)! : OUTLINE_ON_LIGHT;
  const lineEdge = (line: TitleLine) => edgeOf(hexOf(colours.lines[line]));
  const spanEdge = (line: TitleLine) => (color: string) => {
    const edge = edgeOf(hexOf(color));
    return edge === lineEdge(line) ? '' : `\\3c&H${edge.slice(-6)}&`;
  };
  return {
    ...look,
    base,
    lines: lookLines(look.plan, (line) => ({
      ...base,
      outlineColour: lineEdge(line),
      plainOutlineColour: lineEdge(line),
    })),
    onCanvas: false,
    tagOutlineColour: colours.tag ? edgeOf(assColorHex(colours.tag)) : look.tagOutlineColour,
    edges: { line1: spanEdge('line1'), line2: spanEdge('line2'), line3: spanEdge('line3') },
  };
}

/** Whether a line stands on the canvas with nothing around its letters. */
export function isBareTitleLine(look: TitleLook, line: TitleLine): boolean {
  const { outline, under } = look.lines[line];
  return look.onCanvas && outline === 0 && under.every(({ suffix }) => suffix === 'Shade');
}

/** How far below its letters the look of the title and that of its hashtags reach. */
export function titleTagExtra(look: TitleLook, drawn: readonly TitleLine[]): number {
  return Math.max(0, ...drawn.map((line) => titleLookExtent(look.lines[line]))) + look.base.plainOutline;
}
