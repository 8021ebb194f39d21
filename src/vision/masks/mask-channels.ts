/** Handles the page's requests for masks: making them, listing them, and reading the same files that the film uses. */

import { readFile } from 'node:fs/promises';
import type { RegisterHandle } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import { type MakerServices, makePersonMasksInTurn } from './make-masks.ts';
import { readPersonMaskMetas } from './mask-files.ts';
import type { MakeAnswer, MaskCut } from './mask-requests.ts';
import { coverFor, hasFrameTimes, maskBytesMax } from './person-mask.ts';
import type { PersonSegmenter } from './person-segmenter.ts';

/**
 * Applied before the segments are checked, so invalid entries count towards it and later ones are
 * ignored.
 */
const PERSON_MASK_SEGMENTS_MAX = 5000;

/**
 * Waits for its turn among the heavy detections, so it must not be called inside one. Throws when it is stopped while
 * waiting.
 */
export type WithPersonSegmenter = <Result>(
  work: (segmenter: Pick<PersonSegmenter, 'segment'>) => Promise<Result>,
  signal?: AbortSignal,
) => Promise<Result>;

/**
 * What the handlers need besides the services of the making itself, which receives this same
 * object.
 */
interface MaskServices extends MakerServices {
  isTimelineSourceAllowed(projectId: string, videoPath: string): Promise<boolean>;
  fingerprintFile(path: string): Promise<string>;
  maskDirOf(projectId: string): string;
  withPersonSegmenter: WithPersonSegmenter;
  /** Projects whose masks are being made or are waiting. */
  personMaskControllers: Map<string, AbortController>;
  jobBoard: Pick<JobBoard, 'track' | 'progress'>;
}

/**
 * `Number.isFinite` converts nothing, so null, undefined and numeric strings fail. A range of zero
 * length fails too.
 */
const isRange = (start: unknown, end: unknown) =>
  Number.isFinite(start) && Number.isFinite(end) && (end as number) > (start as number);

/**
 * Drops invalid entries silently. They get no key in `ready`, unlike a valid cut without a mask,
 * which is listed as false.
 */
function personMaskSegments(segments: unknown): MaskCut[] {
  return (Array.isArray(segments) ? segments : []).slice(0, PERSON_MASK_SEGMENTS_MAX).filter((cut) => {
    const { id, start, end } = asRecord(cut) ?? {};
    return isValidId(id) && isRange(start, end) && (start as number) >= 0;
  });
}

export function registerMaskChannels(handle: RegisterHandle, services: MaskServices): void {
  const { personMaskControllers: hands, jobBoard } = services;

  // Checks what make, status and read have in common, and returns either a failed answer or the
  // context. The id is checked first, because the mask folder is derived from it. A source that
  // cannot be fingerprinted counts as an invalid path.
  async function personMaskContext(payload: unknown) {
    const { projectId, videoPath } = asRecord(payload) ?? {};
    if (!isValidId(projectId)) return failed('invalid-id');
    if (typeof videoPath !== 'string' || !videoPath) return failed('invalid-path');
    if (!(await services.isTimelineSourceAllowed(projectId, videoPath))) return failed('invalid-path');
    if (!services.projectFileExists(projectId)) return failed('invalid-id');
    const fingerprint = await services.fingerprintFile(videoPath).catch(() => null);
    if (!fingerprint) return failed('invalid-path');
    return { ok: true as const, projectId, videoPath, fingerprint, dir: services.maskDirOf(projectId) };
  }

  handle('qx:shorts:person-mask:make', async (event, payload) => {
    const context = await personMaskContext(payload);
    if (!context.ok) return context;
    const { projectId } = context;
    // Nothing is awaited between this check and the `set` below, so two requests for one project
    // cannot both get through. Makes for other projects are accepted and wait for their turn.
    if (hands.has(projectId)) return failed('busy');
    const hand = new AbortController();
    hands.set(projectId, hand);
    const cuts = personMaskSegments(payload?.segments);
    const count = cuts.length;
    const began = Date.now();

    const make = (job: string) =>
      services.withPersonSegmenter(async (segmenter) => {
        // Runs only once the segmenter is granted; until then the job is shown as waiting.
        jobBoard.progress(job, { started: true });
        // Every cut weighs the same, whatever its length. With 4 cuts, an `index` of 2 and an
        // `ofCut` of 0.5 give a ratio of 0.625 and 62.5 percent.
        const onProgress = (index: number, ofCut: number) => {
          const ratio = (index + ofCut) / count;
          jobBoard.progress(job, { percent: 100 * ratio });
          pushToAsker(event, 'qx:shorts:person-mask:progress', {
            projectId,
            index,
            count,
            ratio: roundTo(ratio, 3),
          });
        };
        return makePersonMasksInTurn(services, { ...context, cuts, segmenter, hand, began, onProgress });
      }, hand.signal);
    // Turns a rejection into an answer. After a stop, any error counts as the cancellation, and
    // all cuts are listed as false without a look into the folder. This is how a make ends that
    // was stopped while waiting.
    const answerFor = (error: Error): MakeAnswer => {
      if (!hand.signal.aborted) return { ...failed('failed'), detail: error.message.slice(0, 200) };
      const ready = Object.fromEntries(cuts.map(({ id }) => [id, false]));
      return { ok: true, ready, cancelled: true, elapsedMs: Date.now() - began };
    };
    // The `catch` is inside the tracked function, so the job board gets an answer instead of a
    // rejection. The `finally` is outside, so the project is released however the job ends;
    // otherwise it would stay busy.
    return jobBoard
      .track({ kind: 'person', projectId, waiting: true }, (job) => make(job).catch(answerFor))
      .finally(() => hands.delete(projectId));
  });

  // Only signals the stop and answers at once. The project stays busy until its make has ended, so
  // a new make sent right away may still be refused.
  handle('qx:shorts:person-mask:cancel', (_event, payload) => {
    const hand = hands.get(payload?.projectId as string);
    hand?.abort();
    return hand ? { ok: true } : { ok: false };
  });

  handle('qx:shorts:person-mask:status', async (_event, payload) => {
    const context = await personMaskContext(payload);
    if (!context.ok) return context;
    const masks = await readPersonMaskMetas(context.dir);
    // Tests the cut itself and not its widened range, so any mask of this source that spans the
    // cut will do.
    const isReady = ({ start, end }: MaskCut) => coverFor(masks, context.fingerprint, start, end) !== null;
    const cuts = personMaskSegments(payload?.segments);
    return { ok: true, ready: Object.fromEntries(cuts.map((cut) => [cut.id, isReady(cut)])) };
  });

  handle('qx:shorts:person-mask:read', async (_event, payload) => {
    const context = await personMaskContext(payload);
    if (!context.ok) return context;
    const { start, end } = payload as MaskCut;
    if (!isRange(start, end)) return failed('invalid-range');
    const mask = coverFor(await readPersonMaskMetas(context.dir), context.fingerprint, start, end);
    if (!mask) return failed('missing');
    // Takes out what concerns only the file on disk, so that its path does not reach the page, and
    // sets the frame times aside.
    const { stem, path, fileBytes, mtimeMs, tb, t0, ticks, ...head } = mask;
    // The size is known from the listing, so a file that is too big is refused before it is
    // loaded.
    if (fileBytes > maskBytesMax(mask.end - mask.start, mask.fps)) return failed('too-big');
    // The mask may have been removed since it was listed, which then counts as missing.
    const bytes = await readFile(path).catch(() => null);
    if (!bytes) return failed('missing');
    // Frame times are sent as a complete set or not at all.
    return { ok: true, meta: hasFrameTimes(mask) ? { ...head, tb, t0, ticks } : head, bytes };
  });
}
