// Handles short examinations of a source: a few frames of each cut, the people in one cut, and which way is up.
import type { Handler } from '#bridge/contract.ts';
import { unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { normalizeRotate } from '#shared/orientation.ts';
import type { FaceSummary } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { DetectorKind } from '../detect/face-detectors.ts';
import { type FrameRange, unrotatedSamples } from '../detect/face-frames.ts';
import {
  aspectOf,
  type DetectOptions,
  type FaceDetector,
  type FaceSample,
  wasRead,
} from '../detect/face-sample.ts';
import { runUpright } from '../detect/upright-probe.ts';
import { SMALL_FACE_LIMITS, summarizeCrowd, summarizeFaces, summaryOf } from '../framing/face-summary.ts';
import type { PersonSpot, ShotPeople } from '../requests.ts';
import { distance, facesOf, heightRatio, peopleIn, TRACK_FPS } from './face-follow.ts';
import {
  CROWD_PEOPLE_MAX,
  cleanCuts,
  type FaceServices,
  failedWith,
  forProject,
  GRAB_TIMEOUT_MS,
  grabTimeoutMs,
} from './face-requests.ts';
import { trackSampleTimes } from './face-track.ts';
import { CAREFUL_PASS, CROWD_PASS, detectWatched, NoDetector } from './track-run.ts';

/** How long a request waits for its turn before it returns "busy". */
const SHORT_WAIT_MS = 10_000;
const LONGEST_WAIT_MS = 600_000;
const PEOPLE_LOOK_SECONDS = 20;
const PEOPLE_LOOK_FPS = 2;
const SHOT_SAMPLES = 3;
/** The camera often changes just before a cut ends. Who is seen then is searched in so many seconds beside the cut, too. */
const BESIDE_SECONDS = 0.5;
const UPRIGHT_GRAB = { timeoutMs: GRAB_TIMEOUT_MS, maxBytes: 8 * 1024 * 1024 };

const numberOr = (value: unknown, fallback: number) =>
  Number.isFinite(value) ? (value as number) : fallback;

export function createLookRequests(services: FaceServices) {
  const { grabber, heavyFinderTurn, analyzingFaceIds } = services;
  const uprightIds = new Set<string>();
  const glancingIds = new Set<string>();

  /** The detector exists only during the turn. A wait of 0 means no limit. */
  function inTurn<Answer>(
    kind: DetectorKind,
    waitMs: number,
    work: (detector: FaceDetector) => Promise<Answer>,
  ) {
    const patience = waitMs > 0 ? AbortSignal.timeout(Math.ceil(waitMs)) : undefined;
    let hasBegun = false;
    return heavyFinderTurn
      .run(() => {
        hasBegun = true;
        const detector = services.newFaceDetector(kind);
        return work(detector).finally(detector.dispose);
      }, patience)
      .catch((error): FailedAnswer => {
        if (hasBegun) throw error;
        return failed('busy');
      });
  }

  /** Has time limits, so that a hanging detector doesn't block others forever. */
  async function samplesOf(
    detector: FaceDetector,
    range: FrameRange,
    options?: DetectOptions,
  ): Promise<FaceSample[]> {
    const works = await withTimeLimit(GRAB_TIMEOUT_MS, undefined, (signal) =>
      unlessAborted(detector.available(), signal),
    );
    if (!works) throw new NoDetector();
    const jpegs = await grabber.frames(range, { timeoutMs: grabTimeoutMs(range.start, range.end) });
    return unrotatedSamples(await detectWatched(detector, jpegs, options), range.rotate);
  }

  /** Tells who is in each shot of a cut. Returns nothing when the camera doesn't change. */
  async function searchShots(
    detector: FaceDetector,
    cut: FrameRange,
    limits: { signal?: AbortSignal; timeoutMs: number },
  ): Promise<ShotPeople[]> {
    const pieces = [{ sourceStart: cut.start, sourceEnd: cut.end }];
    const frames = await grabber.run({ ...cut, pieces, fps: TRACK_FPS, scenes: 'shots' }, limits);
    if (!frames || frames.scenes.length === 0) return [];
    const {
      scenes,
      pieces: [jpegs = []],
    } = frames;
    const times = trackSampleTimes(cut.start, cut.end);
    const shots: ShotPeople[] = [];
    for (const [index, start] of [cut.start, ...scenes].entries()) {
      // A frame may show what comes half a step later.
      const end = (scenes[index] ?? cut.end) - 0.5 / TRACK_FPS;
      const own = jpegs.filter((_, at) => times[at]! >= start && times[at]! <= end);
      const picked = own.filter((_, at) => at % Math.ceil(own.length / SHOT_SAMPLES) === 0);
      if (picked.length === 0) continue;
      const samples = unrotatedSamples(await detectWatched(detector, picked, {}, limits.signal), cut.rotate);
      const aspect = aspectOf(samples);
      // A slide or a light may change while the camera stays. Then the speaker is still where he was.
      const before = shots.at(-1)?.face;
      const same = samples.flatMap((sample) =>
        facesOf(sample).filter(
          (face) => before && distance(face, before) <= before.h / 2 && heightRatio(face, before) < 1.2,
        ),
      );
      shots.push({
        start,
        face: same.length > 0 ? summaryOf(same, aspect) : summarizeFaces(samples, aspect),
        pair: summarizeCrowd(samples, aspect).people,
      });
    }
    return shots;
  }

  const analyze: Handler<'qx:shorts:faces:analyze'> = (_event, payload) => {
    const { segments, rotate, waitMs, givesWay } = asRecord(payload) ?? {};
    const busyIds = givesWay === true ? glancingIds : analyzingFaceIds;
    return forProject(services, payload, { busyIds }, ({ videoPath }) =>
      inTurn('look', Math.min(numberOr(waitMs, 0), LONGEST_WAIT_MS), async (detector) => {
        const wanted = givesWay === true ? heavyFinderTurn.wanted() : null;
        const faces: Record<string, FaceSummary | null> = {};
        const inPhotos: Record<string, FaceSummary | null> = {};
        const shots: Record<string, ShotPeople[]> = {};
        const all: FaceSample[] = [];
        const cuts = cleanCuts(segments);
        for (const { id, sourceStart: start, sourceEnd: end, cutEnd } of cuts) {
          if (wanted?.aborted) break;
          const cut = { videoPath, start, end, rotate: normalizeRotate(rotate) };
          const whole = { ...cut, end: cutEnd ?? end };
          const limits = { signal: wanted ?? undefined, timeoutMs: grabTimeoutMs(start, whole.end) };
          // Most cuts have one shot, which this tells while the frames are searched.
          const changes = cutEnd ? grabber.scenes(whole, limits, true).catch(() => []) : [];
          const samples = await samplesOf(detector, cut);
          const isOneShot = (await changes).length === 0;
          const around = {
            ...whole,
            start: Math.max(0, start - BESIDE_SECONDS),
            end: whole.end + BESIDE_SECONDS,
          };
          shots[id] = isOneShot ? [] : await searchShots(detector, around, limits).catch(() => []);
          if (wanted?.aborted) break;
          faces[id] = summarizeFaces(samples, aspectOf(samples));
          inPhotos[id] = summarizeFaces(samples, aspectOf(samples), { inPhoto: true });
          all.push(...samples);
        }
        if (all.length === 0 && wanted?.aborted) return failed('busy');
        if (cuts.length > 0 && !all.some(wasRead)) return failedWith('no-frames');
        const { people } = summarizeCrowd(all, aspectOf(all));
        return { ok: true as const, faces, inPhotos, people, shots };
      }),
    );
  };

  const people: Handler<'qx:shorts:faces:people'> = (_event, payload) => {
    const { crowd, thumbs } = payload ?? {};
    const [start, cutEnd] = [numberOr(payload?.start, -1), numberOr(payload?.end, -1)];
    const fault = !(start >= 0 && cutEnd > start) && 'invalid-range';
    const isCrowd = crowd === true;
    return forProject(services, payload, { busyIds: analyzingFaceIds, fault }, ({ videoPath }) =>
      inTurn(isCrowd ? 'crowd' : 'track', SHORT_WAIT_MS, async (detector) => {
        const { width, options } = isCrowd ? CROWD_PASS : CAREFUL_PASS;
        const [end, rotate] = [
          Math.min(cutEnd, start + PEOPLE_LOOK_SECONDS),
          normalizeRotate(payload?.rotate),
        ];
        const samples = await samplesOf(
          detector,
          { videoPath, start, end, width, fps: PEOPLE_LOOK_FPS, rotate },
          options,
        );
        if (!samples.some(wasRead)) return failedWith('no-frames');
        const limits = { minFace: SMALL_FACE_LIMITS.minFace, max: isCrowd ? CROWD_PEOPLE_MAX : undefined };
        const spots: PersonSpot[] = [];
        for (const { faces, ...spot } of peopleIn(
          samples,
          trackSampleTimes(start, end, PEOPLE_LOOK_FPS),
          limits,
        )) {
          const jpeg =
            thumbs !== false &&
            (await grabber.faceThumb({ videoPath, at: spot.at, box: spot, rotate }).catch(() => null));
          spots.push(
            jpeg && jpeg.length > 0
              ? { ...spot, thumb: `data:image/jpeg;base64,${jpeg.toString('base64')}` }
              : spot,
          );
        }
        return { ok: true as const, people: spots };
      }),
    );
  };

  const upright: Handler<'qx:shorts:faces:upright'> = (_event, payload) => {
    const duration = numberOr(payload?.durationSeconds, 0);
    const fault = duration <= 0 && 'invalid-duration';
    return forProject(services, payload, { busyIds: uprightIds, fault }, async ({ videoPath }) => {
      // A search that gives way would stop for it, and the two could stop each other again and again.
      if (!heavyFinderTurn.idle()) return failed('busy');
      return inTurn('probe', 0, (detector) =>
        runUpright({
          duration,
          giveWay: heavyFinderTurn.wanted(),
          detector,
          grab: async (start, rotate, signal) =>
            (
              await grabber.frames(
                { videoPath, start, end: start + 0.5, fps: 2, rotate },
                { ...UPRIGHT_GRAB, signal },
              )
            )[0],
        }),
      );
    });
  };

  return { analyze, people, upright };
}
