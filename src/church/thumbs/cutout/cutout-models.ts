// Lists the segmentation models that were compared, and downloads the one in use.
import { createJoinedWork } from '#kit/joined-work.ts';
import {
  type DownloadAnswer,
  type DownloadOptions,
  downloadModel,
  type ModelManifest,
  modelPath,
} from '#kit/models/model-store.ts';

type Rgb = readonly [number, number, number];

/** Settings of the computation. */
export interface CutoutRecipe {
  /** Side of the square input. With two passes, the short side of the input. */
  inputSize: number;
  mean: Rgb;
  std: Rgb;
  output: 'sigmoid' | 'minmax' | 'matte';
  /** Runs the model a second time on the area around the person. */
  twoPass: boolean;
}

export type CutoutManifest = ModelManifest & CutoutRecipe & { id: string; license: string };

const [MIB, GIB] = [1024 ** 2, 1024 ** 3];
const HALF: Rgb = [0.5, 0.5, 0.5];
const LARGE = { inputSize: 1024, twoPass: false, diskHeadroomBytes: 512 * MIB, minTotalMemoryBytes: 8 * GIB };
const BIREFNET = {
  ...LARGE,
  license: 'MIT',
  mean: [0.485, 0.456, 0.406],
  std: [0.229, 0.224, 0.225],
  output: 'sigmoid',
} as const;

/** Both BiRefNet models take more than 5 s for a picture on a CPU. Only the model that is downloaded has an address. */
export const CUTOUT_CANDIDATES = {
  'birefnet-lite': { ...BIREFNET, fileName: 'birefnet-lite-fp32.onnx', sizeBytes: 224_005_088 },
  'birefnet-lite-fp16': { ...BIREFNET, fileName: 'birefnet-lite-fp16.onnx', sizeBytes: 114_538_221 },
  'isnet-general': {
    ...LARGE,
    fileName: 'isnet-general-use.onnx',
    url: 'https://github.com/danielgatis/rembg/releases/download/v0.0.0/isnet-general-use.onnx',
    sizeBytes: 178_648_008,
    sha256: '60920e99c45464f2ba57bee2ad08c919a52bbf852739e96947fbb4358c0d964a',
    license: 'Apache-2.0',
    mean: HALF,
    std: [1, 1, 1],
    output: 'minmax',
  },
  modnet: {
    fileName: 'modnet-fp32.onnx',
    sizeBytes: 25_888_640,
    license: 'Apache-2.0',
    inputSize: 512,
    mean: HALF,
    std: HALF,
    output: 'matte',
    twoPass: true,
    diskHeadroomBytes: 256 * MIB,
    minTotalMemoryBytes: 0,
  },
} as const;

const CUTOUT_MODEL_ID = 'isnet-general';
export const CUTOUT_MODEL: CutoutManifest = { id: CUTOUT_MODEL_ID, ...CUTOUT_CANDIDATES[CUTOUT_MODEL_ID] };

const joined = createJoinedWork<DownloadAnswer>();

/**
 * Never rejects. A second caller waits for the first, because two parallel downloads would write into the same file.
 */
export const ensureCutoutModel = (options: DownloadOptions): Promise<DownloadAnswer> =>
  joined(modelPath(options), () =>
    downloadModel(options).catch((error: Error) => ({ ok: false, reason: 'failed', detail: error.message })),
  );
