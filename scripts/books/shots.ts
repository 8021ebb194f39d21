import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { BoundingBox, Page } from 'puppeteer-core';
import sharp from 'sharp';
import { onTestFinished } from 'vitest';
import { startStandIn } from '../../test/fixtures/stand-in/stand-in.ts';
import { handsOn } from '../../test/hands.ts';
import { newFolder } from '../../test/harness.ts';
import { signIn, startAgainst } from '../../test/sign-in.ts';

/** Sizes the window. Pictures get twice a screen's resolution, for print. */
export const shotWindow = (page: Page, width = 1280, height = 800) =>
  page.setViewport({ width, height, deviceScaleFactor: 2 });

async function savePicture(book: string, name: string, picture: Uint8Array): Promise<void> {
  const folder = join('src', 'guides', 'img', book);
  mkdirSync(folder, { recursive: true });
  await sharp(picture)
    .resize(1600, 1600, { fit: 'inside', withoutEnlargement: true })
    .webp({ quality: 86, smartSubsample: true })
    .toFile(join(folder, `${name}.webp`));
}

/**
 * Saves a picture of a part of the page: a box, or the area around some elements. In an area larger than 620 by 460 the
 * letters get too small for print.
 */
export async function saveShot(
  page: Page,
  book: string,
  name: string,
  part: string[] | BoundingBox,
  margin = 12,
) {
  await page.mouse.move(0, 0);
  await page.waitForNetworkIdle({ idleTime: 700, timeout: 10_000 }).catch(() => {});
  const boxes = Array.isArray(part)
    ? await Promise.all(
        part.map(async (each) => (await (await page.locator(each).waitHandle()).boundingBox())!),
      )
    : [part];
  const view = page.viewport()!;
  const x = Math.max(0, Math.min(...boxes.map((box) => box.x)) - margin);
  const y = Math.max(0, Math.min(...boxes.map((box) => box.y)) - margin);
  const width = Math.min(view.width, Math.max(...boxes.map((box) => box.x + box.width)) + margin) - x;
  const height = Math.min(view.height, Math.max(...boxes.map((box) => box.y + box.height)) + margin) - y;
  const clip = { x, y, width, height };
  await savePicture(book, name, await page.screenshot({ clip, captureBeyondViewport: false }));
}

/**
 * Starts the application with the stand-in, signed in and with a channel to post to. The returned `shot` saves the
 * book's pictures.
 */
export async function startForShots(book: string, userDataDir?: string) {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const saved = join(newFolder('shots'), 'saved');
  const app = await startAgainst(standIn, { userDataDir, args: [`--qx-smoke-output-dir=${saved}`] });
  const { page } = app;
  await signIn(app, standIn);
  standIn.social.connect('youtube');
  return {
    ...handsOn(app),
    app,
    page,
    standIn,
    shot: (name: string, part: Parameters<typeof saveShot>[3], margin?: number) =>
      saveShot(page, book, name, part, margin),
    boxOf: async (selector: string) => (await (await page.locator(selector).waitHandle()).boundingBox())!,
  };
}
