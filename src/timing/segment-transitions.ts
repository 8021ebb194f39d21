/**
 * Transitions between cuts. None of them changes any times: each is drawn inside the existing pieces, so captions,
 * titles and layers stay in place. `fade`, `flash` and `zoom` change only the picture of the piece. The others blend
 * the end of the previous cut into the start of the new one.
 */
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { CutTransition, TransitionLength } from '#shared/project/project-types.ts';
import type { PlanSegment, Size } from '#shared/render/render-types.ts';

/** The length of each half of a fade: first the previous cut turns dark, then the new one appears. */
export const FADE_HALF_SECONDS = 0.15;
export const FLASH_SECONDS = 0.25;
export const ZOOM_SECONDS = 0.3;
/** How much larger the picture is at the start of a zoom. */
export const ZOOM_AMOUNT = 0.12;
export const FREEZE_SECONDS = 0.4;
/** The largest share of the new piece that a blended transition takes. */
export const FREEZE_MAX_SHARE = 0.45;
const LENGTH_SCALE: Readonly<Record<TransitionLength, number>> = { short: 0.6, long: 1.75 };
const MOVE_TRANSITION = 'move-dissolve';
/** The moving end of the previous cut stops at least this many seconds before the end of the source. */
const MOVE_TAIL_MARGIN = 1 / 30;

type DrawnTransition = 'fade' | 'flash' | 'zoom';
export type FreezeTransition = Exclude<CutTransition, DrawnTransition>;

/** The ffmpeg names of the blended transitions. */
const FREEZE_XFADE: Readonly<Record<FreezeTransition, string>> = {
  dissolve: 'fade',
  blur: 'hblur',
  pixel: 'pixelize',
  'slide-left': 'slideleft',
  'slide-right': 'slideright',
  'slide-up': 'slideup',
  'slide-down': 'slidedown',
  'wipe-left': 'wipeleft',
  'wipe-right': 'wiperight',
  'wipe-up': 'wipeup',
  'wipe-down': 'wipedown',
  circle: 'circleopen',
  clock: 'radial',
  'cross-zoom': 'zoomin',
  flip: 'custom',
  'move-dissolve': 'fade',
};

/**
 * The expression for a flip: the old cut folds into the middle, and the new one unfolds from there on black. ffmpeg
 * evaluates it on several threads at once, so it can't use variables and repeats its parts instead.
 */
const FLIP_EXPR = (() => {
  const fold = 'max(if(gt(P,0.5),2*P-1,1-2*P),0.001)';
  const column = `floor((X-W/2)/${fold}+W/2)`;
  const pick = (input: string) =>
    `if(eq(PLANE,0),${input}0(${column},Y),if(eq(PLANE,1),${input}1(${column},Y),${input}2(${column},Y)))`;
  return `if(between(${column},0,W-1),if(gt(P,0.5),${pick('a')},${pick('b')}),if(PLANE,128,16))`;
})();

/**
 * The transitions at the two ends of a piece. `scale` and `outScale` change their lengths, and are set only when they
 * aren't 1.
 */
interface PieceTransition {
  in: CutTransition | null;
  out: 'fade' | null;
  scale?: number;
  outScale?: number;
}

export const transitionLengthScale = (length: TransitionLength | undefined) =>
  length ? LENGTH_SCALE[length] : 1;

export function isFreezeTransition(name: unknown): name is FreezeTransition {
  return typeof name === 'string' && Object.hasOwn(FREEZE_XFADE, name);
}

export function isMoveTransition(name: unknown): boolean {
  return name === MOVE_TRANSITION;
}

/** The id of the cut from which a piece was split off. */
export function parentSegmentId(id: string | undefined): string {
  return (id ?? '').replace(/-cue-\d+$/, '');
}

/** The transitions of each piece. Pieces of the same cut have none between them. */
export function planSegmentTransitions(
  segments: readonly Pick<PlanSegment, 'id' | 'transitionIn' | 'transitionLength'>[],
): PieceTransition[] {
  const opensCut = (index: number) =>
    index > 0 &&
    index < segments.length &&
    parentSegmentId(segments[index]?.id) !== parentSegmentId(segments[index - 1]?.id);
  const entering = (index: number) => (opensCut(index) ? (segments[index]?.transitionIn ?? null) : null);
  return segments.map((segment, index) => {
    const step: PieceTransition = {
      in: entering(index),
      out: entering(index + 1) === 'fade' ? 'fade' : null,
    };
    const scale = step.in ? transitionLengthScale(segment.transitionLength) : 1;
    const outScale = step.out ? transitionLengthScale(segments[index + 1]?.transitionLength) : 1;
    if (scale !== 1) step.scale = scale;
    if (outScale !== 1) step.outScale = outScale;
    return step;
  });
}

const milliseconds = (seconds: number) => roundTo(seconds, 3);
const positive = (value: number | undefined) => (value !== undefined && value > 0 ? value : 1);

interface PieceLength {
  /** The length of the piece on the clip's body. */
  durationSeconds: number;
  /** The clip's speed. It is applied later, so transitions are drawn longer by this factor. */
  speed?: number;
}

/** The filters for a transition that changes only the piece's own picture. Empty when it has none. */
export function buildSegmentTransitionFilter(
  step: PieceTransition,
  { durationSeconds, speed, width, height }: PieceLength & Size,
): string {
  const stretch = positive(speed) * positive(step.scale);
  const parts: string[] = [];
  if (step.in === 'zoom') {
    const seconds = decimalText(milliseconds(ZOOM_SECONDS * stretch));
    const growth = `${ZOOM_AMOUNT}*max(0,1-t/${seconds})`;
    // The picture changes its size with every frame, so it is cropped to the frame again, and its pixels are marked as
    // square for joining. The crop needs an explicit position, because by default it keeps the middle of the first
    // frame.
    parts.push(
      `scale=w='iw*(1+${growth})':h='ih*(1+${growth})':eval=frame`,
      `crop=${width}:${height}:'${width / 2}*${growth}':'${height / 2}*${growth}'`,
      'setsar=1',
    );
  }
  if (step.in === 'fade') {
    parts.push(`fade=t=in:st=0:d=${decimalText(milliseconds(FADE_HALF_SECONDS * stretch))}`);
  }
  if (step.in === 'flash') {
    parts.push(`fade=t=in:st=0:d=${decimalText(milliseconds(FLASH_SECONDS * stretch))}:color=white`);
  }
  if (step.out === 'fade') {
    const seconds = milliseconds(FADE_HALF_SECONDS * positive(speed) * positive(step.outScale));
    const start = milliseconds(Math.max(0, durationSeconds - seconds));
    parts.push(`fade=t=out:st=${decimalText(start)}:d=${decimalText(seconds)}`);
  }
  return parts.join(',');
}

const FINAL_LABEL = /\[v\]$/;

export function appendSegmentTransition(graph: string, chain: string): string {
  if (!chain || !FINAL_LABEL.test(graph)) return graph;
  return `${graph.replace(FINAL_LABEL, '[vtr]')};[vtr]${chain}[v]`;
}

/** How many seconds of the new piece the previous cut remains visible; 0 unless the transition blends the two. */
export function freezeTransitionSeconds(
  step: PieceTransition,
  { durationSeconds, speed }: PieceLength,
): number {
  if (!isFreezeTransition(step.in)) return 0;
  const wanted = FREEZE_SECONDS * positive(step.scale) * positive(speed);
  return Math.max(0, milliseconds(Math.min(wanted, FREEZE_MAX_SHARE * durationSeconds)));
}

interface Blend extends Size {
  transitionSeconds: number;
  frameRate: number;
  /** The filters for the picture of the previous cut, which is either still or moving. */
  before: string;
}

/**
 * Blends the previous cut into the start of the piece. When its first input ends, ffmpeg's blend skips a moment, so the
 * frames need new timestamps behind it.
 */
export function appendFreezeTransition(
  graph: string,
  step: PieceTransition,
  { transitionSeconds, width, height, frameRate, before }: Blend,
): string {
  if (!isFreezeTransition(step.in) || !(transitionSeconds > 0) || !FINAL_LABEL.test(graph)) return graph;
  // Begins a microsecond early, which needs a finer time base: in a slide that is only just beginning, ffmpeg draws the
  // first column or row from outside the picture, bright green.
  const same = `setsar=1,fps=${decimalText(frameRate)},settb=AVTB,format=yuv444p`;
  const length = `duration=${decimalText(transitionSeconds)}:offset=-0.000001`;
  const expression = step.in === 'flip' ? `:expr='${FLIP_EXPR}'` : '';
  return [
    graph.replace(FINAL_LABEL, '[vtr]'),
    `[vtr]setpts=PTS-STARTPTS,${same}[trb]`,
    `${before},scale=${width}:${height}:out_range=tv,${same}[tra]`,
    `[tra][trb]xfade=transition=${FREEZE_XFADE[step.in]}:${length}${expression}[v]`,
  ].join(';');
}

interface MoveTail {
  /** The source second at which the previous cut ends. */
  previousEnd: number;
  sourceDuration: number | null | undefined;
  seconds: number;
  /** The rate of the previous cut; `angle` is its camera. */
  rate?: number;
  angle?: unknown;
}

/**
 * Whether the previous cut can keep moving during the transition. The source must be long enough after the cut's end.
 */
export function moveTailFits({ previousEnd, sourceDuration, seconds, rate, angle }: MoveTail): boolean {
  return (
    (rate === undefined || rate === 1) &&
    !angle &&
    seconds > 0 &&
    typeof sourceDuration === 'number' &&
    Number.isFinite(sourceDuration) &&
    previousEnd + seconds <= sourceDuration - MOVE_TAIL_MARGIN + 1e-6
  );
}

/**
 * The sounds that play at the start of cuts, with their times in source seconds. `piece` identifies the cut, since
 * several may show the same source second.
 */
export function transitionSoundCues(
  segments: readonly Pick<
    PlanSegment,
    'id' | 'startSeconds' | 'transitionIn' | 'transitionLength' | 'transitionSound'
  >[],
  isSound: (id: string) => boolean,
): { sound: string; at: number; piece: number }[] {
  const steps = planSegmentTransitions(segments);
  return segments.flatMap(({ startSeconds, transitionSound: sound }, index) =>
    steps[index]?.in && typeof sound === 'string' && isSound(sound) && Number.isFinite(startSeconds)
      ? [{ sound, at: startSeconds, piece: index }]
      : [],
  );
}
