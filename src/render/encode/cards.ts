/**
 * Cards before and after the clip: a plain colour with up to three lines, a round logo, and silence. The export and the
 * editor's stills use the same graph.
 */
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { getAssColor } from '#ass/ass-colour.ts';
import { documentText, styleLine } from '#ass/ass-lines.ts';
import {
  dialogueLine,
  escapeAssText,
  formatAssTextWithEmphasis,
  getPlayResScale,
  scalePlayResPx,
} from '#ass/ass-text.ts';
import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import { roundPicture } from '#media/ffmpeg/round-picture.ts';
import { getShortsFontConfig, heavierFontTags } from '#media/shorts-font-presets.ts';
import {
  DEFAULT_PLAY_RES,
  FINAL_FRAME_RATE,
  FINAL_RENDER_SIZE,
  TITLE_TRANSITION_SECONDS,
} from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';
import type { TitleSize } from '#shared/project/project-types.ts';
import type { EmphasisKeyword, PlayRes, TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { EndingPayload, Size } from '#shared/render/render-types.ts';
import { getTitleSizeScale } from '#subtitles/style/text-style.ts';
import { titleFontConfigFor } from '#subtitles/titles/title-fonts.ts';
import { ENDING_CARD_DURATION_SECONDS } from '#timing/playback-speed.ts';

const MIN_CARD_SECONDS = 0.5;
const EDGE_COLOUR = '&HAA000000';
/** How many pixels the text moves to make room for a logo on its left. */
const LEFT_MARK_SHIFT = 180;

export interface CardOptions {
  /** 1 if undefined, and at least 0.5. */
  durationSeconds?: number;
  line1?: string;
  line2?: string;
  line3?: string;
  line1Color?: string;
  line2Color?: string;
  line3Color?: string;
  /** Colour of the second line if it has none of its own. */
  accentColor?: string;
  /** Size of the first two lines without their own: a name or a percentage. */
  titleSize?: number | TitleSize;
  line1Size?: number | TitleSize;
  line2Size?: number | TitleSize;
  align?: 'left' | 'center' | 'right';
  emphasisKeywords?: readonly EmphasisKeyword[];
  emphasisBold?: boolean;
  fontPreset?: string;
  titleFontPreset?: string;
  titleFontFamily?: string;
  titleBold?: boolean;
  playRes?: PlayRes;
  /** Moves the first line to the right, away from a logo. */
  line1ShiftRight?: number;
  /** In ffmpeg's colour format; black if undefined. */
  background?: string;
  /** Fades to the background colour at the card's end. */
  fadeOut?: boolean;
  markPath?: string;
  markPlacement?: 'left' | 'above';
  renderSize?: Size;
  frameRate?: number;
}

export interface CardGraph {
  duration: number;
  frameRate: number;
  /** The ffmpeg inputs: colour, silence and, if there is one, the logo. */
  inputs: string[];
  /** The graph's output is `[v]`. */
  filterComplex: string;
}

const cardSeconds = ({ durationSeconds }: CardOptions) => Math.max(MIN_CARD_SECONDS, durationSeconds || 1);

function gridOf({ playRes }: CardOptions): PlayRes {
  return { x: playRes?.x || DEFAULT_PLAY_RES.width, y: playRes?.y || DEFAULT_PLAY_RES.height };
}

export async function writeCardAssFile(
  tempDir: string,
  fileName: string,
  card: CardOptions,
): Promise<string> {
  const path = join(tempDir, fileName);
  await writeFile(path, cardDocument(card));
  return path;
}

function cardDocument(card: CardOptions): string {
  const playRes = gridOf(card);
  const scale = getPlayResScale(playRes);
  const px = (value: number) => scalePlayResPx(value, scale);
  const preset = getShortsFontConfig(card.titleFontPreset ?? card.fontPreset);
  const font = titleFontConfigFor(preset, { fontFamily: card.titleFontFamily, bold: card.titleBold });
  const alignment = { left: 7, center: 8, right: 9 }[card.align ?? 'center'];
  const sizeOf = (size: CardOptions['titleSize']) => getTitleSizeScale(size ?? card.titleSize);
  const common = { outlineColour: EDGE_COLOUR, backColour: EDGE_COLOUR, alignment };
  const title = {
    ...common,
    font: font.titleFamily,
    bold: font.titleBold,
    outline: 5,
    marginL: px(82),
    marginR: px(82),
  };

  const styles = [
    styleLine({
      ...title,
      name: 'CardMain',
      size: px(Math.round(92 * sizeOf(card.line1Size))),
      primary: getAssColor(card.line1Color ?? 'white'),
      marginL: px(82 + (card.line1ShiftRight ?? 0)),
      marginV: px(700),
    }),
    styleLine({
      ...title,
      name: 'CardAccent',
      size: px(Math.round(98 * sizeOf(card.line2Size))),
      primary: getAssColor(card.line2Color ?? card.accentColor ?? 'yellow'),
      marginV: px(820),
    }),
    styleLine({
      ...common,
      name: 'CardSub',
      font: preset.family,
      size: px(42),
      primary: getAssColor(card.line3Color ?? 'white'),
      bold: preset.captionBold,
      outline: 4,
      marginL: px(100),
      marginR: px(100),
      marginV: px(980),
    }),
  ];

  // The lines have fixed positions, so enlarged words would cover the next line.
  const keywords = card.emphasisKeywords?.map(({ scale: _scale, ...keyword }) => keyword);
  const emphasisTags = card.emphasisBold === true ? heavierFontTags(font.titleFamily) : '';
  const emphasised = (text: string | undefined, styleName: string) =>
    formatAssTextWithEmphasis(text, keywords, { target: 'title', styleName, emphasisTags });
  const span = { layer: 0, start: 0, end: cardSeconds(card) };
  const events = [
    { style: 'CardMain', text: emphasised(card.line1, 'CardMain') },
    { style: 'CardAccent', text: emphasised(card.line2, 'CardAccent') },
    { style: 'CardSub', text: escapeAssText(card.line3) },
  ].flatMap(({ style, text }) => (text ? dialogueLine({ ...span, style, text }) : []));

  return documentText(playRes, { styles, events });
}

/** Writes the card's subtitle document to `<fileName>.ass` and builds the filter graph. */
export async function buildCardGraph(
  tempDir: string,
  fileName: string,
  card: CardOptions,
  fontsDir?: string | null,
): Promise<CardGraph> {
  const duration = cardSeconds(card);
  const length = duration.toFixed(2);
  const { width, height } = card.renderSize ?? FINAL_RENDER_SIZE;
  const frameRate = Math.max(1, card.frameRate || FINAL_FRAME_RATE);
  const background = card.background || 'black';
  const assPath = await writeCardAssFile(tempDir, `${fileName}.ass`, card);
  const mark = markPlace(card);

  const fadeStart = Math.max(0, duration - TITLE_TRANSITION_SECONDS).toFixed(2);
  const fadeColor = background === 'black' ? '' : `:color=${background}`;
  const fade = card.fadeOut ? `,fade=t=out:st=${fadeStart}:d=${TITLE_TRANSITION_SECONDS}${fadeColor}` : '';
  const text = `[0:v]${buildAssFilter(assPath, fontsDir)}${fade},format=yuv420p`;
  return {
    duration,
    frameRate,
    inputs: [
      ...[
        '-f',
        'lavfi',
        '-i',
        `color=c=${background}:s=${width}x${height}:r=${decimalText(frameRate)}:d=${length}`,
      ],
      ...['-f', 'lavfi', '-i', `anullsrc=r=48000:cl=stereo:d=${length}`],
      ...(mark ? ['-i', mark.path] : []),
    ],
    filterComplex: mark
      ? `${text}[card];[2:v]${roundPicture(mark.side)}[mark];[card][mark]overlay=x=${mark.x}:y=${mark.y}[v]`
      : `${text}[v]`,
  };
}

/** Returns the logo's place in pixels of the frame; null without a logo. */
function markPlace(card: CardOptions) {
  const { markPath: path, renderSize = FINAL_RENDER_SIZE } = card;
  if (!path || !existsSync(path)) return null;
  const playRes = gridOf(card);
  const scale = getPlayResScale(playRes);
  const px = (value: number) => scalePlayResPx(value, scale);
  const left = card.markPlacement === 'left';
  const side = px(left ? 110 : 150);
  const x = left ? px(250) : Math.round((playRes.x - side) / 2);
  const onFrame = (value: number) => Math.round((value * renderSize.width) / playRes.x);
  return { path, side: onFrame(side), x: onFrame(x), y: onFrame(px(left ? 692 : 520)) };
}

/** The card that shows the title, before the clip or as its cover picture. */
export function titleCardOptions(
  title: TitlePayload,
  { emphasisBold, fontPreset, titleFontPreset }: RenderPayload,
): CardOptions {
  return {
    line1: title.line1,
    line1Color: title.line1Color,
    line2: title.line2,
    line2Color: title.line2Color,
    titleSize: title.line1Size || title.size,
    line1Size: title.line1Size,
    line2Size: title.line2Size,
    align: title.align,
    emphasisKeywords: title.emphasisKeywords,
    emphasisBold,
    fontPreset,
    titleFontPreset,
    titleFontFamily: title.fontFamily,
    titleBold: title.bold,
  };
}

/** The closing card: brand name, message and contact. */
export function endingCardOptions(
  ending: EndingPayload,
  { fontPreset, titleFontPreset }: Pick<RenderPayload, 'fontPreset' | 'titleFontPreset'>,
  extra: CardOptions = {},
): CardOptions {
  const { markPath, markPlacement } = ending;
  return {
    durationSeconds: ENDING_CARD_DURATION_SECONDS,
    line1: ending.brandName,
    line1Color: ending.accentColor,
    line2: ending.message,
    line2Color: 'white',
    line3: ending.contact,
    line3Color: 'white',
    accentColor: ending.accentColor,
    ...(markPath && {
      markPath,
      markPlacement,
      line1ShiftRight: markPlacement === 'left' ? LEFT_MARK_SHIFT : 0,
    }),
    fontPreset,
    titleFontPreset,
    fadeOut: false,
    ...extra,
  };
}
