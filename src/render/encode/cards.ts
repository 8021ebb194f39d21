/**
 * Cards before and after the clip: a plain colour with up to three lines, a round logo, and silence. The export and the
 * editor's stills use the same graph.
 */
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { getAssColor, getCanvasBackgroundColor } from '#ass/ass-colour.ts';
import { documentText, styleLine } from '#ass/ass-lines.ts';
import { dialogueLine, escapeAssText, getPlayResScale, scalePlayResPx } from '#ass/ass-text.ts';
import { lineMeasureOf } from '#ass/word-advance.ts';
import { measuredFontsIn } from '#captions/caption-font-metrics.ts';
import { getCaptionFontMetrics } from '#captions/caption-font-table.ts';
import { isPadLayout } from '#geometry/aspects.ts';
import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import { roundPicture } from '#media/ffmpeg/round-picture.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import {
  DEFAULT_PLAY_RES,
  FINAL_FRAME_RATE,
  FINAL_RENDER_SIZE,
  TITLE_TRANSITION_SECONDS,
} from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';
import type { PlayRes, TitleLineMeasure } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { EndingPayload, Size } from '#shared/render/render-types.ts';
import { lineWidth } from '#subtitles/titles/title-fit.ts';
import { wrapTitleRows } from '#subtitles/titles/title-rows.ts';
import { ENDING_CARD_DURATION_SECONDS } from '#timing/playback-speed.ts';
import { cardInk } from './card-ink.ts';

const MIN_CARD_SECONDS = 0.5;
/** Usual and largest size of the three lines in pixels. The lines above and below leave no more room. */
const SIZES = { line1: [92, 118], line2: [98, 140], line3: [42, 84] } as const;
/** Large text wraps rather than become smaller than this share of its largest size. */
const LEAST_LARGE = 0.75;
/** The width of a Korean letter in the default font, at font size 100. */
const USUAL_LETTER = getCaptionFontMetrics('Pretendard')!.letter;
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
  /** Enlarges the lines towards the width of the frame, so that they can be read on a phone. */
  isLarge?: boolean;
  /** Colour of the second line if it has none of its own. */
  accentColor?: string;
  fontPreset?: string;
  titleFontPreset?: string;
  playRes?: PlayRes;
  /** A finished subtitle document, which is drawn in place of the lines. */
  textPath?: string;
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
  fontsDir: string | null = null,
): Promise<string> {
  const path = join(tempDir, fileName);
  await writeFile(path, cardDocument(card, fontsDir));
  return path;
}

/**
 * Divides a text into rows where it reads well. Facts with a dot or a bar between them, such as an address and a phone
 * number, are parted there first.
 */
function rowsOf(text: string, line: Omit<TitleLineMeasure, 'text'>, size: number, room: number): string[] {
  const [first = '', ...others] = text.trim().split(/\s+(?=[·|]\s)/);
  const rows = [first];
  for (const fact of others) {
    const longer = `${rows.at(-1)} ${fact}`;
    if (lineWidth({ ...line, text: longer }, size, 0) <= room) rows[rows.length - 1] = longer;
    else rows.push(fact.slice(1).trim());
  }
  return rows.flatMap((row) => wrapTitleRows({ ...line, text: row }, size, room));
}

function cardDocument(card: CardOptions, fontsDir: string | null): string {
  const playRes = gridOf(card);
  const scale = getPlayResScale(playRes);
  const px = (value: number) => scalePlayResPx(value, scale);
  const { family, captionBold, titleFamily, titleBold } = getShortsFontConfig(
    card.titleFontPreset ?? card.fontPreset,
  );
  const ink = cardInk(card.background);
  const inked = (name: string) => getAssColor(ink ? ink(name) : name);
  const common = { outlineColour: EDGE_COLOUR, backColour: EDGE_COLOUR, alignment: 8 };
  const title = {
    ...common,
    font: titleFamily,
    bold: titleBold,
    outline: ink ? 0 : 5,
    marginL: px(82),
    marginR: px(82),
  };

  const fonts = measuredFontsIn(fontsDir);
  /** Returns the line's size and rows. The renderer itself wraps text in a font that can't be measured. */
  const fitted = (line: keyof typeof SIZES, font: string, margins: number) => {
    const text = card[line] ?? '';
    const [usual, largest] = SIZES[line].map(px) as [number, number];
    const measured = card.isLarge && text ? lineMeasureOf(fonts, font) : null;
    if (!measured) return { size: usual, text };
    const room = playRes.x - margins;
    // Some fonts draw smaller letters at the same font size.
    const most = largest * Math.max(1, USUAL_LETTER / lineWidth({ ...measured, text: '가' }, 100, 0));
    const start = Math.max(usual, Math.round(most * LEAST_LARGE));
    const rows = rowsOf(text, measured, start, room);
    const widest = Math.max(...rows.map((row) => lineWidth({ ...measured, text: row }, start, 0)));
    return { size: Math.floor(Math.min(most, (start * room) / widest)), text: rows.join('\n') };
  };

  const marginL = px(82 + (card.line1ShiftRight ?? 0));
  const lines = [
    {
      ...title,
      ...fitted('line1', titleFamily, marginL + px(82)),
      name: 'CardMain',
      primary: inked(card.line1Color ?? 'white'),
      marginL,
      marginV: px(700),
    },
    {
      ...title,
      ...fitted('line2', titleFamily, px(2 * 82)),
      name: 'CardAccent',
      primary: inked(card.line2Color ?? card.accentColor ?? 'yellow'),
      marginV: px(820),
    },
    {
      ...common,
      ...fitted('line3', family, px(2 * 100)),
      name: 'CardSub',
      font: family,
      primary: inked(card.line3Color ?? 'white'),
      bold: captionBold,
      outline: ink ? 0 : 4,
      marginL: px(100),
      marginR: px(100),
      marginV: px(980),
    },
  ];
  const span = { layer: 0, start: 0, end: cardSeconds(card) };
  return documentText(playRes, {
    styles: lines.map(({ text: _text, ...style }) => styleLine(style)),
    events: lines.flatMap(({ text, name }) => {
      const words = escapeAssText(text);
      return words ? dialogueLine({ ...span, style: name, text: words }) : [];
    }),
  });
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
  const assPath = card.textPath ?? (await writeCardAssFile(tempDir, `${fileName}.ass`, card, fontsDir));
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

/** The closing card: brand name, message and contact. Its ground is the film's canvas. */
export function endingCardOptions(
  ending: EndingPayload,
  {
    fontPreset,
    titleFontPreset,
    layout,
    canvasBackground,
  }: Pick<RenderPayload, 'fontPreset' | 'titleFontPreset' | 'layout' | 'canvasBackground'>,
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
    isLarge: true,
    accentColor: ending.accentColor,
    ...(markPath && {
      markPath,
      markPlacement,
      line1ShiftRight: markPlacement === 'left' ? LEFT_MARK_SHIFT : 0,
    }),
    fontPreset,
    titleFontPreset,
    fadeOut: false,
    ...(isPadLayout(layout) &&
      canvasBackground && { background: getCanvasBackgroundColor(canvasBackground) }),
    ...extra,
  };
}
