/**
 * Draws one subtitle document twice: with ffmpeg, as films have it, and with the library that the page draws its
 * stage with. For tests that hold the two together.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { copyFonts } from '../../../scripts/fonts.mjs';

/** Grey behind the texts: light and dark letters both show on it. */
const BACKGROUND = 0x80;

/** One bitmap of the library; `color` is 0xRRGGBBTT, TT the transparency. */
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

/** The library is made for a page's worker; these are the few things it asks of one. */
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

export interface Frame {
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

  /** Red, green and blue of every pixel. */
  function drawInPage(document: string, second: number): Uint8Array {
    page.createTrackMem(document);
    page.resizeCanvas(width, height, width, height);
    const pixels = new Uint8Array(width * height * 3).fill(BACKGROUND);
    for (const picture of page.rawRender(second, 1)) {
      const color = [24, 16, 8].map((shift) => (picture.color >>> shift) & 0xff);
      const opacity = (255 - (picture.color & 0xff)) / 255;
      for (let y = 0; y < picture.h; y += 1) {
        for (let x = 0; x < picture.w; x += 1) {
          const alpha = (memory()[picture.bitmap + y * picture.stride + x]! / 255) * opacity;
          const at = 3 * ((picture.dst_y + y) * width + picture.dst_x + x);
          for (const [channel, value] of color.entries()) {
            pixels[at + channel] = Math.round(pixels[at + channel]! * (1 - alpha) + value * alpha);
          }
        }
      }
    }
    return pixels;
  }

  function drawWithFfmpeg(document: string, second: number): Uint8Array {
    writeFileSync(join(folder, 'text.ass'), document);
    const source = `color=0x808080:s=${width}x${height}:r=1:d=1,format=gbrp`;
    const filter = `settb=1/1000,setpts=${Math.round(second * 1000)},ass=text.ass:fontsdir=fonts,format=rgb24`;
    const { stdout, stderr } = spawnSync(
      'ffmpeg',
      ['-loglevel', 'error', '-f', 'lavfi', '-i', source, '-vf', filter, '-f', 'rawvideo', '-'],
      { cwd: folder, maxBuffer: 2 ** 28 },
    );
    if (stdout.length !== width * height * 3) throw new Error(`no frame: ${stderr}`);
    return stdout;
  }

  return { fontsDir, drawInPage, drawWithFfmpeg, close: () => rmSync(folder, { recursive: true }) };
}
