// Manages the cutouts in the core. One runs at a time, each in its own worker, and each photo is processed only once.

import { join } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';
import { getModelState, isMemorySufficient, type ModelManifest } from '#kit/models/model-store.ts';
import { askWorkerOnce } from '#kit/process/ask-worker-once.ts';
import { sweepFolder } from '#kit/prune-folder.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Fields } from '../field-checks.ts';
import { fileProblem, readJson, writeAtomic } from '../own-files.ts';
import { fitsSide, pngSizeOfFile } from '../picture-bytes.ts';
import type { CutoutAnswer, CutoutProgress, PersonBox } from '../requests.ts';
import { isBasePhotoId, MAX_SIDE } from '../thumb-limits.ts';
import type { CutoutJob } from './cutout-image.ts';
import { ensureCutoutModel } from './cutout-models.ts';

/** Increasing this number makes every photo be processed again when it is next requested. */
const CUTOUT_VERSION = 2;
const CUTOUT_TIMEOUT_MS = 60_000;

export interface CutoutServices {
  photosDir: string;
  modelDir: string;
  manifest(): ModelManifest;
  ffmpegPath(): string;
  workerPath: string;
  totalMemoryBytes: number;
  /** False where no model can run. Nothing is downloaded in that case. */
  hasModelRuntime: boolean;
  cutoutTimeoutMs?: number;
}

type Send = (progress: CutoutProgress) => void;

const boxOk = (box: unknown): box is PersonBox =>
  ['x', 'y', 'width', 'height'].every((side) => Number.isFinite(asRecord(box)?.[side]));

export function createCutouts(services: CutoutServices) {
  const { photosDir, modelDir, manifest, cutoutTimeoutMs = CUTOUT_TIMEOUT_MS } = services;
  const fileOf = (id: string, ending: string) => join(photosDir, id + ending);
  let cutting: { id: string; stop: AbortController } | null = null;

  /** Returns the answer for a stored box. Null means a photo without a person. Returns undefined for an invalid box. */
  async function answerOf(id: string, box: unknown): Promise<CutoutAnswer | undefined> {
    if (box === null) return failed('empty');
    if (boxOk(box) && (await fileExists(fileOf(id, '.cut.png')))) return { ok: true, id: `${id}.cut`, box };
  }

  /** Returns undefined after a failure. */
  async function runWorker(id: string, job: CutoutJob, stop: AbortController): Promise<unknown> {
    const limit = setTimeout(() => stop.abort(), cutoutTimeoutMs);
    try {
      return (await askWorkerOnce<{ box: unknown }>(services.workerPath, job, { signal: stop.signal })).box;
    } catch {
      // Removes the unfinished picture, whose name contains the id of the ended process.
      await sweepFolder(photosDir, new RegExp(`^\\.${id}\\.cut\\..*\\.tmp\\.png$`), Number.POSITIVE_INFINITY);
    } finally {
      clearTimeout(limit);
    }
  }

  async function cut(id: string, size: Size, stop: AbortController, send: Send): Promise<CutoutAnswer> {
    const { signal } = stop;
    const fetched = await ensureCutoutModel({
      manifest: manifest(),
      dir: modelDir,
      signal,
      onProgress: ({ receivedBytes, totalBytes }) =>
        send({ phase: 'model', ratio: totalBytes > 0 ? Math.min(1, receivedBytes / totalBytes) : 0 }),
    });
    if (!fetched.ok) return { ok: false, reason: 'model', modelReason: fetched.reason };
    if (signal.aborted) return failed('failed');
    send({ phase: 'cutout', ratio: 0 });
    const [inPath, outPath] = [fileOf(id, '.png'), fileOf(id, '.cut.png')];
    const job = {
      ffmpegPath: services.ffmpegPath(),
      inPath,
      outPath,
      modelPath: fetched.path,
      ...size,
    };
    const box = await runWorker(id, job, stop);
    const answer = await answerOf(id, box);
    if (!answer) return failed('failed');
    await writeAtomic(fileOf(id, '.cut.json'), JSON.stringify({ v: CUTOUT_VERSION, box })).catch(() => {});
    send({ phase: 'cutout', ratio: 1 });
    return answer;
  }

  return {
    /** Returns the id of the photo that is being processed. */
    photoId: () => cutting?.id ?? null,
    cancel: () => cutting?.stop.abort(),

    async cutout({ id }: Fields, send: Send): Promise<CutoutAnswer> {
      if (!isBasePhotoId(id)) return failed('invalid');
      const problem = await fileProblem(fileOf(id, '.png'));
      if (problem) return failed(problem);
      const size = await pngSizeOfFile(fileOf(id, '.png')).catch(() => undefined);
      if (size === undefined) return failed('missing');
      if (!fitsSide(size, MAX_SIDE)) return failed('invalid');

      const { v, box } = asRecord((await readJson(fileOf(id, '.cut.json'))).value) ?? {};
      const earlier = await answerOf(id, box);
      if (earlier && v === CUTOUT_VERSION) return earlier;
      if (cutting) return failed('busy');
      // The cutout of an older version is used when no new one can be made.
      const stale = earlier?.ok ? earlier : null;
      if (!services.hasModelRuntime) return stale ?? failed('unsupported');
      if (!isMemorySufficient(manifest(), services.totalMemoryBytes)) return stale ?? failed('memory');

      cutting = { id, stop: new AbortController() };
      try {
        const answer = await cut(id, size, cutting.stop, send);
        return answer.ok || answer.reason === 'empty' ? answer : (stale ?? answer);
      } finally {
        cutting = null;
      }
    },

    async model({ action }: Fields) {
      if (action !== 'status') return failed('invalid');
      const found = await getModelState({ manifest: manifest(), dir: modelDir }).catch(() => null);
      return { ok: true, state: found?.status ?? 'missing', sizeBytes: manifest().sizeBytes } as const;
    },
  };
}
