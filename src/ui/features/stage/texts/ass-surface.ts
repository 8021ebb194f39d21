// Draws subtitle documents with libass in the page, exactly like the export. A worker does the drawing, so pictures
// appear slightly late, and only `drawImage` can read the canvas.
import { transfer } from 'abslink';
import JASSUB from 'jassub';
import { ON_DEMAND_FONTS } from '#media/fallback-fonts.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageFonts } from '#subtitles/stage/stage-fonts.ts';

/** Replaces fonts that a document names but that aren't available. */
const FALLBACK_FONT = 'pretendard';
const EMPTY_DOCUMENT = '[Script Info]\nScriptType: v4.00+\n\n[Events]\n';
/** A moment before any subtitle line. */
const NEVER = -1;

export interface AssSurface {
  /** Adapts to the size of its parent element. */
  readonly canvas: HTMLCanvasElement;
  /** The size of the exported video, on which the strength of blurs depends. */
  film: Size;
  /** Shows a subtitle document. Null removes all texts immediately. */
  show(assText: string | null): void;
  /**
   * Draws the texts of a moment, or nothing for null, and resolves when they are drawn. Repeated calls for the same moment
   * are cheap.
   */
  drawAt(seconds: JoinedSeconds | null): Promise<void>;
  /** Asks the core for new or deleted fonts, and draws again with the current ones. */
  renewFonts(): void;
}

/** Transfers the fonts to the worker without copying them, which would block the page. */
function handOver(fonts: Uint8Array[], { renderer }: JASSUB) {
  const buffers = new Set(fonts.map(({ buffer }) => buffer));
  return renderer.addFonts(transfer(fonts, [...buffers]));
}

/** libass in a worker that is starting, without fonts. */
export function startLibass() {
  const canvas = document.createElement('canvas');
  const libass = new JASSUB({
    canvas,
    subContent: EMPTY_DOCUMENT,
    defaultFont: FALLBACK_FONT,
    queryFonts: false,
  });
  return { canvas, libass };
}
type Started = ReturnType<typeof startLibass>;

const withFonts = ({ canvas, libass }: Started, { fonts, names = [] }: StageFonts) => ({
  canvas,
  libass,
  ready: libass.ready.then(() => handOver(fonts, libass)),
  files: new Set(names),
});

/** Creating a surface takes a second and some hundred megabytes, so surfaces are reused and never destroyed. */
export function createAssSurface(
  started: Started,
  first: StageFonts,
  readFonts: (wanted?: string | string[]) => Promise<StageFonts>,
): AssSurface {
  const start = withFonts(started, first);
  let { canvas, libass, files } = start;
  let isReady = false;
  let shown: string | null = null;
  /** The same object is reused, because many moments are drawn per second. */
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
  /** libass can't unload a font, so a new instance is started. */
  const restart = async () => {
    const fonts = await readFonts();
    const next = withFonts(startLibass(), fonts);
    await next.ready;
    const old = libass;
    next.canvas.style.cssText = canvas.style.cssText;
    canvas.replaceWith(next.canvas);
    ({ canvas, libass, files } = next);
    void old.destroy();
  };
  const setTrack = async () => {
    for (const { family, file } of ON_DEMAND_FONTS) {
      // A font that failed to load is requested again with the next document.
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

  /** Actions run one after another, so that no document is drawn before its fonts have loaded. */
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
    async drawAt(seconds) {
      const mediaTime = seconds ?? NEVER;
      if (mediaTime === moment.mediaTime) return;
      moment.mediaTime = mediaTime;
      await draw(false);
    },
  };
  return self;
}
