/** Decodes moving WebP pictures in a hidden page, because ffmpeg can't read them. Each page is used for one picture. */
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { Shell } from '#platform/types.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { ANIM_MAX_SIDE } from '#shared/project/layers/animated-picture.ts';
import { asRecord } from '#shared/record.ts';
import { ANIM_MAX_SECONDS, MAX_SOURCE_FRAMES } from './apng-pack.ts';

interface DecodedFrames {
  /** Complete frames as PNG files, in playing order. */
  frames: Buffer[];
  durationsMs: number[];
  /** True when the frames were too large together, so that only the first ones are included. */
  truncated: boolean;
}

/** Returns null for every failure. */
export type DecodeFrames = (webp: Buffer) => Promise<DecodedFrames | null>;

const ANIM_DECODE_TIMEOUT_MS = 15_000;
const LIMITS = {
  maxSide: ANIM_MAX_SIDE,
  maxSeconds: ANIM_MAX_SECONDS,
  maxFrames: MAX_SOURCE_FRAMES,
  maxBytes: 150 * 1024 * 1024,
};
/** The frames are fetched in groups, because reading all of them at once would block the core. */
const FRAMES_AT_ONCE = 8;

/** This function's source text runs in the page, so it can't use anything defined outside it. */
async function decodeInPage(base64: string, { maxSide, maxSeconds, maxFrames, maxBytes }: typeof LIMITS) {
  const data = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
  const decoder = new ImageDecoder({ type: 'image/webp', data });
  const decoded = { frames: [] as string[], durationsMs: [] as number[], truncated: false };
  try {
    await Promise.all([decoder.tracks.ready, decoder.completed]);
    const count = Math.min(decoder.tracks.selectedTrack?.frameCount ?? 1, maxFrames);
    let canvas: HTMLCanvasElement | undefined;
    let [timeMs, bytes] = [0, 0];
    for (let frameIndex = 0; frameIndex < count && timeMs < maxSeconds * 1000; frameIndex += 1) {
      const { image } = await decoder.decode({ frameIndex });
      const scale = Math.min(1, maxSide / Math.max(image.displayWidth, image.displayHeight));
      canvas ??= Object.assign(document.createElement('canvas'), {
        width: Math.max(1, Math.round(image.displayWidth * scale)),
        height: Math.max(1, Math.round(image.displayHeight * scale)),
      });
      const pen = canvas.getContext('2d', { willReadFrequently: true })!;
      pen.imageSmoothingQuality = 'high';
      pen.clearRect(0, 0, canvas.width, canvas.height);
      pen.drawImage(image, 0, 0, canvas.width, canvas.height);
      const durationMs = (image.duration ?? 0) / 1000;
      image.close();
      // `toBlob` encodes in the page's idle time, which is rare on a busy machine, so a data URL is used.
      const png = canvas.toDataURL('image/png').split(',')[1]!;
      bytes += (png.length * 3) / 4;
      decoded.truncated = bytes > maxBytes;
      if (decoded.truncated) break;
      decoded.frames.push(png);
      decoded.durationsMs.push(durationMs);
      timeMs += durationMs > 10 ? durationMs : 100;
    }
    return decoded;
  } finally {
    decoder.close();
  }
}

/** Decodes one picture at a time. The page receives the picture's bytes, never a path. */
export function createFrameDecoder(shell: Pick<Shell, 'createWindow'>, blankPage: string): DecodeFrames {
  const inTurn = createSerialQueue();

  async function decodeAnimatedOnce(webp: Buffer): Promise<DecodedFrames | null> {
    const win = shell.createWindow({ width: 64, height: 64, title: '', show: false });
    let timer: NodeJS.Timeout | undefined;
    try {
      await win.page.loadFile(blankPage);
      const decoding = win.page.run(
        `(${decodeInPage})("${webp.toString('base64')}", ${JSON.stringify(LIMITS)})
          .then(({ frames, ...rest }) => { globalThis.decodedFrames = frames; return rest; })`,
      );
      const late = new Promise((resolve) => {
        timer = setTimeout(resolve, ANIM_DECODE_TIMEOUT_MS);
      });
      const { durationsMs, truncated } = asRecord(await Promise.race([decoding, late])) ?? {};
      if (!Array.isArray(durationsMs) || durationsMs.length === 0) return null;
      const frames: Buffer[] = [];
      for (let from = 0; from < durationsMs.length; from += FRAMES_AT_ONCE) {
        const texts = await win.page.run(`decodedFrames.slice(${from}, ${from + FRAMES_AT_ONCE})`);
        frames.push(...(texts as string[]).map((text) => Buffer.from(text, 'base64')));
      }
      return {
        frames,
        durationsMs: durationsMs.map((duration) => finiteNumber(duration) ?? 0),
        truncated: truncated === true,
      };
    } finally {
      clearTimeout(timer);
      win.destroy();
    }
  }

  return (webp) => inTurn(() => decodeAnimatedOnce(webp)).catch(() => null);
}
