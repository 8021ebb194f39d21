/*
 * Answers requests to track faces in the cuts of a project's video. A request is cleaned first,
 * then cuts with a stored result are taken from a cache, and the others go through
 * `heavyFinderTurn` to `runTrack`, which gets the frame grabber and a new detector as callbacks.
 * Both kinds of results are merged into one answer for the clip. Two stores outlive a request: one
 * holds complete results per cut and wishes, the other holds samples and scene changes that crowd
 * searches with different wishes can reuse.
 */
import { stat } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import type { Handler } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { unlessAborted } from '#kit/time-limit.ts';
import { roundTo } from '#shared/numbers.ts';
import { normalizeRotate } from '#shared/orientation.ts';
import { asRecord } from '#shared/record.ts';
import { type Piece, unrotatedSamples } from '../detect/face-frames.ts';
import { manyFacesSeen, SMALL_FACE_LIMITS, summarizeCrowd } from '../framing/face-summary.ts';
import type { TrackedFaces, TrackWishes } from '../requests.ts';
import { cleanSeed, peopleIn, TRACK_FPS } from './face-follow.ts';
import {
  CROWD_PEOPLE_MAX,
  cleanCuts,
  type FaceServices,
  failedWith,
  forProject,
  grabTimeoutMs,
} from './face-requests.ts';
import {
  type CutTrackResult,
  limitsOf,
  NoDetector,
  runTrack,
  TRACK_TIMEOUT_MS,
  type TrackRun,
} from './track-run.ts';

const FACE_TRACK_CACHE_MAX = 64;
const CROWD_MEMO_MAX = 4000;

type Cut = Piece & { id: string };

function cleanWishes({ mouth, crowd, follow, pair }: Record<string, unknown>): TrackWishes {
  // An invalid seed is dropped by `flatMap`. A pair with one bad entry then has length 1 and is
  // ignored as a whole.
  const seeds = Array.isArray(pair) && pair.length === 2 ? pair.flatMap((seed) => cleanSeed(seed) ?? []) : [];
  return {
    mouth: mouth === true,
    crowd: crowd === true,
    follow: cleanSeed(follow) ?? undefined,
    pair: seeds.length === 2 ? seeds : undefined,
  };
}

/** Combines the results of all cuts. */
function clipFaces(results: Map<Cut, CutTrackResult>, { crowd, pair }: TrackWishes) {
  const found: Pick<TrackedFaces, 'faces' | 'tracks' | 'many'> = { faces: {}, tracks: {}, many: false };
  const all = [...results].flatMap(([{ id, sourceStart, sourceEnd }, { record, face, samples }]) => {
    const { minFace } = limitsOf(record.pass);
    const people =
      crowd && peopleIn(samples, null, { minFace: SMALL_FACE_LIMITS.minFace, max: CROWD_PEOPLE_MAX });
    found.faces[id] = face;
    found.tracks[id] = {
      ...record,
      ...(people && { people: people.map(({ cx, cy, h, seen }) => ({ cx, cy, h, seen })) }),
      range: [sourceStart, sourceEnd],
    };
    found.many ||= manyFacesSeen(samples, minFace);
    // Each cut is filtered by the limit of its own pass here, because the limits below are shared:
    // a single cut with pass 2 switches them for the whole clip.
    return samples.map(({ faces }) => ({ faces: faces.filter(({ h }) => h >= minFace) }));
  });
  const cuts = [...results.values()];
  const limits = limitsOf(cuts.some(({ record }) => record.pass === 2) ? 2 : 1);
  return { ...found, people: summarizeCrowd(all, cuts.at(-1)?.aspect, limits, pair).people };
}

export function createTrackRequest(services: FaceServices): Handler<'qx:shorts:faces:track'> {
  const { grabber, heavyFinderTurn, analyzingFaceIds, faceTrackControllers } = services;
  const faceTrackCache = new RecentMap<string, CutTrackResult>(FACE_TRACK_CACHE_MAX);
  const crowdMemo = new RecentMap<string, unknown>(CROWD_MEMO_MAX);

  type Job = TrackWishes & Pick<TrackRun<Cut>, 'segments' | 'signal' | 'onProgress'>;

  async function trackInTurn(videoPath: string, rotate: number, sourceKey: string, job: Job) {
    const detector = services.newFaceDetector(job.crowd ? 'crowd' : 'track');
    // Time spent before `heavyFinderTurn` calls the job doesn't count, because the deadline is
    // only set here.
    const deadline = Date.now() + TRACK_TIMEOUT_MS;
    const rangeOf = ({ sourceStart, sourceEnd }: Piece) => ({
      videoPath,
      start: sourceStart,
      end: sourceEnd,
    });
    try {
      if (!(await unlessAborted(detector.available(), job.signal))) throw new NoDetector();
      return await runTrack({
        ...job,
        grab: (piece, width, signal) =>
          grabber.frames(
            { ...rangeOf(piece), width, fps: TRACK_FPS, rotate },
            { signal, timeoutMs: grabTimeoutMs(piece.sourceStart, piece.sourceEnd) },
          ),
        grabRun: (pieces, width, scenes, signal) =>
          grabber.run(
            { videoPath, pieces, width, fps: TRACK_FPS, rotate, scenes },
            { signal, timeoutMs: grabTimeoutMs(pieces[0]!.sourceStart, pieces.at(-1)!.sourceEnd) },
          ),
        scenes: (cut, signal) =>
          grabber.scenes(rangeOf(cut), { signal, timeoutMs: grabTimeoutMs(cut.sourceStart, cut.sourceEnd) }),
        async detect(jpegs, options) {
          const samples = await detector.detect(jpegs, options);
          // A missing result is passed on as it is, since `detectWatched` turns it into
          // `NoDetector`.
          return samples && unrotatedSamples(samples, rotate);
        },
        resetDetector: detector.dispose,
        isOverTime: () => Date.now() > deadline,
        memo: {
          // The keys from `runTrack` contain only a kind and a time range. The prefix keeps files,
          // their states and rotations apart.
          get: (key) => crowdMemo.get(`${sourceKey}|${key}`),
          set: (key, value) => crowdMemo.set(`${sourceKey}|${key}`, value),
        },
        runParallel: availableParallelism() >= 4 ? 2 : 1,
      });
    } finally {
      detector.dispose();
    }
  }

  return (event, payload) =>
    forProject(services, payload, { busyIds: analyzingFaceIds }, async ({ projectId, videoPath }) => {
      const asked = asRecord(payload)!;
      const [cuts, wishes, rotate] = [
        cleanCuts(asked.segments),
        cleanWishes(asked),
        normalizeRotate(asked.rotate),
      ];
      const begun = Date.now();
      const hand = new AbortController();
      const { signal } = hand;
      faceTrackControllers.set(projectId, hand);
      try {
        const { size, mtimeMs } = await stat(videoPath);
        // A change of the file's size or modification time gives another key, so results for the
        // earlier content are no longer found.
        const sourceKey = [videoPath, size, Math.round(mtimeMs), rotate].join('|');
        // The wishes belong to the key because the rows and summaries depend on them.
        // `cleanWishes` builds its fields in a fixed order, so the order in which the payload
        // lists them doesn't matter.
        const keyOf = (cut: Cut) =>
          [sourceKey, cut.sourceStart, cut.sourceEnd, JSON.stringify(wishes)].join('|');
        const results = new Map<Cut, CutTrackResult>();
        for (const cut of cuts) {
          const cached = faceTrackCache.get(keyOf(cut));
          if (cached) results.set(cut, cached);
        }

        const segments = cuts.filter((cut) => !results.has(cut));
        const onProgress: Job['onProgress'] = ({ index: fresh, pass, share }) => {
          // `runTrack` counts only the cuts it was given, so the cached ones are added as already
          // done. With 5 cuts of which 2 were cached, its cut 0 at share 0.5 has index 2 and the
          // ratio 2.5 / 5 = 0.5.
          const [index, count] = [cuts.length - segments.length + fresh, cuts.length];
          const ratio = roundTo((index + share) / count, 3);
          pushToAsker(event, 'qx:shorts:faces:progress', { projectId, index, count, pass, ratio });
        };
        const job = () =>
          trackInTurn(videoPath, rotate, sourceKey, { ...wishes, segments, signal, onProgress });
        const tracked =
          segments.length > 0 &&
          (await heavyFinderTurn.run(job, signal).catch((error) => {
            // After an abort, a rejection becomes `undefined`, and the cached cuts are still
            // returned with `cancelled` set. Other errors are passed on.
            if (!signal.aborted) throw error;
          }));
        for (const [cut, result] of tracked || []) {
          results.set(cut, result);
          // An incomplete result is used for this answer but not stored, so the next request
          // searches the cut again.
          if (result.record.complete) faceTrackCache.set(keyOf(cut), result);
        }

        const cancelled = signal.aborted;
        if (!cancelled && cuts.length > 0 && results.size === 0) return failedWith('timeout-or-ffmpeg');
        // Cuts that were skipped or never started have no result and count as incomplete. An empty
        // list of cuts isn't partial.
        const partial = !cancelled && !cuts.every((cut) => results.get(cut)?.record.complete);
        return {
          ok: true as const,
          ...clipFaces(results, wishes),
          cancelled,
          partial,
          elapsedMs: Date.now() - begun,
        };
      } finally {
        faceTrackControllers.delete(projectId);
      }
    });
}
