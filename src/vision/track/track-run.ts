// Searches cuts for faces four times per second. It only controls the process, while the caller reads frames and runs
// the detector.
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { TimeLimitError, unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import type { FaceSummary } from '#shared/project/project-types.ts';
import { CROWD_TILES } from '../detect/face-boxes.ts';
import type { Piece, RunFrames } from '../detect/face-frames.ts';
import {
  aspectOf,
  type DetectOptions,
  type FaceDetector,
  type FaceSample,
  wasRead,
} from '../detect/face-sample.ts';
import {
  PEOPLE_LIMITS,
  SMALL_FACE_LIMITS,
  summarizeCrowd,
  summarizeFaces,
  summaryOf,
} from '../framing/face-summary.ts';
import type { FaceProgress, FaceTrackRecord, TrackWishes } from '../requests.ts';
import { TRACK_FPS } from './face-follow.ts';
import { buildPeopleTrack, buildTrack, faceOfRow, type SampledCut, trackSampleTimes } from './face-track.ts';
import { createGrabRuns, piecesOf } from './grab-runs.ts';
import { shotsIn } from './shots.ts';

/**
 * After this time, no further cut is started. The current one is still finished, because a long cut could otherwise
 * never be completed on a slow machine.
 */
export const TRACK_TIMEOUT_MS = 180_000;
const DETECT_TIMEOUT_MS = 20_000;
/** With so few frames in each call, a time limit can distinguish a hanging detector from a slow one. */
const DETECT_FRAMES = 8;
/** Seconds by which pieces overlap. A scene change at their border would otherwise be missed by both. */
const SCENE_OVERLAP = 0.25;
const MAX_STALLS = 2;
/** While a smaller share of the samples shows a face, more careful searches follow. */
const SECOND_PASS_BELOW = 0.3;
/** Seconds between a frame and the one with which its mouths are compared. */
const MOUTH_OFFSET = 0.08;

interface Pass {
  number: 1 | 2;
  width: number;
  options: DetectOptions;
  /** The part of a cut's progress that this pass covers, from 0 to 1. */
  span: [from: number, to: number];
}

const CAREFUL = { fastMode: false, maxDetectedFaces: 8 };
const FIRST_PASS: Pass = {
  number: 1,
  width: 640,
  options: { fastMode: true, maxDetectedFaces: 4 },
  span: [0, 0.8],
};
export const CAREFUL_PASS: Pass = { number: 2, width: 640, options: CAREFUL, span: [0.8, 0.9] };
const LAST_PASS: Pass = { number: 2, width: 1280, options: CAREFUL, span: [0.9, 0.97] };
export const CROWD_PASS: Pass = {
  number: 2,
  width: 960,
  options: { fastMode: false, maxDetectedFaces: 16, tiles: CROWD_TILES },
  span: [0, 0.97],
};

/** Results of earlier searches of a source: the samples of each piece, and the scene changes of each cut. */
interface CrowdMemo {
  get(key: string): unknown;
  set(key: string, value: FaceSample[] | SourceSeconds[]): unknown;
}

export interface TrackRun<Cut extends Piece> extends TrackWishes {
  segments: readonly Cut[];
  grab(piece: Piece, width: number, signal: AbortSignal): Promise<Buffer[]>;
  grabRun(pieces: Piece[], width: number, scenes: boolean, signal: AbortSignal): Promise<RunFrames | null>;
  scenes(cut: Piece, signal: AbortSignal): Promise<SourceSeconds[]>;
  detect: FaceDetector['detect'];
  resetDetector(): void;
  onProgress(progress: Pick<FaceProgress, 'index' | 'pass'> & { share: number }): void;
  signal: AbortSignal;
  isOverTime(): boolean;
  memo: CrowdMemo;
  runParallel: number;
}

export interface CutTrackResult {
  record: Omit<FaceTrackRecord, 'range' | 'people'>;
  face: FaceSummary | null;
  /** Used to find the two people of a whole clip. */
  samples: FaceSample[];
  aspect: number;
}

/** `scenes` is only present when every piece has its own scene changes. */
type Searched = SampledCut & { scenes?: SourceSeconds[] };

export class NoDetector extends Error {}

export const limitsOf = (pass: 1 | 2) => (pass === 2 ? SMALL_FACE_LIMITS : PEOPLE_LIMITS);
const withFace = ({ samples }: SampledCut) => samples.filter(({ faces }) => faces.length > 0).length;
const keyOf = (kind: string, { sourceStart, sourceEnd }: Piece) =>
  [kind, roundTo(sourceStart, 3), roundTo(sourceEnd, 3)].join('|');

/** Prevents an unhandled rejection when nothing waits for the result any more. */
function started<Result>(work: Promise<Result>): Promise<Result> {
  work.catch(() => {});
  return work;
}

/** Rejects with `NoDetector`, or with a `TimeLimitError` when the detector hangs. */
export async function detectWatched(
  detector: Pick<FaceDetector, 'detect'>,
  jpegs: Buffer[],
  { pairs, ...options }: DetectOptions = {},
  signal?: AbortSignal,
): Promise<FaceSample[]> {
  const samples: FaceSample[] = [];
  for (let from = 0; from < jpegs.length; from += DETECT_FRAMES) {
    const to = from + DETECT_FRAMES;
    const found = await withTimeLimit(DETECT_TIMEOUT_MS, signal, (limit) =>
      unlessAborted(
        detector.detect(jpegs.slice(from, to), { ...options, pairs: pairs?.slice(from, to) }),
        limit,
      ),
    );
    if (!found) throw new NoDetector();
    samples.push(...found);
  }
  return samples;
}

function resultOf(
  sampled: SampledCut,
  pass: Pass,
  scenes: SourceSeconds[],
  complete: boolean,
  wishes: TrackWishes,
): CutTrackResult {
  const { samples } = sampled;
  const aspect = aspectOf(samples) ?? DEFAULT_SOURCE_ASPECT;
  const limits = limitsOf(pass.number);
  const shots = shotsIn(sampled, scenes);
  // A frame shows what comes up to half a step later. Just before a change of the camera, that is the next shot.
  const timeOf = (time: SourceSeconds) =>
    shots.find((shot) => shot > time && shot - time < 0.5 / TRACK_FPS) ?? time;
  const cut = { ...sampled, times: sampled.times.map(timeOf) };
  const { rows, gaps, followed } = buildTrack(cut, wishes.follow);
  const crowd = summarizeCrowd(samples, aspect, limits, wishes.pair);
  const people = buildPeopleTrack(cut, crowd, { minFace: limits.minFace, everyRow: wishes.mouth === true });
  return {
    record: {
      faceTrack: rows,
      faceTrackGaps: gaps,
      faceTrackPeople: people?.rows ?? null,
      faceTrackPeopleGaps: people?.gaps ?? null,
      shots,
      pass: pass.number,
      passWidth: pass.width,
      complete,
      ...(wishes.follow && { follow: followed ? 'picked' : 'largest' }),
    },
    face: followed ? summaryOf(rows.map(faceOfRow), aspect) : summarizeFaces(samples, aspect),
    samples,
    aspect,
  };
}

/** Returns the cuts that were completed, however the run ended. Rejects only with `NoDetector`. */
export async function runTrack<Cut extends Piece>(run: TrackRun<Cut>): Promise<Map<Cut, CutTrackResult>> {
  const { segments, mouth, crowd } = run;
  // This controller also stops work that was started in advance and isn't needed any more.
  const hand = new AbortController();
  const { signal } = hand;
  const stop = () => hand.abort();
  run.signal.addEventListener('abort', stop);
  // Stored results can't be used when mouths are measured, because they don't include them.
  const memo = crowd && !mouth ? run.memo : undefined;
  const knownSamples = (piece: Piece) => memo?.get(keyOf('faces', piece)) as FaceSample[] | undefined;
  const knownScenes = (cut: Piece) => memo?.get(keyOf('scenes', cut)) as SourceSeconds[] | undefined;
  const runs =
    memo &&
    createGrabRuns(segments, {
      isPieceKnown: (piece) => Boolean(knownSamples(piece)),
      areScenesKnown: (cut) => Boolean(knownScenes(cut)),
      grabRun: (pieces, scenes) => run.grabRun(pieces, CROWD_PASS.width, scenes, signal),
      parallel: run.runParallel,
    });
  let stalls = 0;

  /** Decoding is the slowest step, so the first search also finds the scene changes. */
  async function grab(
    cut: Cut,
    piece: Piece,
    pass: Pass,
  ): Promise<{ jpegs: Buffer[]; scenes?: SourceSeconds[] }> {
    const sourceEnd = Math.min(cut.sourceEnd, piece.sourceEnd + SCENE_OVERLAP);
    const both =
      pass === FIRST_PASS && (await run.grabRun([{ ...piece, sourceEnd }], pass.width, true, signal));
    if (both) return { jpegs: both.pieces[0]!, scenes: both.scenes };
    return { jpegs: (await runs?.takeFrames(cut, piece)) ?? (await run.grab(piece, pass.width, signal)) };
  }

  async function framesOf(cut: Cut, piece: Piece, pass: Pass) {
    const known = knownSamples(piece);
    if (known) return { known };
    const later = {
      sourceStart: piece.sourceStart + MOUTH_OFFSET,
      sourceEnd: piece.sourceEnd + MOUTH_OFFSET,
    };
    const [{ jpegs, scenes }, pairs] = await Promise.all([
      grab(cut, piece, pass),
      mouth ? run.grab(later, pass.width, signal) : undefined,
    ]);
    return { jpegs, pairs, scenes };
  }

  /** "stalled" means that the detector didn't answer and was replaced. */
  async function search(cut: Cut, index: number, pass: Pass): Promise<Searched | 'stalled' | 'failed'> {
    const found: Searched = { samples: [], times: [], from: cut.sourceStart, to: cut.sourceEnd, scenes: [] };
    const pieces = piecesOf(cut);
    const [low, high] = pass.span;
    const report = (done: number) =>
      run.onProgress({ index, pass: pass.number, share: low + ((high - low) * done) / pieces.length });
    try {
      let coming = framesOf(cut, pieces[0]!, pass);
      for (const [place, piece] of pieces.entries()) {
        report(place);
        const { known, jpegs = [], pairs, scenes } = await coming;
        // The next piece is decoded while this one is searched.
        if (pieces[place + 1]) coming = started(framesOf(cut, pieces[place + 1]!, pass));
        const times = trackSampleTimes(piece.sourceStart, piece.sourceEnd);
        const samples =
          known ??
          (await detectWatched(run, jpegs.slice(0, times.length), { ...pass.options, pairs }, signal));
        if (!known && samples.some(wasRead)) memo?.set(keyOf('faces', piece), samples);
        found.scenes = scenes && found.scenes?.concat(scenes);
        found.samples.push(...samples);
        found.times.push(...times.slice(0, samples.length));
      }
    } catch (error) {
      if (error instanceof NoDetector) throw error;
      if (!(error instanceof TimeLimitError)) return 'failed';
      stalls++;
      run.resetDetector();
      return 'stalled';
    }
    report(pieces.length);
    return found;
  }

  async function scenesOf(cut: Cut): Promise<SourceSeconds[]> {
    const scenes = knownScenes(cut) ?? (await runs?.scenes(cut)) ?? (await run.scenes(cut, signal));
    memo?.set(keyOf('scenes', cut), scenes);
    return scenes;
  }

  async function trackCut(cut: Cut, index: number): Promise<CutTrackResult | 'skipped' | 'failed'> {
    const searchScenes = () => scenesOf(cut).catch(() => null);
    const besideCrowd = crowd ? searchScenes() : undefined;
    let pass = crowd ? CROWD_PASS : FIRST_PASS;
    let found = await search(cut, index, pass);
    if (found === 'failed') return found;
    if (found === 'stalled') return 'skipped';
    const searchingScenes = besideCrowd ?? found.scenes ?? searchScenes();
    const needsCare = ({ samples }: SampledCut, faces: number) =>
      !crowd && faces / samples.length < SECOND_PASS_BELOW;
    let isWhole = true;
    let hasTried = crowd;
    for (const careful of [CAREFUL_PASS, LAST_PASS]) {
      if (!isWhole || !needsCare(found, withFace(found))) break;
      const again = run.signal.aborted ? 'failed' : await search(cut, index, careful);
      hasTried = true;
      if (typeof again === 'string') isWhole = false;
      else if (withFace(again) > withFace(found)) [found, pass] = [again, careful];
    }
    // When nothing in a cut could be read, for example after the end of a truncated file, the cut is skipped and not
    // treated as one without a face.
    if (!found.samples.some(wasRead)) return 'skipped';
    run.onProgress(hasTried ? { index, pass: 2, share: 0.97 } : { index, pass: 1, share: 0.9 });
    const scenes = await searchingScenes;
    return resultOf(found, pass, scenes ?? [], isWhole && scenes !== null && !run.signal.aborted, run);
  }

  const results = new Map<Cut, CutTrackResult>();
  try {
    for (const [index, cut] of segments.entries()) {
      if (run.signal.aborted || run.isOverTime() || stalls >= MAX_STALLS) break;
      const result = await trackCut(cut, index);
      if (result === 'failed') break;
      if (result !== 'skipped') results.set(cut, result);
    }
    return results;
  } finally {
    run.signal.removeEventListener('abort', stop);
    stop();
  }
}
