// Computes how one cut changes into the next, for the stage and the picker's small previews. Lengths match the finished
// film. Times are seconds of the source, which transitions never shift.

import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { type CutSpan, cutSpans } from '#shared/project/cuts/cut-times.ts';
import {
  type Clip,
  type CutTransition,
  clipSpeed,
  roundSeconds,
  type Segment,
  type TransitionLength,
} from '#shared/project/project-types.ts';
import {
  FADE_HALF_SECONDS,
  FLASH_SECONDS,
  FREEZE_MAX_SHARE,
  FREEZE_SECONDS,
  isFreezeTransition,
  isMoveTransition,
  moveTailFits,
  transitionLengthScale,
  ZOOM_SECONDS,
} from '#timing/segment-transitions.ts';

const EDGE = 1e-9;

export type TransitionCut = CutSpan &
  Pick<Segment, 'transitionIn' | 'transitionLength'> & { angle?: unknown };

export interface TransitionState {
  kind: CutTransition;
  /** Strength of the transition: 1 where the cuts meet, falling to 0. */
  amount: number;
}

export function transitionCuts(clip: Clip): TransitionCut[] {
  const spans = cutSpans(clip);
  return clip.segments.map(({ transitionIn, transitionLength, angle }, place) => ({
    ...spans[place]!,
    transitionIn,
    transitionLength,
    angle,
  }));
}

const DRAWN_SECONDS = { fade: FADE_HALF_SECONDS, flash: FLASH_SECONDS, zoom: ZOOM_SECONDS };

/** Returns how many seconds of a cut its opening transition takes. */
export function transitionSeconds(cut: TransitionCut, speed = 1): number {
  const { transitionIn: kind, transitionLength, rate, sourceStart, sourceEnd } = cut;
  if (!kind) return 0;
  const scale = positiveOr(speed, 1) * positiveOr(rate, 1) * transitionLengthScale(transitionLength);
  return isFreezeTransition(kind)
    ? Math.min(FREEZE_SECONDS * scale, FREEZE_MAX_SHARE * (sourceEnd - sourceStart))
    : DRAWN_SECONDS[kind] * scale;
}

/**
 * Returns what to draw over a cut's picture at a moment. The caller names the cut, because a clip may show the same
 * moment twice.
 */
export function transitionAt(
  cuts: readonly TransitionCut[],
  place: number,
  time: SourceSeconds,
  speed = 1,
): TransitionState | null {
  const cut = cuts[place]!;
  const kind = place > 0 ? cut.transitionIn : undefined;
  const length = kind ? transitionSeconds(cut, speed) : 0;
  const elapsed = time - cut.sourceStart;
  if (kind && elapsed >= 0 && elapsed < length - EDGE) return { kind, amount: 1 - elapsed / length };

  const next = cuts[place + 1];
  if (next?.transitionIn !== 'fade') return null;
  // The first cut darkens at its own speed before the next cut brightens.
  const darkens = transitionSeconds({ ...next, rate: cut.rate }, speed);
  const left = cut.sourceEnd - time;
  return left >= 0 && left < darkens - EDGE ? { kind: 'fade', amount: 1 - left / darkens } : null;
}

// ── A moving dissolve ───────────────────────────────────────────────────────────────────────────────────

/** Whether the source goes on long enough for the earlier cut to keep moving while the next cut fades in. */
export function tailFits(
  before: TransitionCut,
  cut: TransitionCut,
  speed: number,
  sourceDuration: number,
): boolean {
  return (
    isMoveTransition(cut.transitionIn) &&
    moveTailFits({
      previousEnd: before.sourceEnd,
      sourceDuration: sourceDuration > 0 ? sourceDuration : null,
      seconds: transitionSeconds(cut, speed),
      rate: before.rate,
      angle: before.angle,
    })
  );
}

/** Whether a moving dissolve will show a still picture because the source has no frames left after the cut. */
export function moveDissolveFallsBack(clip: Clip, sourceDuration: number, cutId: string): boolean {
  const cuts = transitionCuts(clip);
  const place = cuts.findIndex((cut) => cut.id === cutId);
  const [before, cut] = [cuts[place - 1], cuts[place]];
  if (!(sourceDuration > 0) || !before || !cut || !isMoveTransition(cut.transitionIn)) return false;
  return !tailFits(before, cut, clipSpeed(clip), sourceDuration);
}

// ── Small previews ──────────────────────────────────────────────────────────────────────────────────────

const FRAME_STEP_SECONDS = 0.1;
const HELD_FRAME_SECONDS = 1 / 30;
/** A preview plays this much of the earlier cut first. */
const LEAD_SECONDS = 0.4;
const SHOWN_FRAMES = 12;
const SHORTEST_FRAME_MS = 50;
const LAST_MOMENT = 0.001;

/** The two cuts that a preview plays, with the data that tells whether the earlier cut can go on moving. */
interface TransitionPair {
  before: TransitionCut;
  after: TransitionCut;
  sourceDuration: number;
}

/** Returns the cuts around a transition. A clip with a single cut shows it changing into itself. */
export function transitionPair(
  cuts: readonly TransitionCut[],
  index: number,
  kind: CutTransition,
  length?: TransitionLength | null,
  sourceDuration = 0,
): TransitionPair | null {
  const first = cuts[0];
  if (!first) return null;
  const style = { transitionIn: kind, transitionLength: length ?? undefined };
  if (cuts.length < 2) {
    const middle = roundSeconds((first.sourceStart + first.sourceEnd) / 2);
    return {
      before: { ...first, sourceEnd: middle },
      after: { ...first, ...style, sourceStart: middle },
      sourceDuration,
    };
  }
  const place = clamp(index, 1, cuts.length - 1);
  return { before: cuts[place - 1]!, after: { ...cuts[place]!, ...style }, sourceDuration };
}

const heldFrameOf = ({ sourceStart, sourceEnd }: TransitionCut) =>
  roundSeconds(Math.max(sourceStart, sourceEnd - HELD_FRAME_SECONDS));

/** Returns evenly spaced times from a start until the length is covered. */
function stepsFrom(start: SourceSeconds, length: number, step: number, last: SourceSeconds): SourceSeconds[] {
  const count = Math.ceil(length / step) + 1;
  const times = Array.from({ length: count }, (_, place) =>
    roundSeconds(Math.min(start + place * step, last)),
  );
  return [...new Set(times)];
}

interface PreviewFrames {
  before: SourceSeconds[];
  after: SourceSeconds[];
  /** Frames of the earlier cut after its end. */
  tail: SourceSeconds[];
}

/** The frames of the source that a preview needs. */
export function previewFrameTimes(
  { before, after, sourceDuration }: TransitionPair,
  speed = 1,
): PreviewFrames {
  const stepOf = (cut: TransitionCut) => FRAME_STEP_SECONDS * positiveOr(speed, 1) * positiveOr(cut.rate, 1);
  const back = (steps: number) =>
    roundSeconds(Math.max(before.sourceStart, before.sourceEnd - steps * stepOf(before)));
  const longest = Math.max(
    transitionSeconds({ ...after, transitionIn: 'dissolve' }, speed),
    transitionSeconds({ ...after, transitionIn: 'zoom' }, speed),
  );
  const length = transitionSeconds(after, speed);
  return {
    before: [...new Set([back(2), back(1), heldFrameOf(before)])],
    after: stepsFrom(after.sourceStart, longest, stepOf(after), after.sourceEnd - LAST_MOMENT),
    tail: tailFits(before, after, speed, sourceDuration)
      ? stepsFrom(before.sourceEnd, length, stepOf(before), before.sourceEnd + length)
      : [],
  };
}

export interface PreviewShot {
  frames: { source: SourceSeconds; still: SourceSeconds; transition: TransitionState | null }[];
  /** Last frame of the earlier cut, for transitions that blend it in. */
  held: SourceSeconds | null;
  frameMs: number;
  /** For a moving dissolve, the frame of the earlier cut that lies under each frame of the next one. */
  tails: (SourceSeconds | null)[];
}

function nearest(times: readonly SourceSeconds[], time: SourceSeconds): SourceSeconds {
  return times.reduce((best, one) => (Math.abs(one - time) < Math.abs(best - time) ? one : best));
}

export function previewShot(pair: TransitionPair, speed = 1, frameCount = SHOWN_FRAMES): PreviewShot {
  const { before } = pair;
  const after: TransitionCut = { ...pair.after, transitionIn: pair.after.transitionIn ?? 'dissolve' };
  const cuts = [before, after];
  const times = previewFrameTimes({ ...pair, after }, speed);
  const length = transitionSeconds(after, speed);
  const lead = Math.min(LEAD_SECONDS, before.sourceEnd - before.sourceStart);
  const steps = Math.max(1, frameCount - 1);
  const moments = Array.from({ length: frameCount }, (_, place) => (place / steps) * (lead + length) - lead);
  const frames = moments.map((moment) => {
    const isBefore = moment < 0;
    const source = roundSeconds(
      isBefore
        ? before.sourceEnd + moment
        : Math.min(after.sourceStart + moment, after.sourceEnd - LAST_MOMENT),
    );
    return {
      source,
      still: nearest(isBefore ? times.before : times.after, source),
      transition: transitionAt(cuts, isBefore ? 0 : 1, source, speed),
    };
  });
  return {
    frames,
    held: isFreezeTransition(after.transitionIn) ? heldFrameOf(before) : null,
    frameMs: Math.max(SHORTEST_FRAME_MS, Math.round(((LEAD_SECONDS + length) * 1000) / steps)),
    tails: moments.map((moment) =>
      moment >= 0 && times.tail.length > 0 ? nearest(times.tail, before.sourceEnd + moment) : null,
    ),
  };
}
