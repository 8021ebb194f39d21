/**
 * Blends the effects of one mode with the video. The video is cut into pieces and joined again, so that only the frames
 * with effects are processed.
 */

import { SOLID_COLOURS } from '#media/ffmpeg/solid-colours.ts';
import { decimalText } from '#shared/numbers.ts';
import { BLEND_CHAINS, type BlendMode } from '#shared/project/layers/blend-modes.ts';
import { stepSum } from '#shared/render/step-sum.ts';
import { SPARE_FRAME, type Span, secondsText } from './filter-text.ts';

/** Seconds added so that the frame at an effect's end is included. */
const WINDOW_TAIL = 0.001;
/** The video may be slightly longer than its stated length. */
const LENGTH_MARGIN_SECONDS = 0.5;

/**
 * Converts between YUV and RGB with BT.601, which the filter graph uses. ffmpeg would otherwise use the source's tag in
 * only one direction, and shift all colours.
 */
const TO_RGB = 'scale=in_color_matrix=bt601:in_range=tv,format=gbrp';
const FROM_RGB = 'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p';

const filled = (level: number) => `lutrgb=r=${level}:g=${level}:b=${level}`;
/** The backgrounds on which an effect is drawn. */
const PLATES = { black: filled(0), gray: filled(128), white: filled(255), video: 'null' };

/** Returns sorted time ranges without overlaps. */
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
  /** Undefined: until the video's end. */
  end?: number;
  blended?: true;
}

function piecesOf(windows: readonly Span[], totalSeconds = Number.POSITIVE_INFINITY): Piece[] {
  const pieces: Piece[] = [];
  let cursor = 0;
  for (const window of windows) {
    if (window.from > cursor + 1e-9) pieces.push({ start: cursor, end: window.from });
    cursor = window.to + WINDOW_TAIL;
    pieces.push({ start: window.from, end: cursor, blended: true });
  }
  return cursor > totalSeconds + LENGTH_MARGIN_SECONDS ? pieces : [...pieces, { start: cursor }];
}

function trimOf({ start, end }: Piece): string {
  const bounds = [start > 0 && `start=${secondsText(start)}`, end !== undefined && `end=${secondsText(end)}`];
  return `trim=${bounds.filter(Boolean).join(':')}`;
}

/** Continues with RGB frames, and ends without a label. */
function blendedFrames(n: number, mode: BlendMode, burn: string): string {
  const rule = BLEND_CHAINS[mode];
  const [video, under, forBlack, forWhite, black, blackAgain, white, mask, share, effect, blended, cutOut] =
    Array.from('abcdkjwmnsxy', (letter) => `[lb${letter}${n}]`);
  const blend = `blend=all_mode=${mode}`;
  if ('neutral' in rule) {
    return `split${video}${under};${under}${PLATES[rule.neutral]},${burn}${effect};${video}${effect}${blend}`;
  }
  // libass writes no alpha channel, so it is computed from the effect's appearance on black and on white.
  return [
    `split=4${video}${under}${forBlack}${forWhite}`,
    `${forBlack}${PLATES.black},${burn},split${black}${blackAgain}`,
    `${forWhite}${PLATES.white},${burn}${white}`,
    `${white}${blackAgain}blend=all_mode=subtract,negate,split${share},extractplanes=g${mask}`,
    `${black}${share}${SOLID_COLOURS}${effect}`,
    `${'effectFirst' in rule ? `${effect}${under}` : `${under}${effect}`}${blend}${blended}`,
    `${blended}${mask}alphamerge${cutOut}`,
    `${video}${cutOut}overlay=format=gbrp`,
  ].join(';');
}

interface BlendChainOptions {
  mode: BlendMode;
  /** The filter that draws the subtitle document of this mode. */
  burn: string;
  spans: readonly Span[];
  totalSeconds?: number;
  frameRate: number;
}

/** Fragment `n` of the overlay chain: reads `[lv<n>]` and ends without a label. */
export function blendChain(
  n: number,
  { mode, burn, spans, totalSeconds, frameRate }: BlendChainOptions,
): string {
  const windows = blendWindows(spans);
  const pieces = piecesOf(windows, totalSeconds).map((piece, k) => ({
    ...piece,
    input: `[lbi${n}x${k}]`,
    output: `[lbp${n}x${k}]`,
  }));
  const splitInto = (labels: string[]) => `split=${labels.length}${labels.join('')}`;
  const inputsOf = (blended?: true) =>
    pieces.filter((piece) => piece.blended === blended).map(({ input }) => input);
  // One chain handles all time ranges, because its filters keep their buffers until the end. Each range gets one extra
  // frame, because a piece ends only when a later frame arrives.
  const margin = 1.5 / frameRate;
  const wanted = windows.map(({ from, to }) => ({
    from: from - WINDOW_TAIL,
    text: `between(t,${secondsText(from - WINDOW_TAIL)},${secondsText(to + margin)})`,
  }));
  const rate = decimalText(frameRate);
  return [
    `[lv${n}]${SPARE_FRAME},fps=${rate},settb=AVTB,format=yuv420p,${splitInto([`[lbq${n}]`, ...inputsOf()])}`,
    `[lbq${n}]select='${stepSum('t', wanted)}',${TO_RGB},${blendedFrames(n, mode, burn)},${FROM_RGB},${splitInto(inputsOf(true))}`,
    ...pieces.map((piece) => `${piece.input}${trimOf(piece)},setpts=PTS-STARTPTS${piece.output}`),
    // `concat` estimates how long a piece lasts, and treats a single frame as empty. So the frames are numbered again,
    // which works because `fps` has filled all gaps.
    `${pieces.map(({ output }) => output).join('')}concat=n=${pieces.length}:v=1:a=0,setpts=round(N/(${rate}*TB))`,
  ].join(';');
}
