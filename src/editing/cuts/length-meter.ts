// Tells how long a clip will be once it is rendered.
import type { JoinedSeconds, PlayedSeconds } from '#shared/clocks.ts';
import {
  type CutSpan,
  joinedLength,
  type KeptSpan,
  playedLength,
  spanLength,
} from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, roundSeconds, type SourceSpan } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { coveredStretches } from '../script/script-cuts.ts';
import { gapsIn } from './cut-places.ts';
import { spansFit } from './trim-drag.ts';

/** Most platforms limit short videos to this length. */
const LONG_SECONDS = 60;
/** No supported platform takes short videos longer than this. */
const TOO_LONG_SECONDS = 180;

interface LengthMeter {
  total: PlayedSeconds;
  level: 'ok' | 'long' | 'too-long';
  /** Seconds that the render removes from the cuts. `longer` is what it adds. */
  trimmed: PlayedSeconds;
  longer: PlayedSeconds;
}

/** The length of a clip that the core plans to render, in joined seconds. */
export interface LengthPlan {
  bodySeconds: JoinedSeconds;
  /** Joined length of the cuts when the plan was requested. */
  requestedSeconds: JoinedSeconds;
  spans: KeptSpan[];
}

function planFits(cuts: readonly CutSpan[], { requestedSeconds, spans }: LengthPlan): boolean {
  const length = cuts.reduce((sum, cut) => sum + spanLength(cut), 0);
  return Math.abs(length - requestedSeconds) <= 0.01 && spansFit(cuts, spans);
}

export function lengthMeter(clip: Clip, plan?: LengthPlan | null): LengthMeter {
  const own = playedLength(clip);
  const body = plan ? plan.bodySeconds + joinedLength(clip) - plan.requestedSeconds : joinedLength(clip);
  const total = roundSeconds(Math.max(0, body) / clipSpeed(clip));
  return {
    total,
    level: total > TOO_LONG_SECONDS ? 'too-long' : total > LONG_SECONDS ? 'long' : 'ok',
    trimmed: plan ? Math.max(0, roundSeconds(own - total)) : 0,
    longer: plan ? Math.max(0, roundSeconds(total - own)) : 0,
  };
}

const SHORTEST_GAP_SECONDS = 0.05;

/** Returns the stretches of the cuts that the render leaves out. */
export function trimmedRanges(cuts: readonly CutSpan[], plan: LengthPlan): SourceSpan[] {
  if (!planFits(cuts, plan)) return [];
  const kept = coveredStretches(plan.spans).map(({ from, to }) => ({ start: from, end: to }));
  return coveredStretches(cuts)
    .flatMap(({ from, to }) => {
      const first = firstIndex(kept, ({ end }) => end > from);
      const next = firstIndex(kept, ({ start }) => start >= to);
      return gapsIn({ start: from, end: to }, kept.slice(first, next));
    })
    .filter(({ start, end }) => end - start >= SHORTEST_GAP_SECONDS - 1e-6);
}
