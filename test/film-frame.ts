import type { Page } from 'puppeteer-core';
import { mediaSrc } from '#shared/media-src.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';

/**
 * Compares the stage with a frame of a film, or with a still when `frame` is null. Returns the mean difference, the
 * percentage of clearly different pixels (`others`), and by how many pixels an edge is displaced (`reach`).
 */
export function distanceToFilm(page: Page, filmUrl: string, frame: number | null) {
  return page.evaluate(
    async (src, second) => {
      const film = document.createElement(second === null ? 'img' : 'video');
      film.src = src;
      if ('currentTime' in film) film.currentTime = second!;
      await new Promise((come) =>
        film.addEventListener(second === null ? 'load' : 'seeked', come, { once: true }),
      );
      const surfaces = [...document.querySelectorAll<HTMLCanvasElement>('[data-stage-frame] canvas')].filter(
        (canvas) => canvas.checkVisibility({ visibilityProperty: true }),
      );
      const { width, height } = surfaces[0]!;
      const pixelsOf = (...layers: (CanvasImageSource & HTMLElement)[]) => {
        const target = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
        target.imageSmoothingQuality = 'high';
        for (const layer of layers) {
          const mode = layer.style.mixBlendMode.replace('plus-', '') || 'source-over';
          target.globalCompositeOperation = mode as GlobalCompositeOperation;
          target.drawImage(layer, 0, 0, width, height);
        }
        return target.getImageData(0, 0, width, height).data;
      };
      const [stage, shown] = [pixelsOf(...surfaces), pixelsOf(film)];
      let sum = 0;
      let others = 0;
      let reach = 0;
      // A displaced edge leaves a band of differing pixels. The largest square that fits into them is as wide as that
      // band.
      const squares = new Uint16Array(stage.length / 4);
      for (let at = 0; at < stage.length; at += 4) {
        const apart = Math.max(
          ...[0, 1, 2].map((channel) => Math.abs(stage[at + channel]! - shown[at + channel]!)),
        );
        sum += apart;
        if (apart <= 48) continue;
        others += 1;
        const pixel = at / 4;
        squares[pixel] = 1 + Math.min(...[1, width, width + 1].map((back) => squares[pixel - back] ?? 0));
        reach = Math.max(reach, squares[pixel]);
      }
      const count = stage.length / 4;
      return { mean: sum / count, others: (100 * others) / count, reach };
    },
    mediaSrc(filmUrl),
    frame === null ? null : (frame + 0.5) / 30,
  );
}

/** Pauses the stage at a frame of a clip, and exports the clip. */
export async function filmAndStopAt(page: Page, project: Project, name: string, frame: number) {
  await page.locator('::-p-aria(클립)').click();
  await page.locator(`[role="menuitemradio"]::-p-text(${name})`).click();
  await page.keyboard.press('Home');
  for (let step = 0; step < frame; step += 1) await page.keyboard.press('ArrowRight');
  return filmOf(page, project, name);
}

export async function filmOf(page: Page, project: Project, name: string) {
  const film = await page.evaluate(async (payload) => {
    const place = await qxDesktop!.shorts.pickSavePath({ title: payload.candidate?.title });
    return qxDesktop!.shorts.renderShort(payload, { saveTicket: place.canceled ? '' : place.ticket });
  }, buildPayload(project, name)!);
  if (film.canceled) throw new Error('no film was made');
  return film;
}
