/**
 * Decides colours, outlines and shadows of a title. On a light canvas dark letters need no outline, and unreadable ones
 * get one. Over the video every line has an outline.
 */

import {
  assColorHex,
  getAssColor,
  getBackgroundAssColor,
  hexToAssColor,
  isDarkTextColor,
  styleColor,
} from '#ass/ass-colour.ts';
import { scalePlayResPx } from '#ass/ass-text.ts';
import { contrastRatio, MIN_LIGHT_CONTRAST } from '#ass/light-ink.ts';
import { TITLE_LINES, type TitleLine } from '#shared/project/project-types.ts';
import type { TitleLineLook, TitleLookBase } from '#shared/render/caption-types.ts';
import { type TitleDecor, titleDecorOf } from '../style/text-decor.ts';
import {
  type TitleLayerPlan,
  titleLayerPlan,
  titleLineLook,
  titleLookExtent,
} from '../titles/title-layers.ts';
import type { TitleLike } from '../titles/title-style.ts';
import type { DocumentContext } from './context.ts';

const BOX_PADDING = 18;
/** The outline in pixels for letters that are hard to read on a light canvas, and for all letters over the video. */
const STRONG_OUTLINE = 8;
const OUTLINE = 5;
const OUTLINE_ON_DARK = '&HAA000000';
const OUTLINE_ON_LIGHT = '&H00181818';

export interface TitleLook {
  decor: TitleDecor;
  plan: TitleLayerPlan | null;
  background: 'none' | 'top-bar' | 'box';
  /** The colour of the bar behind the title, when the user chose one. */
  barColor: string | null;
  boxFill: string | null;
  /** The values from which the look of each line is derived. */
  base: TitleLookBase;
  lines: Record<TitleLine, TitleLineLook>;
  /** The title lies on the light canvas, not over the video. */
  onCanvas: boolean;
  tagOutlineColour: string;
  /** For titles over the video: the outline tags for words in another colour than their line. */
  edges: Partial<Record<TitleLine, (color: string) => string>>;
}

export interface TitleColours {
  lines: Record<TitleLine, string>;
  /** The ASS style colour of the hashtags. */
  tag: string | null;
}

export function titleColours(title: TitleLike): TitleColours {
  const line2 = title.line2Color ?? 'yellow';
  return {
    lines: { line1: title.line1Color ?? 'white', line2, line3: title.line3Color ?? line2 },
    tag: title.mode === 'fixed' ? styleColor(title.tagColor) : null,
  };
}

const hexOf = (color: string) => assColorHex(getAssColor(color))!;

/** The looks of all lines, each derived from its own base. */
function lookLines(
  plan: TitleLayerPlan | null,
  baseOf: (line: TitleLine) => TitleLookBase,
): Record<TitleLine, TitleLineLook> {
  const [line1, line2, line3] = TITLE_LINES.map((line) => titleLineLook(line, baseOf(line), plan));
  return { line1: line1!, line2: line2!, line3: line3! };
}

/** `drawn` lists the lines that have text. */
export function settleTitleLook(
  title: TitleLike,
  drawn: readonly TitleLine[],
  colours: TitleColours,
  { options, lightCanvas, scale }: Pick<DocumentContext, 'options' | 'lightCanvas' | 'scale'>,
): TitleLook {
  const { titleBackground: background = 'none' } = options;
  const decor = titleDecorOf(title);
  const plan = titleLayerPlan(title);
  const boxColor = styleColor(title.boxColor);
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

  // Lines that are readable without an outline don't get one, even if another line needs it.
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

/** The look of a title that turned out to lie over the video. All of its letters need an outline then. */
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

/** Whether a line's letters have neither outline nor box on the canvas. */
export function isBareTitleLine(look: TitleLook, line: TitleLine): boolean {
  const { outline, under } = look.lines[line];
  return look.onCanvas && outline === 0 && under.every(({ suffix }) => suffix === 'Shade');
}

/** How many pixels the looks of the title and of its hashtags reach below the letters. */
export function titleTagExtra(look: TitleLook, drawn: readonly TitleLine[]): number {
  return Math.max(0, ...drawn.map((line) => titleLookExtent(look.lines[line]))) + look.base.plainOutline;
}
