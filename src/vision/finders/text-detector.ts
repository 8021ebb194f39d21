/** Finds lines of text in pictures without reading them. It uses the page engine if possible, else a model. */

import type { Box } from '#geometry/crop-framing.ts';
import { createModelWorker, isUnsupported } from '#kit/models/model-worker.ts';
import type { Shell, Win } from '#platform/types.ts';
import type { TextCalls } from './text-worker.ts';

const BATCH = 12;
const PAGE_TIMEOUT_MS = 30_000;

/** Fractions of the picture. */
export interface TextSample {
  boxes: Box[];
  /** Set when the picture couldn't be examined, which is different from showing no text. */
  unread?: true;
}

/** A detector belongs to one job, which must always dispose of it. */
export interface TextDetector {
  /** Returns one sample for each JPEG, or null when this machine can't detect text. */
  detect(jpegs: readonly Uint8Array[]): Promise<TextSample[] | null>;
  dispose(): void;
}

interface TextDetectorServices {
  /** Absent on systems whose page engine has no detector. */
  createWindow?: Shell['createWindow'];
  pageFile: string;
  workerPath: string;
  modelPath: string;
}

interface TextPage {
  TextDetector?: new () => { detect(image: ImageBitmapSource): Promise<{ boundingBox: DOMRectReadOnly }[]> };
}

/** This function's source text runs in the page, so it can't use anything defined outside it. */
async function detectInPage(page: TextPage, images: string[]): Promise<TextSample[] | null> {
  if (!page.TextDetector) return null;
  const detector = new page.TextDetector();
  // Some engines offer a detector that the system doesn't support, so it is tried first.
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

  /** Returns null when the engine has no working detector, or no longer has one. */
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
      // The model is used instead.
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
