// Chooses the detector for a job: the first one that really works on this machine.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type DownloadOptions, downloadModel, getModelState } from '#kit/models/model-store.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import FACE_MODEL from './face-model.json' with { type: 'json' };
import type { FaceDetector } from './face-sample.ts';

/**
 * "probe" is for work that the user didn't request. It downloads nothing, and starts no browser that is probably
 * useless. "look" and "picture" only keep texts and frames off faces, so without a model a person's outline is enough.
 * "picture" otherwise equals "probe".
 */
export type DetectorKind = 'crowd' | 'track' | 'probe' | 'look' | 'picture';
export type NewFaceDetector = (kind?: DetectorKind) => FaceDetector;

const FETCH_TIMEOUT_MS = 15_000;

/** Thrown when there is no detector but the user can do something about it. */
export class NoFaceModel extends Error {
  readonly reason: 'no-model' | 'insufficient-disk';

  constructor(reason: NoFaceModel['reason']) {
    super(reason);
    this.reason = reason;
  }
}

export interface DetectorServices extends Pick<DownloadOptions, 'fetchImpl' | 'measureFreeBytes'> {
  platform: NodeJS.Platform;
  /** Path of another copy of the model. The usual one is then never downloaded. */
  ownModelPath?: string;
  /** Folders in which the model may have shipped, and the folder to which it is downloaded otherwise. */
  shippedDirs: readonly string[];
  modelsDir: string;
  newPageDetector(): FaceDetector;
  newModelDetector(modelPath: string): FaceDetector;
  /** `kind` tells whether the caller already has its turn among the heavy finders, as a "look" does. */
  newOutlineDetector?(kind: 'look' | 'picture'): FaceDetector;
}

export function createFaceDetectors(services: DetectorServices): NewFaceDetector {
  const { platform, ownModelPath, shippedDirs, modelsDir, fetchImpl, measureFreeBytes } = services;
  const place = { manifest: FACE_MODEL, dir: modelsDir };
  let fetching: Promise<string> | null = null;

  async function fetchModel(signal: AbortSignal): Promise<string> {
    const answer = await downloadModel({ ...place, signal, fetchImpl, measureFreeBytes }).catch(() => null);
    if (answer?.ok) return answer.path;
    throw new NoFaceModel(answer?.reason === 'insufficient-disk' ? 'insufficient-disk' : 'no-model');
  }

  async function findModel(mayFetch: boolean): Promise<string> {
    if (ownModelPath && !existsSync(ownModelPath)) throw new NoFaceModel('no-model');
    const shipped = ownModelPath || shippedDirs.map((dir) => join(dir, FACE_MODEL.fileName)).find(existsSync);
    if (shipped) return shipped;
    const { status, path } = await getModelState(place);
    if (status === 'ready') return path;
    if (!mayFetch) throw new NoFaceModel('no-model');
    fetching ??= withTimeLimit(FETCH_TIMEOUT_MS, undefined, fetchModel).finally(() => {
      fetching = null;
    });
    return fetching.catch((error) => {
      throw error instanceof NoFaceModel ? error : new NoFaceModel('no-model');
    });
  }

  function candidatesFor(kind?: DetectorKind) {
    const isProbe = kind === 'probe' || kind === 'picture';
    const { newOutlineDetector } = services;
    const page = async () => services.newPageDetector();
    const model = async () => services.newModelDetector(await findModel(!isProbe));
    const outline =
      newOutlineDetector && (kind === 'look' || kind === 'picture')
        ? [async () => newOutlineDetector(kind)]
        : [];
    if (platform === 'darwin' && kind !== 'crowd') return [page, model, ...outline];
    return [model, ...(isProbe ? [] : [page]), ...outline];
  }

  return (kind) => {
    /** One use of a detector, from its first call to `dispose`. */
    type Use = { open?: FaceDetector; chosen?: Promise<FaceDetector | null> };
    let current: Use = {};

    /** When no detector works, it throws the error that kept the first one from being tried. */
    async function choose(use: Use): Promise<FaceDetector | null> {
      const failures: unknown[] = [];
      for (const make of candidatesFor(kind)) {
        try {
          const detector = await make();
          if (use !== current) return null;
          use.open = detector;
          if (await detector.available()) return detector;
        } catch (error) {
          failures.push(error);
        }
        use.open?.dispose();
      }
      if (failures.length > 0) throw failures[0];
      return null;
    }
    const chosen = () => (current.chosen ??= choose(current));

    return {
      detect: async (jpegs, options) => (await chosen())?.detect(jpegs, options) ?? null,
      available: async () => (await chosen()) !== null,
      dispose() {
        current.open?.dispose();
        current = {};
      },
    };
  };
}
