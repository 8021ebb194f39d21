// The page's libass: draws a subtitle document as the film's renderer does, on a canvas of its own. A worker draws it,
// so a picture appears a moment after it was asked for, and only `drawImage` can read the canvas.
import { transfer } from 'abslink';
import JASSUB from 'jassub';
import { ON_DEMAND_FONTS } from '#media/fallback-fonts.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageFonts } from '#subtitles/stage/stage-fonts.ts';

/** Takes the place of fonts that a document names and nobody has. */
const FALLBACK_FONT = 'pretendard';
const EMPTY_DOCUMENT = '[Script Info]\nScriptType: v4.00+\n\n[Events]\n';
/** Before every document's first line. */
const NEVER = -1;

export interface AssSurface {
  /** It takes the size of wherever it is put. */
  readonly canvas: HTMLCanvasElement;
  /** The size of the film: blurs are measured by it. */
  film: Size;
  /** Null: there is nothing to draw, and what was drawn is gone at once. */
  show(assText: string | null): void;
  /** Null: a moment without subtitles. Cheap while the moment stays the same. */
  drawAt(seconds: JoinedSeconds | null): void;
  /** Asks the core whether fonts have come or gone, and draws with those that are there now. */
  renewFonts(): void;
}

/** To copy all fonts would hold the page up. */
function handOver(fonts: Uint8Array[], { renderer }: JASSUB) {
  const buffers = new Set(fonts.map(({ buffer }) => buffer));
  return renderer.addFonts(transfer(fonts, [...buffers]));
}

function startLibass({ fonts, names = [] }: StageFonts) {
  const canvas = document.createElement('canvas');
  const libass = new JASSUB({
    canvas,
    subContent: EMPTY_DOCUMENT,
    defaultFont: FALLBACK_FONT,
    queryFonts: false,
  });
  const ready = libass.ready.then(() => handOver(fonts, libass));
  return { canvas, libass, ready, files: new Set(names) };
}

/** Takes a second and some hundred megabytes, so one is made for a page and kept. */
export function createAssSurface(
  first: StageFonts,
  readFonts: (wanted?: string | string[]) => Promise<StageFonts>,
): AssSurface {
  const start = startLibass(first);
  let { canvas, libass, files } = start;
  let isReady = false;
  let shown: string | null = null;
  /** One record for all moments: many are asked for in a second. */
  const moment = { mediaTime: NEVER, expectedDisplayTime: 0, width: 0, height: 0 };

  const draw = async (repaint: boolean) => {
    if (!isReady) return;
    moment.width = self.film.width;
    moment.height = self.film.height;
    await libass.manualRender(moment, repaint);
  };
  const addFonts = async ({ fonts, names = [] }: StageFonts) => {
    if (fonts.length > 0) await handOver(fonts, libass);
    for (const name of names) files.add(name);
    return fonts.length > 0;
  };
  /** libass can't forget a font, so another one takes its place. */
  const restart = async () => {
    const next = startLibass(await readFonts());
    await next.ready;
    const old = libass;
    next.canvas.style.cssText = canvas.style.cssText;
    canvas.replaceWith(next.canvas);
    ({ canvas, libass, files } = next);
    void old.destroy();
  };
  const setTrack = async () => {
    for (const { family, file } of ON_DEMAND_FONTS) {
      // A font that couldn't be had is asked for again with the next document.
      if (shown?.includes(`\\fn${family}`) && !files.has(file))
        await readFonts(file).then(addFonts, () => {});
    }
    const drawn = shown;
    await libass.renderer.setTrack(drawn ?? EMPTY_DOCUMENT);
    await draw(true);
    if (drawn !== null && shown !== null) canvas.style.opacity = '';
  };
  const renewFonts = async () => {
    const missing = await readFonts([...files]);
    if (missing.outdated) await restart();
    if (missing.outdated || (await addFonts(missing))) await setTrack();
  };

  /** One thing after the other, so that no document is drawn before the font that was asked for ahead of it. */
  let turn = start.ready.then(() => {
    isReady = true;
  });
  const waiting = new Set<() => Promise<void>>();
  const inTurn = (work: () => Promise<void>) => {
    if (waiting.has(work)) return;
    waiting.add(work);
    turn = turn
      .then(() => {
        waiting.delete(work);
        return work();
      })
      .catch((error) => console.warn('the stage could not draw its texts', error));
  };

  const self: AssSurface = {
    get canvas() {
      return canvas;
    },
    renewFonts: () => inTurn(renewFonts),
    film: { width: 1080, height: 1920 },
    show(assText) {
      if (assText === shown) return;
      shown = assText;
      if (assText === null) canvas.style.opacity = '0';
      inTurn(setTrack);
    },
    drawAt(seconds) {
      const mediaTime = seconds ?? NEVER;
      if (mediaTime === moment.mediaTime) return;
      moment.mediaTime = mediaTime;
      void draw(false);
    },
  };
  return self;
}
