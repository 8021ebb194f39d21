// The model that finds the person in a photo, and its download.
import { createJoinedWork } from '#kit/joined-work.ts';
import {
  type DownloadAnswer,
  type DownloadOptions,
  downloadModel,
  type ModelManifest,
  modelPath,
} from '#kit/models/model-store.ts';

const [MIB, GIB] = [1024 ** 2, 1024 ** 3];

/** ISNet, under the licence Apache 2.0. */
export const CUTOUT_MODEL = {
  id: 'isnet-general',
  fileName: 'isnet-general-use.onnx',
  url: 'https://github.com/danielgatis/rembg/releases/download/v0.0.0/isnet-general-use.onnx',
  sizeBytes: 178_648_008,
  sha256: '60920e99c45464f2ba57bee2ad08c919a52bbf852739e96947fbb4358c0d964a',
  diskHeadroomBytes: 512 * MIB,
  minTotalMemoryBytes: 8 * GIB,
} as const satisfies ModelManifest & { id: string };

const joined = createJoinedWork<DownloadAnswer>();

/**
 * Never rejects. A second caller waits for the first, because two parallel downloads would write into the same file.
 */
export const ensureCutoutModel = (options: DownloadOptions): Promise<DownloadAnswer> =>
  joined(modelPath(options), () =>
    downloadModel(options).catch((error: Error) => ({ ok: false, reason: 'failed', detail: error.message })),
  );
