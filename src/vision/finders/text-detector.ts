/** Finds where lines of text stand in pictures, without reading them: by the page engine where it can, else by a model. */

import type { Box } from '#geometry/crop-framing.ts';
import { createModelWorker, isUnsupported } from '#kit/models/model-worker.ts';
import type { Shell, Win } from '#platform/types.ts';
import type { TextCalls } from './text-worker.ts';

const BATCH = 12;
const PAGE_TIMEOUT_MS = 30_000;

/** In fractions of the picture. */
export interface TextSample {
  boxes: Box[];
  /** The picture could not be looked at, which is not the same as showing no text. */
  unread?: true;
}

/** Belongs to one job, which disposes of it on every path. */
export interface TextDetector {
  /** One sample for each JPEG; null where this machine can't find text. */
  detect(jpegs: readonly Uint8Array[]): Promise<TextSample[] | null>;
  dispose(): void;
}

interface TextDetectorServices {
  /** Absent where the page engine is known to have no detector. */
  createWindow?: Shell['createWindow'];
  pageFile: string;
  workerPath: string;
  modelPath: string;
}

interface TextPage {
  TextDetector?: new () => { detect(image: ImageBitmapSource): Promise<{ boundingBox: DOMRectReadOnly }[]> };
}

/** Its own text runs in the page, so it may use nothing from outside itself. */
async function detectInPage(page: TextPage, images: string[]): Promise<TextSample[] | null> {
  if (!page.TextDetector) return null;
  const detector = new page.TextDetector();
  // An engine may name a detector that the system doesn't have. Only a trial tells.
  const works = await detector.detect(new ImageData(64, 64)).catch(() => null);
  if (!works) return null;
  const samples: TextSample[] = [];
  for (const base64 of images) {
    let bitmap: ImageBitmap | undefined;
    try {
      bitmap = await createImageBitmap(
        new Blob([Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))]),
      );
      const { width, height } = bitmap;
      const boxes = (await detector.detect(bitmap)).map(({ boundingBox: box }) => ({
        x: box.x / width,
        y: box.y / height,
        w: box.width / width,
        h: box.height / height,
      }));
      samples.push({ boxes });
    } catch {
      samples.push({ boxes: [], unread: true });
    }
    bitmap?.close();
  }
  return samples;
}

export function createTextDetector({
  createWindow,
  pageFile,
  workerPath,
  modelPath,
}: TextDetectorServices): TextDetector {
  const worker = createModelWorker<TextCalls>(workerPath);
  let win: Win | undefined;
  let usesPage = true;

  /** Null when the engine has no detector that works, or its window has none any more. */
  async function byPage(jpegs: readonly Uint8Array[]): Promise<TextSample[] | null> {
    if (!createWindow || !usesPage) return null;
    const limit = setTimeout(() => win?.destroy(), PAGE_TIMEOUT_MS);
    try {
      if (!win) {
        win = createWindow({ width: 64, height: 64, title: '', show: false });
        win.page.on('gone', win.destroy);
        await win.page.loadFile(pageFile);
      }
      const images = JSON.stringify(jpegs.map((jpeg) => Buffer.from(jpeg).toString('base64')));
      const samples = await win.page.run(`(${detectInPage})(globalThis, ${images})`);
      if (Array.isArray(samples)) return samples;
    } catch {
      // The model takes over.
    } finally {
      clearTimeout(limit);
    }
    usesPage = false;
    win?.destroy();
    return null;
  }

  const byModel = (jpegs: readonly Uint8Array[]) =>
    worker
      .call('detect', { modelPath, jpegs })
      .catch((error) => (isUnsupported(error) ? null : Promise.reject(error)));

  return {
    async detect(jpegs) {
      const samples: TextSample[] = [];
      for (let from = 0; from < jpegs.length; from += BATCH) {
        const batch = jpegs.slice(from, from + BATCH);
        const found = (await byPage(batch)) ?? (await byModel(batch));
        if (!found) return null;
        samples.push(...found);
      }
      return samples;
    },
    dispose() {
      win?.destroy();
      worker.dispose();
    },
  };
}
