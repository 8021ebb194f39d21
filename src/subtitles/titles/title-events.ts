/**
 * Writes the ASS lines of a fixed title and of the plain bars behind text. Every row has a position tag, so that libass
 * never stacks rows by itself and copies lie exactly below their row. The editor recognises titles by this form.
 */

import { dialogueLine, formatAssTextWithEmphasis, getPlayResScale, scalePlayResPx } from '#ass/ass-text.ts';
import { keywordsOffBox } from '#ass/light-ink.ts';
import { getSquareTitleGeometry } from '#geometry/aspects.ts';
import { clamp } from '#shared/numbers.ts';
import type { TitleLine } from '#shared/project/project-types.ts';
import type {
  CaptionRenderOptions,
  EmphasisKeyword,
  PlayRes,
  TitleRow,
  TitleStyleOptions,
} from '#shared/render/caption-types.ts';
import type { TextRoom } from '#shared/render/render-types.ts';
import { titleLineTexts } from '../style/text-style.ts';
import { drawnRows, titleLinesOf } from './title-block.ts';
import type { TitleLike } from './title-style.ts';

/** The shortest time for which a title is drawn, in seconds. */
const MIN_TITLE_SECONDS = 0.5;

export const TITLE_STYLE_NAMES: Readonly<Record<TitleLine, string>> = {
  line1: 'TitleMain',
  line2: 'TitleAccent',
  line3: 'TitleSub',
};
const LINES = Object.keys(TITLE_STYLE_NAMES) as TitleLine[];

/** The decoration of a title line, in addition to its text. */
export interface TitleLineExtra {
  /** The copies that are drawn below each row, the lowest first. The tags may be empty. */
  under?: readonly { style: string; tags: string }[];
  /**
   * The ASS style colour of the box or bar behind the line. Words in that colour would be invisible, so they keep the
   * line's colour.
   */
  clash?: string | null;
  /** Makes the colours of emphasised words readable on a light ground. */
  ink?: ((keywords: readonly EmphasisKeyword[]) => readonly EmphasisKeyword[]) | null;
  /** Returns outline tags for a word in the given colour. */
  edge?: ((color: string) => string) | null;
  /** The tags before every emphasised word. */
  emphasisTags?: string;
  /** The tags for the whole line. */
  tags?: string;
}

type TitleLineExtras = Partial<Record<TitleLine, TitleLineExtra>>;

export const wholeClip = (duration: number) => ({ start: 0, end: Math.max(MIN_TITLE_SECONDS, duration) });

// ---- Places -----------------------------------------------------------------------------------------------

/** The x position of a title's rows: their left end, middle or right end, depending on the alignment. */
export function getTitleAnchorX(style: TitleStyleOptions, playRes: PlayRes): number {
  const { alignment, anchorX, column, edgeX, offsetX } = style;
  if (anchorX !== undefined && Number.isFinite(anchorX)) return anchorX;
  const px = (value: number) => scalePlayResPx(value, getPlayResScale(playRes));
  const width = column?.width ?? playRes.x;
  const edge = edgeX ?? px(96);
  const base = alignment === 7 ? edge : alignment === 9 ? width - edge : Math.round(width / 2);
  const shift = Math.round((offsetX * width) / 100);
  return clamp(base + shift, px(56), width - px(56)) + (column?.x ?? 0);
}

/** The y position of a row. Rows that would leave the frame are moved to its edge. */
export function getTitleRowY(top: number, playRes: PlayRes): number {
  const px = (value: number) => scalePlayResPx(value, getPlayResScale(playRes));
  return Math.min(playRes.y - px(100), Math.max(px(60), Math.round(top)));
}

/** The tags that place a row's upper edge at `top`. */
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

/** A plain rectangle as wide as the frame. */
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

/** The bar behind captions, which reaches down to the end of the frame. */
export function getCaptionBarEvents(
  captions: readonly unknown[],
  duration: number,
  layout: string,
  captionBackground: CaptionRenderOptions['captionBackground'],
  playRes: PlayRes,
): string[] {
  if (captionBackground !== 'bar' || captions.length === 0) return [];
  const top = scalePlayResPx(CAPTION_BAR_TOPS[layout] ?? 1450, getPlayResScale(playRes));
  return [barEvent('CaptionBar', duration, playRes, top, playRes.y)];
}

/** The height of the margin above the video; 0 in layouts without one. */
function marginAboveVideo(
  layout: string,
  aspect: number | null | undefined,
  playRes: PlayRes,
  room: TextRoom,
): number {
  const { x: width, y: height } = playRes;
  if (layout === 'square-title') return getSquareTitleGeometry({ width, height }, { room }).y;
  const wide = layout === 'original-fit' && aspect && aspect >= 1.2;
  return wide ? Math.round((height - width / aspect) / 2) : 0;
}

/**
 * The bar behind the title. It reaches from the top of the frame to the video, or to below the title. Behind a title in
 * the middle or at the bottom it is only as high as the title.
 */
export function getTitleBackgroundEvents(
  title: TitleLike | null | undefined,
  duration: number,
  layout: string,
  style: TitleStyleOptions,
  titleBackground: CaptionRenderOptions['titleBackground'],
  playRes: PlayRes,
  room: TextRoom = false,
): string[] {
  if (title?.mode !== 'fixed' || titleBackground !== 'top-bar') return [];
  const { line1, line2, line3 } = titleLineTexts(title);
  if (!line1 && !line2) return [];
  const lines = titleLinesOf(style);
  const lowest = lines[line3 ? 2 : line2 ? 1 : 0]!;
  const bottom = drawnRows(lowest).at(-1)!.marginV + lowest.size;
  const { top } = lines[line1 ? 0 : 1]!;

  const px = (value: number) => scalePlayResPx(value, getPlayResScale(playRes));
  const margin = marginAboveVideo(layout, title.sourceAspectRatio, playRes, room);
  // Above a video the bar fills the margin. It covers part of the picture only when the title does, too.
  const usual = margin > 0 ? margin : clamp(bottom + px(96), px(360), px(720));
  const end = bottom > usual ? bottom + px(24) : usual;
  const start = top > px(720) ? top - px(24) : 0;
  return [barEvent('TitleTopBar', duration, playRes, start, end)];
}
