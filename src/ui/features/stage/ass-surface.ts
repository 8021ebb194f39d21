// The page's libass: draws a subtitle document as the film's renderer does, on a canvas of its own. A worker draws it,
// so a picture appears a moment after it was asked for, and only `drawImage` can read the canvas.
import JASSUB from 'jassub';
import { ON_DEMAND_FONTS } from '#media/fallback-fonts.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { Size } from '#shared/render/render-types.ts';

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
  /** Null: there is nothing to draw. */
  show(assText: string | null): void;
  /** Null: a moment without subtitles. Cheap while the moment stays the same. */
  drawAt(seconds: JoinedSeconds | null): void;
}

/** Takes a second and some hundred megabytes, so one is made for a page and kept. */
export function createAssSurface(
  fonts: readonly Uint8Array[],
  fetchFont: (file: string) => Promise<Uint8Array[]>,
): AssSurface {
  const canvas = document.createElement('canvas');
  const surface = new JASSUB({
    canvas,
    subContent: EMPTY_DOCUMENT,
    fonts: [...fonts],
    defaultFont: FALLBACK_FONT,
    queryFonts: false,
  });
  let isReady = false;
  let shown: string | null = null;
  /** One record for all moments: many are asked for in a second. */
  const moment = { mediaTime: NEVER, expectedDisplayTime: 0, width: 0, height: 0 };

  const draw = (repaint: boolean) => {
    if (!isReady) return;
    moment.width = self.film.width;
    moment.height = self.film.height;
    void surface.manualRender(moment, repaint);
  };
  /** By file. A font that couldn't be had is asked for again with the next document. */
  const added = new Map<string, Promise<unknown>>();
  const addFont = (file: string) => {
    if (!added.has(file)) {
      const adding = fetchFont(file).then((bytes) => surface.renderer.addFonts(bytes));
      added.set(
        file,
        adding.catch(() => added.delete(file)),
      );
    }
    return added.get(file);
  };
  const load = async () => {
    const needed = ON_DEMAND_FONTS.filter(({ family }) => shown?.includes(`\\fn${family}`));
    await Promise.all(needed.map(({ file }) => addFont(file)));
    await surface.renderer.setTrack(shown ?? EMPTY_DOCUMENT);
    draw(true);
  };
  void surface.ready.then(() => {
    isReady = true;
    void load();
  });

  const self: AssSurface = {
    canvas,
    film: { width: 1080, height: 1920 },
    show(assText) {
      if (assText === shown) return;
      shown = assText;
      if (isReady) void load();
    },
    drawAt(seconds) {
      const mediaTime = seconds ?? NEVER;
      if (mediaTime === moment.mediaTime) return;
      moment.mediaTime = mediaTime;
      draw(false);
    },
  };
  return self;
}
