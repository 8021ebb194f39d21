// Recognises a source that was filmed sideways or upside down: faces are detected best when it is turned upright.
import { TimeLimitError, unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { UprightCounts } from '../requests.ts';
import { NoFaceModel } from './face-detectors.ts';
import { type FaceDetector, type FaceSample, wasRead } from './face-sample.ts';
import { UPRIGHT_MIN_TOTAL, UPRIGHT_TURNS } from './upright-verdict.ts';

const UPRIGHT_SAMPLES = 6;
const UPRIGHT_MIN_SECONDS = 2;
/** Share of the source that is skipped at both ends, because title cards and black frames are there. */
const UPRIGHT_EDGE = 0.05;
/** Time limit that only ends a hanging probe. No other work waits for it. */
const UPRIGHT_RUN_MS = 180_000;
const SCORE_LEAD = 0.03;

function uprightTimes(duration: number): SourceSeconds[] {
  const length = duration >= UPRIGHT_MIN_SECONDS ? UPRIGHT_SAMPLES : 0;
  return Array.from({ length }, (_, index) =>
    roundTo(duration * (UPRIGHT_EDGE + ((1 - 2 * UPRIGHT_EDGE) * index) / (UPRIGHT_SAMPLES - 1)), 2),
  );
}

/**
 * The model also detects sideways faces, only with a lower score. So for each moment, only a clearly best rotation
 * counts.
 */
function turnsWithFace(moment: readonly FaceSample[]): boolean[] {
  const hasScores = moment.some(({ faces }) => faces.some(({ score }) => score !== undefined));
  if (!hasScores) return moment.map(({ faces }) => faces.length > 0);
  const scores = moment.map(({ faces }) => Math.max(0, ...faces.map(({ score = 0 }) => score)));
  return scores.map((score, turn) =>
    scores.every((other, at) => at === turn || roundTo(score - other, 4) >= SCORE_LEAD),
  );
}

interface UprightRun {
  duration: number;
  grab(at: SourceSeconds, turn: number, signal: AbortSignal): Promise<Uint8Array | undefined>;
  detector: FaceDetector;
  /**
   * When this signal fires, another detection is waiting. The probe then returns "busy", since the user didn't request
   * it.
   */
  giveWay?: AbortSignal;
}

const failedWith = (detail: string) => ({ ok: false as const, reason: 'failed', detail });

async function probe(
  { duration, grab, detector }: UprightRun,
  signal: AbortSignal,
): Promise<OkAnswer<UprightCounts>> {
  const counts = { 0: 0, 90: 0, 180: 0, 270: 0 };
  const times = uprightTimes(duration);
  if (times.length === 0) return { ok: true, counts, total: 0 };
  if (!(await detector.available())) return { ok: false, reason: 'unavailable' };

  const frames: Uint8Array[] = [];
  for (const at of times) {
    const moment = await Promise.all(
      UPRIGHT_TURNS.map((turn) =>
        grab(at, turn, signal).catch((error) => {
          if (signal.aborted || asRecord(error)?.code === 'timeout') throw new TimeLimitError();
          return undefined;
        }),
      ),
    );
    if (moment.every((frame) => frame !== undefined)) frames.push(...moment);
  }
  const found = await detector.detect(frames);
  if (!found) return { ok: false, reason: 'unsupported' };
  let total = 0;
  while (found.length >= UPRIGHT_TURNS.length) {
    const moment = found.splice(0, UPRIGHT_TURNS.length);
    if (!moment.every(wasRead)) continue;
    total++;
    for (const [at, hasFace] of turnsWithFace(moment).entries())
      counts[UPRIGHT_TURNS[at]!] += Number(hasFace);
  }
  return total < UPRIGHT_MIN_TOTAL ? failedWith('few-frames') : { ok: true, counts, total };
}

export function runUpright(run: UprightRun): Promise<OkAnswer<UprightCounts>> {
  return withTimeLimit(UPRIGHT_RUN_MS, run.giveWay, (signal) =>
    unlessAborted(probe(run, signal), signal),
  ).catch((error) => {
    if (run.giveWay?.aborted) return { ok: false, reason: 'busy' };
    if (error instanceof NoFaceModel) return { ok: false, reason: 'unavailable' };
    if (error instanceof TimeLimitError) return failedWith('timeout');
    throw error;
  });
}
