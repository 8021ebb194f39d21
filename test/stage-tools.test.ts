import { join } from 'node:path';
import type { KeyInput, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor } from './sea-editor.ts';

/** With a folder in `QX_PICTURES`, every step leaves its picture there, in both sizes of the window. */
async function picture(page: Page, name: string): Promise<void> {
  const folder = process.env.QX_PICTURES;
  if (!folder) return;
  for (const [width, height] of [
    [1280, 680],
    [1440, 900],
  ] as const) {
    await page.setViewport({ width, height });
    await new Promise((drawn) => setTimeout(drawn, 700));
    await page.screenshot({ path: join(folder, `${name}-${width}.png`) });
  }
}

async function withControl(page: Page, key: KeyInput): Promise<void> {
  const held = process.platform === 'darwin' ? 'Meta' : 'Control';
  await page.keyboard.down(held);
  await page.keyboard.press(key);
  await page.keyboard.up(held);
}

const boxOf = (page: Page, selector: string) =>
  page.$eval(selector, (element) => element.getBoundingClientRect().toJSON() as DOMRect);

test('the stage is zoomed and panned, and the timeline adds what the clip lacks', async () => {
  const video = makeVideo(join(newFolder('stage-tools'), 'sea.mp4'), '-preset', 'ultrafast');
  const app = await startApp();
  const { page } = app;
  const segments = [{ id: 'first', sourceStart: 0, sourceEnd: 4 }];
  await openEditor(app, video, { type: 'add-clip', clipId: 'clip', title: '바다', segments });
  await picture(page, 'plain');

  const frame = () => boxOf(page, '[data-stage-frame]');
  const whole = await frame();
  await withControl(page, '=');
  await withControl(page, '=');
  await expect.poll(async () => (await frame()).height).toBeCloseTo(2 * whole.height, 0);
  await page.mouse.move(whole.x + 20, whole.y + 80);
  await page.mouse.wheel({ deltaY: -5000 });
  // It stops where the frame ends.
  await expect.poll(async () => (await frame()).top).toBeCloseTo(whole.top, 0);
  await page.locator('::-p-aria(보는 곳)').click();
  await page.keyboard.press('ArrowDown');
  await expect.poll(async () => (await frame()).top).toBeLessThan(whole.top - whole.height / 2);
  await withControl(page, '0');
  await expect.poll(frame).toEqual(whole);
  await withControl(page, '=');
  await picture(page, 'zoomed');
  await withControl(page, '0');

  await page.locator('::-p-aria(올렸을 때 모습[role="button"])').click();
  await page.locator('::-p-aria(가려지는 곳[role="switch"])').click();
  for (const name of ['YouTube', 'Instagram', 'TikTok']) {
    await page.locator(`[role="menuitemradio"]::-p-text(${name})`).click();
    await page.waitForSelector(`[data-chrome="${name.toLowerCase()}"]`);
    await picture(page, name);
    await page.locator('::-p-aria(안내선[role="switch"])').click();
  }
  await page.keyboard.press('Escape');

  await app.quit();
});
