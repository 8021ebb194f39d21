/**
 * Decides place, size and look of a title before its lines are written. Long lines are wrapped, and room is kept for
 * the hashtags and for a brand row in the same corner. A title that was meant for the canvas but reaches over the video
 * gets a new look.
 */

import { assColorHex, getCanvasBackgroundColor } from '#ass/ass-colour.ts';
import { scalePlayResPx, titleWordLooks } from '#ass/ass-text.ts';
import { splitEmphasisSpans } from '#ass/emphasis-spans.ts';
import { heavierAdvanceFor, lineMeasureOf, wordFontAdvance } from '#ass/word-advance.ts';
import { getCaptionAspectFontBoost } from '#captions/caption-line-budget.ts';
import { captionOptionsIn } from '#captions/caption-render-options.ts';
import { isPadLayout } from '#geometry/aspects.ts';
import type { TextColumn } from '#geometry/backgrounds.ts';
import { heavierFontTags } from '#media/shorts-font-presets.ts';
import { clamp } from '#shared/numbers.ts';
import { highTitleHome, lowTitleHome } from '#shared/project/looks/text-home.ts';
import { type Design, TITLE_LINES, type TitleLine } from '#shared/project/project-types.ts';
import type {
  PlayRes,
  TitleLineMeasure,
  TitleLinesOn,
  TitleStyleOptions,
} from '#shared/render/caption-types.ts';
import { CAPTION_NUDGE_PX, getCaptionStyleOptions } from '../style/caption-style.ts';
import { padTextOverVideo, videoAcrossOf, videoBandOf } from '../style/text-over-video.ts';
import { isWideTitlePlayRes, titleLineTexts } from '../style/text-style.ts';
import { titleLinesOf, withTitleLines } from '../titles/title-block.ts';
import { getTitleAnchorX } from '../titles/title-events.ts';
import { titleFitFloor } from '../titles/title-fit.ts';
import { type TitleFont, titleFonts } from '../titles/title-fonts.ts';
import { titleLayersExtraOutline, titleLookExtent } from '../titles/title-layers.ts';
import { layOutTitle, type TitleRoom, tallestWord } from '../titles/title-rows.ts';
import { getFixedTitleStyleOptions, type TitleLike } from '../titles/title-style.ts';
import {
  TITLE_TAG_GAP,
  titleRowBoxes,
  titleTagsBox,
  titleTagsFit,
  titleTagsReserve,
  titleTagWords,
} from '../titles/title-tags.ts';
import { brandRowOf, layOutBrandRow, type PlacedBrandRow } from './brand-row.ts';
import type { DocumentContext } from './context.ts';
import {
  settleTitleLook,
  type TitleColours,
  type TitleLook,
  titleColours,
  titleLookOverVideo,
  titleTagExtra,
} from './title-look.ts';

/** The texts of a title with their fonts and colours. */
interface TitleContent {
  title: TitleLike;
  texts: Record<TitleLine, string>;
  on: TitleLinesOn;
  drawn: readonly TitleLine[];
  colours: TitleColours;
  fonts: Record<TitleLine, TitleFont>;
  /** Null for a line without text and for a font that can't be measured. */
  measures: Record<TitleLine, TitleLineMeasure | null>;
  /** The tags before emphasised words. */
  emphasisTags: Record<TitleLine, string>;
  /** The margin on the left and on the right. */
  margin: number;
  tagWords: readonly string[];
}

export interface SettledTitle extends TitleContent {
  style: TitleStyleOptions;
  look: TitleLook;
}

const SIDE_MARGIN = 80;
/** The least distance of a title from the frame's top edge, and from its bottom edge when nothing else limits it. */
const TOP_EDGE = 90;
const BOTTOM_EDGE = 100;
/**
 * The same in an upright frame, where platforms write over the top and the bottom. A title stays clear of that, however
 * long it is, unless the user moves it there.
 */
const CLEAR_TOP = 192;
const CLEAR_BOTTOM = 384;
/** The share of an upright frame's width, on each side, that a title beside the platforms' buttons leaves to them. */
const BUTTON_SIDE = 0.15;
/** The gap between a title's row and the video beside or below it. */
const VIDEO_GAP = 16;
/** The least gap between a title in the middle and raised captions below it. */
const CAPTION_GAP = 24;
/** The least gap between the video and a low title below it. */
const LOW_GAP = 56;
/**
 * The share of the room above the video that stays free below a title's letters and all that is drawn around them. In an
 * upright frame the upper part of that room belongs to the platforms.
 */
const FREE_SHARE = { upright: 0.13, other: 0.18 };
/** The size at which these shares hold. Titles that are chosen larger may come nearer to the video. */
const USUAL_SIZE = 130;
/** When the room above the video is lower than this, the title lies over the video. */
const MIN_FLOOR = 200;
/** A left-aligned title this close to the left edge of the captions begins exactly there. */
const SAME_EDGE = { wide: 100, other: 20 };
/** The least room beside the video, as a share of the frame's width, in which a title is wrapped to stand there. */
const MIN_BESIDE = 0.2;

/**
 * The title's place for the preset `title-bottom-caption-top`. Captions at the top leave the title the bottom of the
 * frame, at the place of `bottom-info`. Captions with a bar and some with a box stay at the bottom, so the title moves
 * to the top.
 */
function titleAsDrawn(
  { options: { title, sourceAspectRatio }, layout, playRes, column }: DocumentContext,
  captionBottom: number | null,
): TitleLike {
  const drawn = { ...title, sourceAspectRatio: title?.sourceAspectRatio ?? sourceAspectRatio };
  if (title?.positionPreset !== 'title-bottom-caption-top') return drawn;
  const low: TitleLike = { ...drawn, positionPreset: 'bottom-info' };
  const { line1MarginV } = getFixedTitleStyleOptions(
    layout,
    { ...low, offsetY: 0 },
    playRes,
    column !== null,
  );
  const isFree = captionBottom === null || line1MarginV >= captionBottom;
  return isFree ? low : { ...drawn, positionPreset: 'title-top-caption-bottom' };
}

const byLine = <Value>(read: (line: TitleLine) => Value): Record<TitleLine, Value> => ({
  line1: read('line1'),
  line2: read('line2'),
  line3: read('line3'),
});

function readTitle(document: DocumentContext, captionBottom: number | null): TitleContent {
  const { options, scale } = document;
  const title = titleAsDrawn(document, captionBottom);
  const texts = titleLineTexts(title);
  const colours = titleColours(title);
  const fonts = titleFonts(title, options.titleFontPreset ?? options.fontPreset);
  const emphasisTags = byLine((line) =>
    options.emphasisBold && texts[line] ? heavierFontTags(fonts[line].titleFamily) : '',
  );
  return {
    title,
    texts,
    on: {
      line1: texts.line1 !== '',
      line2: texts.line2 !== '',
      ...(texts.line3 && { line3: true }),
    },
    drawn: TITLE_LINES.filter((line) => texts[line]),
    colours,
    fonts,
    measures: byLine((line) =>
      measureLine(texts[line], fonts[line].titleFamily, emphasisTags[line], title, document),
    ),
    emphasisTags,
    margin: scalePlayResPx(SIDE_MARGIN, scale),
    tagWords: colours.tag ? titleTagWords(title.emphasisKeywords) : [],
  };
}

/**
 * `captionBottom` and `captionTop` are the edges of captions at the bottom of the frame, `captionLeft` the left edge of
 * left-aligned ones.
 */
export function settleTitle(
  document: DocumentContext,
  captionBottom: number | null,
  captionLeft: number | null = null,
  captionTop: number | null = null,
): SettledTitle {
  const { options, layout, playRes, scale, column } = document;
  const content = readTitle(document, captionBottom);
  const { title, on, drawn, colours, tagWords } = content;
  const px = (value: number) => scalePlayResPx(value, scale);

  const isUpright = playRes.x * 16 === playRes.y * 9;
  const isLow = titleFitFloor(layout, title.sourceAspectRatio, title.positionPreset ?? '') === null;
  const frame = { aspect: isUpright ? '9:16' : '16:9', layout: layout as Design['layout'] } as const;
  const styleAt = (offsetY?: number) =>
    getFixedTitleStyleOptions(layout, { ...title, offsetY }, playRes, column !== null);
  // The title gets its rows and sizes at its usual place, and keeps them wherever the user moves it.
  const usual = styleAt(isLow ? lowTitleHome(frame) : highTitleHome(frame));
  const lookAt = (place: TitleStyleOptions) => {
    const chosen = settleTitleLook(title, drawn, colours, document);
    if (!isLabelInvisible(chosen, place, document)) return chosen;
    const bare = { ...document, options: { ...options, titleBackground: 'none' } } as const;
    return settleTitleLook(title, drawn, colours, bare);
  };
  let look = lookAt(usual);
  let style: TitleStyleOptions = column ? { ...usual, column } : usual;
  const tagReserve = tagWords.length > 0 ? titleTagsReserve(style, on, scale, titleTagExtra(look, drawn)) : 0;
  const brand = brandRowOf(document);
  style = moveBelowBrand(keepBesideVideo(style, document), document, brand);

  const rise = captionRise(title, document);
  const floorFor = (size: number) => fitFloor(style, size, title, look, document);
  const ownFloor = floorFor(Math.max(style.line1Size, style.line2Size));
  const spare = Math.max(0, (ownFloor ?? 0) - (floorFor(px(USUAL_SIZE)) ?? 0));
  const floorY = ownFloor === null ? null : ownFloor - rise;
  const isBelowCaptions = isLow && captionBottom !== null && style.line1MarginV >= captionBottom;
  const video = videoBandOf(layout, { ...options, cardInset: document.cardInset }, playRes);
  const isBelowVideo = isLow && video !== null && style.line1MarginV >= video.bottom;
  const isBesideButtons =
    isUpright && !colours.tag && (isLow || title.positionPreset === 'title-middle-caption-bottom');
  const minTop = Math.max(
    px(isUpright && !colours.tag ? CLEAR_TOP : TOP_EDGE),
    colours.tag ? brandReserve(document, brand, column) : 0,
    isBelowCaptions ? captionBottom + px(TITLE_TAG_GAP) : 0,
    isBelowVideo ? video.bottom + px(LOW_GAP) : 0,
    isBesideButtons && !options.titleCard ? style.line1MarginV : 0,
  );
  const lowest = playRes.y - px(isLow && isBesideButtons ? CLEAR_BOTTOM : BOTTOM_EDGE);
  // The usual limit is far above the captions, so raised ones needn't take all of it along.
  const limit = floorY === null ? null : clamp((captionTop ?? 0) - px(CAPTION_GAP), floorY, floorY + rise);
  const beside = isBesideButtons ? Math.round(playRes.x * BUTTON_SIDE) : 0;
  const room = { floorY: limit, bottom: (limit ?? lowest) - tagReserve, spare, minTop, beside };
  style = fitLines(style, content, look, room, document);
  const highest = Math.max(minTop, brandReserve(document, brand, column));
  if (floorY !== null && tagReserve === 0) style = centreAboveVideo(style, on, highest, document);

  const fitTags = () => {
    if (tagReserve === 0 || floorY === null) return;
    style = titleTagsFit(style, on, { floorY, minTop, scale, extra: titleTagExtra(look, drawn) });
  };
  fitTags();
  if (options.titleCard) style = centreOnCard(style, content, look, document);

  if (colours.tag && style.alignment === 7) {
    const anchorX = brandBodyX(style, document, brand);
    if (anchorX !== null) style = { ...style, anchorX };
  } else if (
    captionLeft !== null &&
    style.alignment === 7 &&
    (style.edgeX === undefined || title.room) &&
    !column
  ) {
    const beside = Math.abs(getTitleAnchorX(style, playRes) - captionLeft);
    if (beside <= px(SAME_EDGE[title.room ? 'wide' : 'other'])) style = { ...style, anchorX: captionLeft };
  }

  const boxesOf = (place: TitleStyleOptions) => [
    ...titleRowBoxes(place, on),
    ...(tagWords.length > 0 ? [titleTagsBox(place, on, scale, titleTagExtra(look, drawn))] : []),
  ];
  const down = keptInside(styleAt(title.offsetY).line1MarginV - usual.line1MarginV, boxesOf(style), document);
  look = lookAt(movedDown(style, down));
  if (look.onCanvas && document.lightCanvas && drawn.length > 0) {
    const boxes = boxesOf(movedDown(style, down));
    if (padTextOverVideo(layout, { ...options, cardInset: document.cardInset }, playRes, boxes)) {
      look = titleLookOverVideo(look, colours, document.lightCanvas);
      fitTags();
    }
  }
  return { ...content, style: movedDown(style, down), look };
}

/** How far texts with these boxes can be moved down, or up if it is negative, without leaving the frame. */
function keptInside(
  down: number,
  boxes: readonly { top: number; bottom: number }[],
  { playRes, scale }: DocumentContext,
): number {
  const up = scalePlayResPx(TOP_EDGE, scale) - Math.min(...boxes.map(({ top }) => top));
  const room =
    playRes.y - scalePlayResPx(BOTTOM_EDGE, scale) - Math.max(...boxes.map(({ bottom }) => bottom));
  return clamp(down, Math.min(0, up), Math.max(0, room));
}

/**
 * Whether the title's label has the colour of the canvas that it lies on. The title is as large there as without one: its
 * letters may come nearer to the video than the edge of a label.
 */
function isLabelInvisible(
  { base, plan }: TitleLook,
  { edgeX, line1MarginV }: TitleStyleOptions,
  { layout, options, playRes, scale, cardInset }: DocumentContext,
): boolean {
  if (!base.boxed || plan?.line2BoxColor || edgeX !== undefined || !isPadLayout(layout)) return false;
  if (options.backgroundImage) return false;
  const canvas = getCanvasBackgroundColor(options.canvasBackground).replace('0x', '#');
  const video = videoBandOf(layout, { ...options, cardInset }, playRes);
  const isAbove = video !== null && line1MarginV < video.top && video.top >= scalePlayResPx(MIN_FLOOR, scale);
  return isAbove && assColorHex(base.outlineColour) === canvas.toUpperCase();
}

/** Wraps the title of a wide frame beside an upright video, if there is room. It would otherwise lie on the video's edge. */
function keepBesideVideo(style: TitleStyleOptions, document: DocumentContext): TitleStyleOptions {
  const { layout, options, playRes, scale, cardInset } = document;
  const { edgeX, wrapWidth } = style;
  const video = edgeX === undefined ? null : videoAcrossOf(layout, { ...options, cardInset }, playRes);
  if (!video || edgeX === undefined || wrapWidth === undefined) return style;
  const beside = style.alignment === 7 ? video.left : playRes.x - video.right;
  const room = Math.floor(beside - edgeX - 2 * scalePlayResPx(VIDEO_GAP, scale));
  return room < MIN_BESIDE * playRes.x ? style : { ...style, wrapWidth: Math.min(wrapWidth, room) };
}

/**
 * Raises a title to the middle of the room above the video. On 9:16 it stays close to the video, since platforms write at
 * the top.
 */
function centreAboveVideo(
  style: TitleStyleOptions,
  on: TitleLinesOn,
  highest: number,
  { layout, options, playRes, cardInset }: DocumentContext,
): TitleStyleOptions {
  const video = videoBandOf(layout, { ...options, cardInset }, playRes);
  const boxes = titleRowBoxes(style, on);
  if (!video || boxes.length === 0 || style.edgeX !== undefined || playRes.x * 16 === playRes.y * 9)
    return style;
  const top = Math.min(...boxes.map((box) => box.top));
  const below = video.top - Math.max(...boxes.map((box) => box.bottom));
  const up = Math.floor(Math.min((top - below) / 2, top - highest));
  return below < 0 || up <= 0 ? style : movedDown(style, -up);
}

function movedDown(style: TitleStyleOptions, down: number): TitleStyleOptions {
  const lines = titleLinesOf(style).map((line) => ({
    ...line,
    top: line.top + down,
    ...(line.rows && { rows: line.rows.map((row) => ({ ...row, marginV: row.marginV + down })) }),
  }));
  return withTitleLines(style, lines);
}

/** Puts the title's letters, with its hashtags, in the middle of the part of its card that no platform writes over. */
function centreOnCard(
  style: TitleStyleOptions,
  { on, drawn, measures, tagWords }: TitleContent,
  look: TitleLook,
  { playRes, scale }: DocumentContext,
): TitleStyleOptions {
  const rows = titleRowBoxes(style, on);
  const [first, last] = [rows[0], rows.at(-1)];
  if (!first || !last) return style;
  const { top: above = 0 } = measures[drawn[0]!]?.ink ?? {};
  const { bottom: end = 1 } = measures[drawn.at(-1)!]?.ink ?? {};
  const top = first.top + above * (first.bottom - first.top);
  const bottom =
    tagWords.length > 0
      ? titleTagsBox(style, on, scale, titleTagExtra(look, drawn)).bottom
      : last.top + end * (last.bottom - last.top);
  const isUpright = playRes.x * 16 === playRes.y * 9;
  const [highest, lowest] = isUpright ? [CLEAR_TOP, CLEAR_BOTTOM] : [TOP_EDGE, BOTTOM_EDGE];
  const middle = (playRes.y + scalePlayResPx(highest, scale) - scalePlayResPx(lowest, scale)) / 2;
  return movedDown(style, Math.round(middle - (top + bottom) / 2));
}

/**
 * The width for a title above a square video. It is as narrow as the video only with hashtags, and on a wide frame where it
 * is large, as on thumbnails.
 */
function columnRoom(
  { x, width }: TextColumn,
  { alignment }: TitleStyleOptions,
  { tag }: TitleColours,
  playRes: PlayRes,
  room: number | undefined,
): number {
  if (tag || (isWideTitlePlayRes(playRes) && !room)) return width;
  return alignment === 8 ? playRes.x : playRes.x - x;
}

/** Gives the lines the rows and sizes that fit their room. */
function fitLines(
  style: TitleStyleOptions,
  { title, texts, measures, margin, colours }: TitleContent,
  { decor, plan, base, lines: looks }: TitleLook,
  /**
   * `floorY` is the lowest end of the title. `bottom` also leaves room for the hashtags. `beside` is the least margin on
   * each side.
   */
  {
    floorY,
    bottom,
    beside,
    ...limits
  }: { floorY: number | null; bottom: number; beside: number } & Pick<TitleRoom, 'spare' | 'minTop'>,
  { column, playRes, layout, options }: DocumentContext,
): TitleStyleOptions {
  const measured = TITLE_LINES.map((line) => {
    const measure = measures[line];
    // A box is as high as its row, and low titles keep their place.
    const hasRowHeight = looks[line].borderStyle === 3 || floorY === null;
    return measure && { ...measure, ...(hasRowHeight && { ink: undefined }) };
  });
  const frameWidth = column ? columnRoom(column, style, colours, playRes, title.room) : playRes.x;
  const outline = base.outline + titleLayersExtraOutline(plan);
  const room = {
    width: (style.wrapWidth ?? frameWidth - 2 * Math.max(margin, beside)) - 2 * outline,
    spacing: decor.spacing,
    ...limits,
    floorY: bottom,
    fills: title.fit === true && floorY !== null,
    captionSize: getCaptionStyleOptions(layout, { ...captionOptionsIn(layout, options), playRes }).fontSize,
  };
  const lines = TITLE_LINES.map((line) => texts[line]);
  return layOutTitle(style, lines, measured, room, (row) => tallestWord(row, title.emphasisKeywords) - 1);
}

/** By how much the captions below a title in the middle stand higher than usual. */
function captionRise({ positionPreset }: TitleLike, { options, scale }: DocumentContext): number {
  if (positionPreset !== 'title-middle-caption-bottom') return 0;
  return scalePlayResPx(Math.max(0, -(options.captionOffsetY ?? 0)) * CAPTION_NUDGE_PX, scale);
}

/** The lowest end of the title in pixels of the document's grid; null when there is no limit. */
function fitFloor(
  style: TitleStyleOptions,
  size: number,
  title: TitleLike,
  { lines }: TitleLook,
  { layout, options, playRes, scale, cardInset }: DocumentContext,
): number | null {
  if (style.edgeX !== undefined) return Math.round(playRes.y * 0.5);
  const { positionPreset: preset = 'title-top-caption-bottom' } = title;
  const floor = titleFitFloor(layout, title.sourceAspectRatio, preset);
  if (floor === null) return null;
  // On wide frames captions are larger, so a title in the middle must end higher up.
  const boost = getCaptionAspectFontBoost(playRes, options.captionScale);
  const captionSize = options.captionStyle === 'large-bottom' ? 94 : 82;
  const lift =
    boost > 1 && preset === 'title-middle-caption-bottom'
      ? 2 * Math.ceil(captionSize * (options.captionScale ?? 1) * (boost - 1))
      : 0;
  const scaled = scalePlayResPx(floor - lift, scale);
  if (preset === 'title-middle-caption-bottom') return scaled;
  // The limits were defined for 9:16. On a lower frame the video begins higher up.
  const video = videoBandOf(layout, { ...options, cardInset }, playRes);
  const isUpright = playRes.x * 16 === playRes.y * 9;
  const texts = titleLineTexts(title);
  const lowest = TITLE_LINES.findLast((line) => texts[line]);
  const reach = titleLookExtent(lowest && lines[lowest]);
  const videoTop = video?.top ?? scaled + scalePlayResPx(VIDEO_GAP, scale);
  const free =
    FREE_SHARE[isUpright ? 'upright' : 'other'] * Math.sqrt(scalePlayResPx(USUAL_SIZE, scale) / size);
  const above = videoTop - Math.round(videoTop * free + reach);
  return above < scalePlayResPx(MIN_FLOOR, scale) ? scaled : Math.min(scaled, above);
}

/** Measures a line, each word in its own font and size. */
function measureLine(
  text: string,
  family: string,
  emphasisTags: string,
  { emphasisKeywords }: TitleLike,
  { services: { fonts } }: DocumentContext,
): TitleLineMeasure | null {
  const line = text ? lineMeasureOf(fonts, family) : null;
  if (!line) return null;
  const { measure: advance, upem, emPx } = line;
  const heavier = emphasisTags ? heavierAdvanceFor(fonts, family) : null;
  if (!heavier && !titleWordLooks(emphasisKeywords)) return { text, ...line };
  const measure = (part: string) =>
    splitEmphasisSpans(part, emphasisKeywords, 'title').reduce((sum, span) => {
      const ofWord = span.fontPreset === undefined ? null : wordFontAdvance(fonts, span.fontPreset, family);
      const widthOf = ofWord ?? (span.color ? heavier : null) ?? advance;
      return sum + widthOf(span.text) * (span.scale ?? 1);
    }, 0);
  return { text, measure, upem, emPx };
}

// ---- Brand row --------------------------------------------------------------------------------------------

/** The lower edge of a brand row at the top of the frame; 0 when there is none. */
function brandReserve(
  { layout, playRes }: DocumentContext,
  brand: PlacedBrandRow,
  column: TextColumn | null,
) {
  return brand.row.brandTopReserve(layout, brand.overlay, playRes, column, brand.measureText);
}

/** Moves the title of a wide frame below a brand row in the same corner. */
function moveBelowBrand(
  style: TitleStyleOptions,
  document: DocumentContext,
  brand: PlacedBrandRow,
): TitleStyleOptions {
  if (style.edgeX === undefined || !brand.overlay) return style;
  const corner = style.alignment === 7 ? 'top-left' : 'top-right';
  if (layOutBrandRow(brand, brand.overlay, document, null).placement !== corner) return style;
  const lines = titleLinesOf(style);
  const down = brandReserve(document, brand, null) - Math.min(...lines.map(({ top }) => top));
  return down > 0
    ? withTitleLines(
        style,
        lines.map((line) => ({ ...line, top: line.top + down })),
      )
    : style;
}

/**
 * The x position that aligns a left-aligned title with the brand's name above it; null when the title keeps its own.
 */
function brandBodyX(
  style: TitleStyleOptions,
  { layout, playRes, scale, column }: DocumentContext,
  brand: PlacedBrandRow,
): number | null {
  const free = { ...style, column: null };
  const anchorX =
    style.edgeX === undefined
      ? getTitleAnchorX(free, { x: 1080, y: 1920 }) * scale
      : getTitleAnchorX(free, playRes);
  const { row, overlay, measureText } = brand;
  return row.brandBodyX({ layout, overlay, anchorX, playRes, column, measureText });
}
