// Detects faces with the page engine's own detector in a hidden window. Only macOS really has one.
import type { Box } from '#geometry/crop-framing.ts';
import type { Shell, Win } from '#platform/types.ts';
import { faceMotion, mergeFaces } from './face-boxes.ts';
import { type FaceDetector, type FaceSample, mostFaces } from './face-sample.ts';

/** Most frames in one call. They are sent to the page as text in a script, which must not get too long. */
const BATCH = 16;

/**
 * Input of one script. It travels as JSON, so pictures have to be text.
 */
interface Search {
  fastMode: boolean;
  maxDetectedFaces: number;
  /**
   * In shares of the frame. They are searched in addition to the whole frame.
   */
  tiles: readonly Box[];
  /** `frames` and `pairs` hold pictures in Base64. */
  frames: string[];
  /**
   * Later pictures for measuring motion, at the same index as their frame. Null where a frame has
   * none.
   */
  pairs?: (string | null)[];
}

type EngineDetector = new (
  options?: object,
) => {
  detect(image: ImageBitmapSource): Promise<{ boundingBox: DOMRectReadOnly }[]>;
};

/** Runs in the page. Some engines offer a detector that then fails for every picture. */
async function tryInPage(): Promise<boolean> {
  try {
    const { FaceDetector } = globalThis as unknown as { FaceDetector: EngineDetector };
    // Without a `FaceDetector` in the page, `new` throws here too, so both cases end in false.
    await new FaceDetector().detect(new ImageData(64, 64));
    return true;
  } catch {
    return false;
  }
}

/** Runs in the page. */
async function searchInPage(
  { fastMode, maxDetectedFaces, tiles, frames, pairs }: Search,
  merge: typeof mergeFaces,
  motion: typeof faceMotion,
): Promise<FaceSample[] | null> {
  const { FaceDetector } = globalThis as { FaceDetector?: EngineDetector };
  if (!FaceDetector) return null;
  const detector = new FaceDetector({ fastMode, maxDetectedFaces });
  const opened: ImageBitmap[] = [];
  // `push` returns the new length, so the index before it is the image just added. Listing every
  // image here lets the loop below close them all, even after an error.
  const keep = (image: ImageBitmap) => opened[opened.push(image) - 1]!;
  const decode = (text: string) => {
    const bytes = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
    return createImageBitmap(new Blob([bytes], { type: 'image/jpeg' })).then(keep);
  };
  const pixelsOf = (image: ImageBitmap) => {
    const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
    pen.drawImage(image, 0, 0);
    return pen.getImageData(0, 0, image.width, image.height);
  };

  async function search(text: string, pair?: string | null): Promise<FaceSample> {
    const image = await decode(text);
    const { width, height } = image;
    // Boxes come in pixels of the searched part, so its corner is added before dividing by the
    // size of the whole frame. In a frame 640 wide, a box at 10 in a tile that starts at 320 gets
    // x = 330 / 640.
    const find = async (part: ImageBitmap, left = 0, top = 0) =>
      (await detector.detect(part)).map(({ boundingBox: box }) => ({
        x: (left + box.x) / width,
        y: (top + box.y) / height,
        w: box.width / width,
        h: box.height / height,
      }));
    const faces = await find(image);
    if (pairs && faces.length > 0) {
      // A missing or unreadable later picture becomes null, so the faces already found aren't lost
      // with it.
      const later = pair
        ? await decode(pair)
            .then(pixelsOf)
            .catch(() => null)
        : null;
      const now = pixelsOf(image);
      return { width, height, faces: faces.map((face) => ({ ...face, ...motion(now, later, face) })) };
    }
    for (const { x, y, w, h } of tiles) {
      const [left, top] = [Math.round(x * width), Math.round(y * height)];
      // Rounding the corner and the size separately can overshoot the frame. Half of 641 pixels
      // gives left 321 and width 321, which `min` cuts to 320.
      const [across, down] = [
        Math.min(width - left, Math.round(w * width)),
        Math.min(height - top, Math.round(h * height)),
      ];
      faces.push(...(await find(keep(await createImageBitmap(image, left, top, across, down)), left, top)));
    }
    // A face can turn up in the whole frame and again in a tile, so results are merged only if
    // there were tiles.
    return { width, height, faces: tiles.length > 0 ? merge(faces) : faces };
  }

  const samples: FaceSample[] = [];
  for (const [index, text] of frames.entries()) {
    // A frame that fails still gets an empty sample, which keeps samples and frames at the same
    // index.
    samples.push(await search(text, pairs?.[index]).catch(() => ({ faces: [] })));
    // Frames share the list of open images, so they must be searched one after another: closing
    // would otherwise hit images still in use.
    for (const image of opened.splice(0)) image.close();
  }
  return samples;
}

const asText = (jpeg: Uint8Array) => Buffer.from(jpeg).toString('base64');

export function createFaceDetector(shell: Pick<Shell, 'createWindow'>, blankPage: string): FaceDetector {
  let win: Win | undefined;

  async function run(script: string): Promise<unknown> {
    // The window is made at the first use and kept for later calls. One that was destroyed
    // meanwhile is replaced.
    if (!win || win.isDestroyed()) {
      win = shell.createWindow({ width: 64, height: 64, title: 'face', show: false });
      await win.page.loadFile(blankPage);
    }
    return win.page.run(script);
  }

  return {
    async detect(jpegs, options = {}) {
      const samples: FaceSample[] = [];
      for (let from = 0; from < jpegs.length; from += BATCH) {
        const search: Search = {
          fastMode: options.fastMode !== false,
          maxDetectedFaces: mostFaces(options),
          tiles: (!options.pairs && options.tiles) || [],
          frames: jpegs.slice(from, from + BATCH).map(asText),
          pairs: options.pairs?.slice(from, from + BATCH).map((pair) => (pair ? asText(pair) : null)),
        };
        // The functions go into the script as source text and lose the scope of this module. They
        // may use only their arguments and what the page offers, which is why the two helpers are
        // passed in.
        const found = await run(`(${searchInPage})(${JSON.stringify(search)}, ${mergeFaces}, ${faceMotion})`);
        // Null means that the page has no detector, so further batches would be pointless.
        if (found === null) return null;
        // Any other unexpected answer counts as a batch without faces, with one sample for each
        // frame.
        samples.push(...(Array.isArray(found) ? found : search.frames.map(() => ({ faces: [] }))));
      }
      return samples;
    },
    available: async () => (await run(`(${tryInPage})()`)) === true,
    dispose: () => win?.destroy(),
  };
}
