// Code that runs in the segmenter's window. It is passed as text, so it can't use anything defined outside it.
import type * as Vision from '@mediapipe/tasks-vision';
import type { Size } from '#shared/render/render-types.ts';

export const CHANNELS = {
  asset: 'qx:person-seg:asset',
  take: 'qx:person-seg:take',
  give: 'qx:person-seg:give',
} as const;

/** Files by the name with which the page requests them. */
export const PERSON_SEGMENT_ASSET_FILES = {
  bundle: 'vision_bundle.mjs',
  loader: 'vision_wasm_internal.js',
  wasm: 'vision_wasm_internal.wasm',
  model: 'selfie_segmenter_landscape.tflite',
} as const;
export type AssetName = keyof typeof PERSON_SEGMENT_ASSET_FILES;

type Bytes = Uint8Array<ArrayBuffer>;

interface SegmenterPage {
  qxSeg: {
    asset(name: AssetName): Promise<Bytes>;
    take(id: string): Promise<Size & { frames: Bytes[] }>;
    give(id: string, masks: Uint8Array[]): Promise<true>;
  };
  /** Returns the number of masks, or -1 on a machine that can't run the model. */
  __personSeg?(id: string): Promise<number>;
}

/** The only functions of the core that the page can use. */
export const SEGMENTER_BRIDGE = `globalThis.qxSeg = Object.freeze({
  asset: (name) => transport.invoke('${CHANNELS.asset}', name),
  take: (id) => transport.invoke('${CHANNELS.take}', id),
  give: (id, masks) => transport.invoke('${CHANNELS.give}', id, masks),
});`;

async function startInPage(page: SegmenterPage): Promise<true> {
  const { asset, take, give } = page.qxSeg;
  const urlOf = async (name: AssetName, type: string) =>
    URL.createObjectURL(new Blob([await asset(name)], { type }));
  const bundle = await urlOf('bundle', 'text/javascript');
  const wasmLoaderPath = await urlOf('loader', 'text/javascript');
  const wasmBinaryPath = await urlOf('wasm', 'application/wasm');
  const { ImageSegmenter }: typeof Vision = await import(bundle);
  const segmenter = await ImageSegmenter.createFromOptions(
    { wasmLoaderPath, wasmBinaryPath },
    {
      // The CPU is used, because masks from GPUs differ between drivers.
      baseOptions: { modelAssetBuffer: await asset('model'), delegate: 'CPU' },
      runningMode: 'IMAGE',
      outputConfidenceMasks: true,
      outputCategoryMask: false,
    },
  );

  let hasWorked = false;
  page.__personSeg = async (id) => {
    const { width, height, frames } = await take(id);
    const masks: Uint8Array[] = [];
    try {
      for (const { buffer, byteOffset, length } of frames) {
        const image = new ImageData(new Uint8ClampedArray(buffer, byteOffset, length), width, height);
        segmenter.segment(image, ({ confidenceMasks }) => {
          const confidence = confidenceMasks![0]!.getAsFloat32Array();
          const mask = new Uint8Array(confidence.length);
          for (let at = 0; at < mask.length; at += 1) {
            const share = confidence[at]!;
            mask[at] = share <= 0 ? 0 : share >= 1 ? 255 : share * 255 + 0.5;
          }
          masks.push(mask);
        });
        hasWorked = true;
      }
    } catch (error) {
      if (hasWorked) throw error;
      return -1;
    }
    await give(id, masks);
    return masks.length;
  };
  return true;
}

/** Returns whether the runtime has started. */
export const pageSource = () => `(${startInPage})(globalThis).catch(() => false)`;
