/**
 * Draws a subtitle document twice: with ffmpeg, as for films, and with the library that draws the page's stage. For
 * tests that compare the two.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { copyFonts } from '../../../scripts/fonts.mjs';

/** A grey background, on which light and dark letters are visible. */
const BACKGROUND = 0x80;

/** One bitmap from the library. `color` is 0xRRGGBBTT, where TT is the transparency. */
interface Picture {
  w: number;
  h: number;
  dst_x: number;
  dst_y: number;
  stride: number;
  color: number;
  bitmap: number;
}

interface PageRenderer {
  setThreads(count: number): void;
  addFont(name: string, pointer: number, length: number): void;
  reloadFonts(): void;
  createTrackMem(text: string): void;
  resizeCanvas(width: number, height: number, videoWidth: number, videoHeight: number): void;
  rawRender(second: number, force: number): Iterable<Picture>;
}

interface PageLibrary {
  JASSUB: new (width: number, height: number, fallbackFont: string) => PageRenderer;
  _malloc(size: number): number;
}

/**
 * Loads the library without a page. It was made for a web worker, so the few functions that it needs from one are
 * provided here.
 */
async function loadPageLibrary(): Promise<{ library: PageLibrary; memory: () => Uint8Array }> {
  const wasm = join(dirname(createRequire(import.meta.url).resolve('jassub')), 'wasm');
  const scope = globalThis as unknown as Record<string, unknown>;
  Object.assign(scope, { self: globalThis, name: '' });
  scope.location ??= { href: 'file:///page' };
  scope.navigator ??= { userAgent: 'node', hardwareConcurrency: 1 };
  scope.Worker ??= class {
    postMessage() {}
    terminate() {}
  };
  const usualFetch = globalThis.fetch;
  globalThis.fetch = async () =>
    new Response(readFileSync(join(wasm, 'jassub-worker.wasm')), {
      headers: { 'content-type': 'application/wasm' },
    });
  try {
    const { default: load } = await import(pathToFileURL(join(wasm, 'jassub-worker.js')).href);
    const library = (await load({ __url: 'page', __out: () => {} })) as PageLibrary;
    return { library, memory: () => scope.HEAPU8RAW as Uint8Array };
  } finally {
    globalThis.fetch = usualFetch;
  }
}

/** A bitmap for tests. `cover` gives for each pixel, from 0 to 255, how much of it has the colour. */
export interface Bitmap extends Pick<Picture, 'w' | 'h' | 'stride' | 'color'> {
  left: number;
  top: number;
  cover: Uint8Array;
}

interface Frame {
  width: number;
  height: number;
}

export async function createTwoRenderers(frame: Frame) {
  const folder = mkdtempSync(join(tmpdir(), 'two-renderers-'));
  const fontsDir = join(folder, 'fonts');
  await copyFonts(fontsDir);
  const { library, memory } = await loadPageLibrary();
  const { width, height } = frame;
  const page = new library.JASSUB(width, height, 'pretendard');
  page.setThreads(1);
  for (const file of readdirSync(fontsDir)) {
    const bytes = readFileSync(join(fontsDir, file));
    const pointer = library._malloc(bytes.length);
    memory().set(bytes, pointer);
    page.addFont(file, pointer, bytes.length);
  }
  page.reloadFonts();

  /** The bitmaps are valid until the next drawing. */
  function bitmapsInPage(document: string, second: number, size = frame): Bitmap[] {
    page.createTrackMem(document);
    page.resizeCanvas(size.width, size.height, size.width, size.height);
    return Array.from(page.rawRender(second, 1), ({ w, h, dst_x, dst_y, stride, color, bitmap }) => ({
      left: dst_x,
      top: dst_y,
      w,
      h,
      stride,
      color,
      cover: memory().subarray(bitmap, bitmap + h * stride),
    }));
  }

  /** The red, green and blue values of every pixel. */
  function drawInPage(document: string, second: number): Uint8Array {
    const pixels = new Uint8Array(width * height * 3).fill(BACKGROUND);
    for (const { left, top, w, h, stride, color, cover } of bitmapsInPage(document, second)) {
      const channels = [24, 16, 8].map((shift) => (color >>> shift) & 0xff);
      const opacity = (255 - (color & 0xff)) / 255;
      for (let y = 0; y < h; y += 1) {
        for (let x = 0; x < w; x += 1) {
          const alpha = (cover[y * stride + x]! / 255) * opacity;
          const at = 3 * ((top + y) * width + left + x);
          for (let channel = 0; alpha > 0 && channel < 3; channel += 1) {
            pixels[at + channel] = Math.round(
              pixels[at + channel]! * (1 - alpha) + channels[channel]! * alpha,
            );
          }
        }
      }
    }
    return pixels;
  }

  /** Draws `count` frames that are `step` seconds apart, and reports where ffmpeg looked for a font on the computer. */
  function reelWithFfmpeg(document: string, step: number, count: number) {
    writeFileSync(join(folder, 'text.ass'), document);
    const source = `color=0x808080:s=${width}x${height}:r=1:d=${count},format=gbrp`;
    const filter = `settb=1/1000,setpts=(N+1)*${Math.round(step * 1000)},ass=text.ass:fontsdir=fonts,format=rgb24`;
    const { stdout, stderr } = spawnSync(
      'ffmpeg',
      [
        '-hide_banner',
        // Progress lines would run into the lines about fonts.
        '-nostats',
        '-f',
        'lavfi',
        '-i',
        source,
        '-vf',
        filter,
        '-fps_mode',
        'passthrough',
        '-f',
        'rawvideo',
        '-',
      ],
      { cwd: folder, maxBuffer: 2 ** 28 },
    );
    const size = width * height * 3;
    if (stdout.length !== count * size) throw new Error(`no frame: ${stderr}`);
    return {
      frames: Array.from({ length: count }, (_, index) => stdout.subarray(index * size, (index + 1) * size)),
      machineFonts: String(stderr).match(/fontselect: (?:failed|.* -> .*[\\/]).*/g) ?? [],
    };
  }

  return {
    fontsDir,
    bitmapsInPage,
    drawInPage,
    reelWithFfmpeg,
    drawWithFfmpeg: (document: string, second: number): Uint8Array =>
      reelWithFfmpeg(document, second, 1).frames[0]!,
    close: () => rmSync(folder, { recursive: true }),
  };
}
