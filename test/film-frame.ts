import type { Page } from 'puppeteer-core';
import { mediaSrc } from '#shared/media-src.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';

/** How far the stage is from a frame of a film: on average, and how many percent of the pixels are plainly others. */
export function distanceToFilm(page: Page, filmUrl: string, frame: number) {
  return page.evaluate(
    async (src, second) => {
      const film = document.createElement('video');
      film.src = src;
      film.currentTime = second;
      await new Promise((seeked) => film.addEventListener('seeked', seeked, { once: true }));
      const surfaces = [...document.querySelectorAll<HTMLCanvasElement>('main canvas')];
      const { width, height } = surfaces[0]!;
      const pixelsOf = (...layers: CanvasImageSource[]) => {
        const target = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
        target.imageSmoothingQuality = 'high';
        for (const layer of layers) target.drawImage(layer, 0, 0, width, height);
        return target.getImageData(0, 0, width, height).data;
      };
      const [stage, shown] = [pixelsOf(...surfaces), pixelsOf(film)];
      let sum = 0;
      let others = 0;
      for (let at = 0; at < stage.length; at += 4) {
        const apart = Math.max(
          ...[0, 1, 2].map((channel) => Math.abs(stage[at + channel]! - shown[at + channel]!)),
        );
        sum += apart;
        if (apart > 48) others += 1;
      }
      const count = stage.length / 4;
      return { mean: sum / count, others: (100 * others) / count };
    },
    mediaSrc(filmUrl),
    (frame + 0.5) / 30,
  );
}

/** Stops the stage at a frame of a clip, and makes the clip's film. */
export async function filmAndStopAt(page: Page, project: Project, name: string, frame: number) {
  await page.locator('::-p-aria(클립)').click();
  await page.locator(`[role="menuitemradio"]::-p-text(${name})`).click();
  await page.keyboard.press('Home');
  for (let step = 0; step < frame; step += 1) await page.keyboard.press('ArrowRight');
  const film = await page.evaluate(async (payload) => {
    const place = await qxDesktop!.shorts.pickSavePath({ title: payload.candidate?.title });
    return qxDesktop!.shorts.renderShort(payload, { saveTicket: place.canceled ? '' : place.ticket });
  }, buildPayload(project, name)!);
  if (film.canceled) throw new Error('no film was made');
  return film;
}
