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
import { lowTitleHome } from '#shared/project/looks/text-home.ts';
import { TITLE_LINES, type TitleLine } from '#shared/project/project-types.ts';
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
import { fitTitleStyle, hasLine3, titleFitFloor } from '../titles/title-fit.ts';
import { type TitleFont, titleFonts } from '../titles/title-fonts.ts';
import { titleLayersExtraOutline, titleLookExtent } from '../titles/title-layers.ts';
import { growTitleRows, tallestWord, wrapTitleStyle } from '../titles/title-rows.ts';
import { getFixedTitleStyleOptions, TITLE_NUDGE_PX, type TitleLike } from '../titles/title-style.ts';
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
 * The same in an upright frame, where platforms write over the top and the bottom. A low title stays clear of that,
 * however long it is, unless the user has moved it below its usual place.
 */
const CLEAR_TOP = 192;
const CLEAR_BOTTOM = 384;
/**
 * The share of an upright frame's width, on each side, that a title leaves to the platforms' buttons, and the share of its
 * height at which they begin.
 */
const BUTTONS = { side: 0.15, top: 0.47 };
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
/**
 * On a wide frame, a line gets another row when its letters would otherwise be smaller than the captions', or have less
 * than this share of the size that the user chose. On its own card, a title has larger letters than captions.
 */
const LEAST_SHARE = { ofChosen: 0.75, onCard: 1.1 };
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

  const based = getFixedTitleStyleOptions(layout, title, playRes, column !== null);
  let look = settleTitleLook(title, drawn, colours, document);
  if (isLabelInvisible(look, based, document)) {
    look = settleTitleLook(title, drawn, colours, {
      ...document,
      options: { ...options, titleBackground: 'none' },
    });
  }
  let style: TitleStyleOptions = column ? { ...based, column } : based;
  const tagReserve = tagWords.length > 0 ? titleTagsReserve(style, on, scale, titleTagExtra(look, drawn)) : 0;
  const brand = brandRowOf(document);
  style = moveBelowBrand(keepBesideVideo(style, document), document, brand);

  const nudge = px(Math.round((title.offsetY ?? 0) * TITLE_NUDGE_PX));
  const rise = captionRise(title, document);
  const usualFloor = fitFloor(style, title, look, document);
  const floorY = usualFloor === null ? null : usualFloor - rise;
  const isBelowCaptions = floorY === null && captionBottom !== null && style.line1MarginV >= captionBottom;
  const video = videoBandOf(layout, { ...options, cardInset: document.cardInset }, playRes);
  const isBelowVideo = floorY === null && video !== null && style.line1MarginV >= video.bottom;
  const isUpright = playRes.x * 16 === playRes.y * 9;
  const isLowAndClear =
    isUpright && floorY === null && !colours.tag && (title.offsetY ?? 0) <= lowTitleHome({ aspect: '9:16' });
  const isBesideButtons =
    isUpright &&
    !colours.tag &&
    title.positionPreset === 'title-middle-caption-bottom' &&
    (options.titleCard ||
      titleLinesOf(style).some(({ top }, at) => on[TITLE_LINES[at]!] && top > BUTTONS.top * playRes.y));
  const minTop = Math.max(
    px(isUpright && !colours.tag ? CLEAR_TOP : TOP_EDGE),
    colours.tag ? brandReserve(document, brand, column) : 0,
    isBelowCaptions ? captionBottom + px(TITLE_TAG_GAP) : 0,
    isBelowVideo ? video.bottom + px(LOW_GAP) : 0,
    isLowAndClear || (isBesideButtons && !options.titleCard) ? style.line1MarginV : 0,
  );
  if (title.mode === 'fixed' || title.fit === true) {
    // A title that the user moves down takes its limit along, else long ones would stay where they are.
    const lowest = playRes.y - px(isLowAndClear ? CLEAR_BOTTOM : BOTTOM_EDGE);
    const moved = floorY === null ? null : Math.max(floorY, Math.min(lowest, floorY + nudge));
    // The usual limit is far above the captions, so raised ones needn't take all of it along.
    const movedFloor =
      moved === null ? null : clamp((captionTop ?? 0) - px(CAPTION_GAP), moved, moved + rise);
    const bottom = (movedFloor ?? lowest) - tagReserve;
    const beside = isLowAndClear || isBesideButtons ? Math.round(playRes.x * BUTTONS.side) : 0;
    style = fitLines(style, content, look, { floorY: movedFloor, bottom, minTop, beside }, document);
    const highest = Math.max(minTop, brandReserve(document, brand, column));
    if (floorY !== null && tagReserve === 0)
      style = centreAboveVideo(style, on, { highest, nudge }, document);
  }

  const fitTags = () => {
    if (tagReserve === 0 || floorY === null) return;
    style = titleTagsFit(style, on, { floorY, minTop, scale, nudge, extra: titleTagExtra(look, drawn) });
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

  if (look.onCanvas && document.lightCanvas && drawn.length > 0) {
    const boxes = titleRowBoxes(style, on);
    if (tagWords.length > 0) boxes.push(titleTagsBox(style, on, scale, titleTagExtra(look, drawn)));
    if (padTextOverVideo(layout, { ...options, cardInset: document.cardInset }, playRes, boxes)) {
      look = titleLookOverVideo(look, colours, document.lightCanvas);
      fitTags();
    }
  }
  return { ...content, style, look };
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
  { highest, nudge }: { highest: number; nudge: number },
  { layout, options, playRes, cardInset }: DocumentContext,
): TitleStyleOptions {
  const video = videoBandOf(layout, { ...options, cardInset }, playRes);
  const boxes = titleRowBoxes(style, on);
  if (!video || boxes.length === 0 || style.edgeX !== undefined || playRes.x * 16 === playRes.y * 9)
    return style;
  const top = Math.min(...boxes.map((box) => box.top)) - nudge;
  const below = video.top - Math.max(...boxes.map((box) => box.bottom)) + nudge;
  const up = Math.floor(Math.min((top - below) / 2, top - highest));
  return below < 0 || up <= 0 ? style : movedUp(style, up);
}

function movedUp(style: TitleStyleOptions, up: number): TitleStyleOptions {
  const lines = titleLinesOf(style).map((line) => ({
    ...line,
    top: line.top - up,
    ...(line.rows && { rows: line.rows.map((row) => ({ ...row, marginV: row.marginV - up })) }),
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
  return movedUp(style, Math.round((top + bottom) / 2 - middle));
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

/** Wraps long lines, fills the width when the user chose that, and makes room for enlarged words. */
function fitLines(
  style: TitleStyleOptions,
  { title, texts, on, measures, margin, colours }: TitleContent,
  { decor, plan, base, lines: looks }: TitleLook,
  /**
   * `floorY` is the lowest end of the title. `bottom` also leaves room for the hashtags; it isn't used for filling the
   * width, since filled titles would become smaller. `beside` is the least margin on each side.
   */
  {
    floorY,
    bottom,
    minTop,
    beside,
  }: { floorY: number | null; bottom: number; minTop: number; beside: number },
  document: DocumentContext,
): TitleStyleOptions {
  const { column, playRes } = document;
  const lines = TITLE_LINES.slice(0, hasLine3(style) ? 3 : 2).map((line) => {
    const measure = measures[line];
    // A box is as high as its row, and low titles keep their place.
    const hasRowHeight = looks[line].borderStyle === 3 || floorY === null;
    return (
      measure && { ...measure, ...(hasRowHeight && { ink: undefined }), endsLong: title.room !== undefined }
    );
  });
  const room = style.wrapWidth === undefined ? playRes.x : style.wrapWidth + 2 * margin;
  const width = {
    playResX: column ? columnRoom(column, style, colours, playRes, title.room) : room,
    margin: Math.max(margin, beside),
    spacing: decor.spacing,
    outline: base.outline + titleLayersExtraOutline(plan),
  };
  const fit = title.fit === true && floorY !== null;
  const captionLook = { ...captionOptionsIn(document.layout, document.options), playRes };
  const { fontSize: captionSize } = getCaptionStyleOptions(document.layout, captionLook);
  const chosenSize = Math.min(style.line1Size, style.line2Size);
  const leastSize = document.options.titleCard
    ? LEAST_SHARE.onCard * captionSize
    : title.room
      ? clamp(captionSize, LEAST_SHARE.ofChosen * chosenSize, chosenSize)
      : undefined;
  const wrapped =
    title.mode === 'fixed'
      ? wrapTitleStyle(style, lines, { ...width, floorY: bottom, minTop, fit, leastSize, captionSize })
      : null;
  const filled = fit ? fitTitleStyle(style, lines, { ...width, floorY, line2On: on.line2 }) : style;
  const fitted = wrapped ?? filled;
  if (!titleWordLooks(title.emphasisKeywords)) return fitted;
  const growOf = (text: string) => tallestWord(text, title.emphasisKeywords) - 1;
  return growTitleRows(fitted, texts, growOf, { floorY: bottom, minTop });
}

/** By how much the captions below a title in the middle stand higher than usual. */
function captionRise({ positionPreset }: TitleLike, { options, scale }: DocumentContext): number {
  if (positionPreset !== 'title-middle-caption-bottom') return 0;
  return scalePlayResPx(Math.max(0, -(options.captionOffsetY ?? 0)) * CAPTION_NUDGE_PX, scale);
}

/** The lowest end of the title in pixels of the document's grid; null when there is no limit. */
function fitFloor(
  style: TitleStyleOptions,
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
    FREE_SHARE[isUpright ? 'upright' : 'other'] *
    Math.sqrt(scalePlayResPx(USUAL_SIZE, scale) / Math.max(style.line1Size, style.line2Size));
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
