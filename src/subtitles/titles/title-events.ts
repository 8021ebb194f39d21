/**
 * The lines that draw a fixed title and the plain bars behind text. Every row carries its place, so that libass
 * never stacks lines by itself: a row and its under-layers stand exactly on each other. The editor finds titles by
 * these forms.
 */

import { dialogueLine, formatAssTextWithEmphasis, getPlayResScale, scalePlayResPx } from '#ass/ass-text.ts';
import { keywordsOffBox } from '#ass/light-ink.ts';
import { getSquareTitleGeometry } from '#geometry/aspects.ts';
import { clamp } from '#shared/numbers.ts';
import type { TitleLine } from '#shared/project/project-types.ts';
import type { EmphasisKeyword, PlayRes, TitleRow, TitleStyleOptions } from '#shared/render/caption-types.ts';
import {
  normalizeCaptionBackground,
  normalizeOffsetPercent,
  normalizeTitleBackground,
  titleLineTexts,
} from '../style/text-style.ts';
import { drawnRows, titleLinesOf } from './title-block.ts';
import type { TitleLike } from './title-style.ts';

/** Titles are drawn at least this long, in seconds. */
const MIN_TITLE_SECONDS = 0.5;

export const TITLE_STYLE_NAMES: Readonly<Record<TitleLine, string>> = {
  line1: 'TitleMain',
  line2: 'TitleAccent',
  line3: 'TitleSub',
};
const LINES = Object.keys(TITLE_STYLE_NAMES) as TitleLine[];

/** What a title line brings beside its text. */
export interface TitleLineExtra {
  /** Copies of each row underneath, the lowest first; the tags may be empty. */
  under?: readonly { style: string; tags: string }[];
  /** Style colour of the box or bar behind the line: words of that colour would vanish and stay uncoloured. */
  clash?: string | null;
  /** Makes the colours of emphasised words readable on a light canvas. */
  ink?: ((keywords: readonly EmphasisKeyword[]) => readonly EmphasisKeyword[]) | null;
  /** Outline tags for a word of a colour. */
  edge?: ((color: string) => string) | null;
  /** Tags at the head of every emphasised word. */
  emphasisTags?: string;
  /** Tags that hold for the whole line. */
  tags?: string;
}

type TitleLineExtras = Partial<Record<TitleLine, TitleLineExtra>>;

export const wholeClip = (duration: number) => ({ start: 0, end: Math.max(MIN_TITLE_SECONDS, duration) });

// ---- Places -----------------------------------------------------------------------------------------------

/** Where a title's rows are anchored across the frame: left end, middle or right end, by its alignment. */
export function getTitleAnchorX(style: TitleStyleOptions, playRes: PlayRes): number {
  const { alignment, anchorX, column, edgeX, offsetX } = style;
  if (anchorX !== undefined && Number.isFinite(anchorX)) return anchorX;
  const px = (value: number) => scalePlayResPx(value, getPlayResScale(playRes));
  const width = column?.width ?? playRes.x;
  const edge = edgeX ?? px(96);
  const base = alignment === 7 ? edge : alignment === 9 ? width - edge : Math.round(width / 2);
  const shift = Math.round((normalizeOffsetPercent(offsetX) * width) / 100);
  return clamp(base + shift, px(56), width - px(56)) + (column?.x ?? 0);
}

/** Rows that would leave the frame are drawn at its edge. */
export function getTitleRowY(top: number, playRes: PlayRes): number {
  const px = (value: number) => scalePlayResPx(value, getPlayResScale(playRes));
  return Math.min(playRes.y - px(100), Math.max(px(60), Math.round(top)));
}

/** The override block that puts a row's top edge at `top`. */
export function getTitlePositionOverride(style: TitleStyleOptions, top: number, playRes: PlayRes): string {
  const x = getTitleAnchorX(style, playRes);
  return `{\\an${style.alignment || 8}\\pos(${x},${getTitleRowY(top, playRes)})}`;
}

// ---- Title ------------------------------------------------------------------------------------------------

export function getTitleEvents(
  title: TitleLike | null | undefined,
  duration: number,
  style: TitleStyleOptions,
  playRes: PlayRes,
  extras: TitleLineExtras = {},
): string[] {
  if (title?.mode !== 'fixed') return [];
  const texts = titleLineTexts(title);
  if (!texts.line1 && !texts.line2) return [];
  const lines = titleLinesOf(style);
  const times = wholeClip(duration);

  return LINES.flatMap((key, index) => {
    const line = lines[index];
    if (!texts[key] || !line) return [];
    const extra = extras[key] ?? {};
    const seen = keywordsOffBox(title.emphasisKeywords ?? [], extra.clash);
    const keywords = extra.ink?.(seen) ?? seen;
    const { emphasisTags, tags: ownTags = '' } = extra;
    const drawRow = ({ text, marginV }: TitleRow) => {
      const place = getTitlePositionOverride(style, marginV, playRes);
      const under = (extra.under ?? []).map(({ style: styleName, tags }) => {
        const options = { target: 'title', styleName, restoreTags: tags, emphasisTags } as const;
        const words = formatAssTextWithEmphasis(text, keywords, options);
        return dialogueLine({
          layer: 0,
          ...times,
          style: styleName,
          text: place + (tags && `{${tags}}`) + words,
        });
      });
      const styleName = TITLE_STYLE_NAMES[key];
      const words = formatAssTextWithEmphasis(text, keywords, {
        target: 'title',
        styleName,
        restoreTags: ownTags,
        emphasisTags,
        spanTags: extra.edge,
      });
      const line = place + (ownTags && `{${ownTags}}`) + words;
      return [...under, dialogueLine({ layer: 1, ...times, style: styleName, text: line })];
    };
    return drawnRows(line, texts[key]).flatMap(drawRow);
  });
}

// ---- Bars -------------------------------------------------------------------------------------------------

/** A plain rectangle over the whole width of the frame. */
function barEvent(style: string, duration: number, { x }: PlayRes, top: number, bottom: number): string {
  const path = `m 0 ${top} l ${x} ${top} l ${x} ${bottom} l 0 ${bottom}`;
  return dialogueLine({
    layer: 0,
    ...wholeClip(duration),
    style,
    text: `{\\an7\\pos(0,0)\\p1}${path}{\\p0}`,
  });
}

const CAPTION_BAR_TOPS: Partial<Record<string, number>> = { 'bottom-info': 1229, 'square-title': 1410 };

/** The bar behind captions, down to the end of the frame. */
export function getCaptionBarEvents(
  captions: readonly unknown[],
  duration: number,
  layout: string,
  captionBackground: unknown,
  playRes: PlayRes,
): string[] {
  if (normalizeCaptionBackground(captionBackground) !== 'bar' || captions.length === 0) return [];
  const top = scalePlayResPx(CAPTION_BAR_TOPS[layout] ?? 1450, getPlayResScale(playRes));
  return [barEvent('CaptionBar', duration, playRes, top, playRes.y)];
}

/** The height of the margin above the video, where the layout leaves one. */
function marginAboveVideo(layout: string, aspect: unknown, playRes: PlayRes, room: boolean): number {
  const { x: width, y: height } = playRes;
  if (layout === 'square-title') return getSquareTitleGeometry({ width, height }, { room }).y;
  const wide = layout === 'original-fit' && typeof aspect === 'number' && aspect >= 1.2;
  return wide ? Math.round((height - width / aspect) / 2) : 0;
}

/** The bar behind the title, from the top of the frame to below the title or to the video. */
export function getTitleBackgroundEvents(
  title: TitleLike | null | undefined,
  duration: number,
  layout: string,
  style: TitleStyleOptions,
  titleBackground: unknown,
  playRes: PlayRes,
  room = false,
): string[] {
  if (title?.mode !== 'fixed' || normalizeTitleBackground(titleBackground) !== 'top-bar') return [];
  const { line1, line2, line3 } = titleLineTexts(title);
  if (!line1 && !line2) return [];
  const lowest = titleLinesOf(style)[line3 ? 2 : line2 ? 1 : 0]!;
  const bottom = drawnRows(lowest).at(-1)!.marginV + lowest.size;

  const px = (value: number) => scalePlayResPx(value, getPlayResScale(playRes));
  const margin = marginAboveVideo(layout, title.sourceAspectRatio, playRes, room);
  // Above a video the bar fills the margin, and covers no more of the picture than a long title does itself.
  const usual = margin > 0 ? margin : clamp(bottom + px(96), px(360), px(720));
  const end = bottom > usual ? bottom + px(24) : usual;
  return [barEvent('TitleTopBar', duration, playRes, 0, end)];
}
