/**
 * Blends the effects of one mode with the video. Only the frames in their windows are worked on: the video is cut into
 * pieces and joined again. Laying a blended stream over it would hold back all frames until the first window.
 */

import { decimalText } from '#shared/numbers.ts';
import type { EffectLayer } from '#shared/project/project-types.ts';
import { effectLayerEvents } from '../effects/effect-events.ts';
import { BLEND_CHAINS, type BlendMode } from '../model/blend-modes.ts';
import { buildEnable, SPARE_FRAME, type Span, secondsText } from './filter-text.ts';

/** Takes the frame at a window's end into it. */
const WINDOW_TAIL = 0.001;
/** The body may be a little longer than it is said to be. */
const LENGTH_MARGIN_SECONDS = 0.5;

/** Both ways by BT.601, in which graphs draw: ffmpeg would heed a tag on the way in only, and shift all colours. */
const TO_RGB = 'scale=in_color_matrix=bt601:in_range=tv,format=gbrp';
const FROM_RGB = 'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p';

/** In order, and without overlaps. */
function blendWindows(spans: readonly Span[]): Span[] {
  const windows: Span[] = [];
  for (const { from, to } of spans.toSorted((a, b) => a.from - b.from)) {
    const last = windows.at(-1);
    if (last && from <= last.to + WINDOW_TAIL) last.to = Math.max(last.to, to);
    else windows.push({ from, to });
  }
  return windows;
}

interface Piece {
  start: number;
  /** Absent: to the video's end. */
  end?: number;
  window?: Span;
}

function piecesOf(windows: readonly Span[], totalSeconds = Number.POSITIVE_INFINITY): Piece[] {
  const pieces: Piece[] = [];
  let cursor = 0;
  for (const window of windows) {
    if (window.from > cursor + 1e-9) pieces.push({ start: cursor, end: window.from });
    cursor = window.to + WINDOW_TAIL;
    pieces.push({ start: window.from, end: cursor, window });
  }
  return cursor > totalSeconds + LENGTH_MARGIN_SECONDS ? pieces : [...pieces, { start: cursor }];
}

function trimOf({ start, end }: Piece): string {
  const bounds = [start > 0 && `start=${secondsText(start)}`, end !== undefined && `end=${secondsText(end)}`];
  return `trim=${bounds.filter(Boolean).join(':')}`;
}

/** Goes on from frames in RGB, and ends without a label. */
function windowChain(id: string, mode: BlendMode, burn: string, window: Span): string {
  const rule = BLEND_CHAINS[mode];
  const [
    video,
    under,
    forBlack,
    forWhite,
    black,
    blackAgain,
    white,
    mask,
    maskAgain,
    effect,
    blended,
    cutOut,
  ] = Array.from('abcdkjwmnsxy', (letter) => `[lb${letter}${id}]`) as [string, string, ...string[]];
  // libass writes no alpha. It follows from what the effect looks like on black and on white.
  const plate = (color: string) =>
    `format=rgb24,drawbox=x=0:y=0:w=iw:h=ih:color=${color}:t=fill,${burn},format=gbrp`;
  const blend = `blend=all_mode=${mode}`;
  if ('premultiplied' in rule) {
    return `split${video}${forBlack};${forBlack}${plate('black')}${black};${video}${black}${blend}:${buildEnable(window)}`;
  }
  return [
    `split=4${video}${under}${forBlack}${forWhite}`,
    `${forBlack}${plate('black')},split${black}${blackAgain}`,
    `${forWhite}${plate('white')}${white}`,
    `${white}${blackAgain}blend=all_mode=subtract,format=gray,negate,split${mask}${maskAgain}`,
    `${black}${maskAgain}alphamerge,unpremultiply=inplace=1,format=gbrp${effect}`,
    `${'effectFirst' in rule ? effect + under : under + effect}${blend}${blended}`,
    `${blended}${mask}alphamerge${cutOut}`,
    `${video}${cutOut}overlay=format=gbrp:${buildEnable(window)}`,
  ].join(';');
}

interface BlendChainOptions {
  mode: BlendMode;
  effects: readonly EffectLayer[];
  /** The filter that burns in the mode's document. Each one with fonts holds its own copy of them all. */
  burn: (withFonts: boolean) => string;
  totalSeconds?: number;
  frameRate: number;
}

/** Fragment `n` of the overlay chain: takes `[lv<n>]` and ends without a label. */
export function blendChain(
  n: number,
  { mode, effects, burn, totalSeconds, frameRate }: BlendChainOptions,
): string {
  const pieces = piecesOf(blendWindows(effects), totalSeconds);
  const labels = (name: string) => pieces.map((_, k) => `[${name}${n}x${k}]`);
  const [inputs, outputs] = [labels('lbi'), labels('lbp')];
  const lettered = effects.filter((layer) =>
    effectLayerEvents(layer).some((event) => event.includes('\\fn')),
  );
  const blended = (window: Span, k: number) => {
    const withFonts = lettered.some(({ from }) => window.from <= from && from <= window.to);
    return `,${TO_RGB},${windowChain(`${n}x${k}`, mode, burn(withFonts), window)},${FROM_RGB}`;
  };
  const chains = pieces.map(
    (piece, k) =>
      `${inputs[k]}${trimOf(piece)}${piece.window ? blended(piece.window, k) : ''},setpts=PTS-STARTPTS${outputs[k]}`,
  );
  // `concat` guesses how long a piece lasts, and takes one of a single frame for none. So the frames are counted anew,
  // for which none may be missing.
  const rate = decimalText(frameRate);
  return [
    `[lv${n}]${SPARE_FRAME},fps=${rate},settb=AVTB,format=yuv420p,split=${pieces.length}${inputs.join('')}`,
    ...chains,
    `${outputs.join('')}concat=n=${pieces.length}:v=1:a=0,setpts=round(N/(${rate}*TB))`,
  ].join(';');
}
