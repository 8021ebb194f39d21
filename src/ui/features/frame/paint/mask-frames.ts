import type { SourceSeconds } from '#shared/clocks.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { MaskRange } from '#vision/masks/mask-recipe.ts';
import {
  maskCovers,
  type PersonMaskMeta,
  personMaskFrameAt,
  pngFrameOffsets,
} from '#vision/masks/person-mask.ts';

/** How many frames are decoded ahead of the visible one. */
const AHEAD = 4;
/** Number of masks in memory: those of the current cut and its neighbours. One may need tens of megabytes. */
const KEPT_MASKS = 4;
/** A missing mask may still be in the making, so it is requested again after this time. */
const ASK_AGAIN_MS = 3000;

interface LoadedMask {
  source: string;
  meta: PersonMaskMeta;
  pngs: Uint8Array[];
}

/** The position of one cut in its mask. During a transition, two cuts read the same mask at different positions. */
interface Reader {
  mask: LoadedMask;
  cutId: string | undefined;
  wanted: number;
  /** Decoded frames by index; null while one is being decoded. */
  decoded: Map<number, OffscreenCanvas | null>;
  shown: OffscreenCanvas | null;
}

/** Returns a canvas that is opaque where the background is. */
async function decodeWeight(png: Uint8Array): Promise<OffscreenCanvas> {
  const grey = await createImageBitmap(new Blob([png as Uint8Array<ArrayBuffer>]), {
    colorSpaceConversion: 'none',
  });
  const weight = new OffscreenCanvas(grey.width, grey.height);
  const surface = weight.getContext('2d', { willReadFrequently: true })!;
  surface.drawImage(grey, 0, 0);
  grey.close();
  const image = surface.getImageData(0, 0, weight.width, weight.height);
  const pixels = new Uint32Array(image.data.buffer);
  for (let at = 0; at < pixels.length; at += 1) pixels[at] = ~pixels[at]! << 24;
  surface.putImageData(image, 0, 0);
  return weight;
}

interface MaskFrames {
  at(
    payload: RenderPayload,
    /** The part of the source that the cut may show. */
    shown: MaskRange & { cutId: string | undefined },
    seconds: SourceSeconds,
  ): OffscreenCanvas | 'missing' | null;
  /** Call this after masks were made, so that missing ones are requested at once. */
  askAgain(): void;
}

/** `onReady` is called when a missing mask has loaded. */
export function createMaskFrames(onReady: () => void): MaskFrames {
  let masks: LoadedMask[] = [];
  const asked = new Map<string, { missingSince: number | null; isPending: boolean }>();
  /** Readers of the cut that was drawn last and of the one before. */
  let readers: Reader[] = [];

  async function load(projectId: string, videoPath: string, start: SourceSeconds, end: SourceSeconds) {
    const answer = await qxDesktop!.shorts.personMask
      .read({ projectId, videoPath, start, end })
      .catch(() => null);
    if (!answer?.ok) return false;
    const { meta, bytes } = answer;
    const pngs = pngFrameOffsets(bytes)?.map(([at, length]) => bytes.subarray(at, at + length));
    if (!pngs) return false;
    masks = [{ source: videoPath, meta, pngs }, ...masks].slice(0, KEPT_MASKS);
    return true;
  }

  function frameOf(mask: LoadedMask, cutId: string | undefined, index: number): OffscreenCanvas | null {
    const known = readers.find((each) => each.mask === mask && each.cutId === cutId);
    const reader: Reader = known ?? { mask, cutId, wanted: index, decoded: new Map(), shown: null };
    readers = [reader, ...readers.filter((each) => each !== reader)].slice(0, 2);
    reader.wanted = index;
    const { decoded } = reader;
    const { pngs } = mask;
    for (const kept of decoded.keys()) if (Math.abs(kept - index) > AHEAD) decoded.delete(kept);
    for (let next = index; next <= index + AHEAD && next < pngs.length; next += 1) {
      if (decoded.has(next)) continue;
      decoded.set(next, null);
      decodeWeight(pngs[next]!).then(
        (weight) => {
          if (decoded.has(next)) decoded.set(next, weight);
          if (next === reader.wanted) onReady();
        },
        // When a picture is damaged, the previous one stays.
        () => {},
      );
    }
    // On a slow computer, the newest decoded frame is used instead.
    for (let before = index - AHEAD; before <= index; before += 1)
      reader.shown = decoded.get(before) ?? reader.shown;
    return reader.shown;
  }

  return {
    askAgain() {
      asked.clear();
      onReady();
    },
    at({ personMaskProject = '', videoPath = '' }, { start, end, cutId }, seconds) {
      const mask = masks.find(({ source, meta }) => source === videoPath && maskCovers(meta, start, end));
      if (mask) {
        const index = personMaskFrameAt(mask.meta, seconds);
        return index === null ? null : frameOf(mask, cutId, index);
      }
      const key = [videoPath, start, end].join('|');
      const { missingSince = null, isPending = false } = asked.get(key) ?? {};
      if (!isPending && (missingSince === null || Date.now() - missingSince > ASK_AGAIN_MS)) {
        asked.set(key, { missingSince, isPending: true });
        void load(personMaskProject, videoPath, start, end).then((isThere) => {
          asked.set(key, { missingSince: isThere ? null : Date.now(), isPending: false });
          onReady();
        });
      }
      return missingSince === null ? null : 'missing';
    },
  };
}
