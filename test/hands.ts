import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import type { KeyInput } from 'puppeteer-core';
import type { App } from './harness.ts';

/** What a user does. */
export function handsOn({ page }: App) {
  const { keyboard } = page;
  let pictures = 0;
  return {
    keyboard,
    async drop(paths: string | string[], at = { x: 600, y: 300 }) {
      // A screen that has only just come doesn't listen yet.
      await page.waitForFunction(
        ({ x, y }) => {
          const dataTransfer = new DataTransfer();
          dataTransfer.items.add(new File([], ''));
          const over = new DragEvent('dragover', { dataTransfer, bubbles: true, cancelable: true });
          return document.elementFromPoint(x, y)?.dispatchEvent(over) === false;
        },
        {},
        at,
      );
      const session = await page.createCDPSession();
      const data = { items: [], files: [paths].flat(), dragOperationsMask: 1 };
      for (const type of ['dragEnter', 'dragOver', 'dragOver', 'drop'] as const) {
        await session.send('Input.dispatchDragEvent', { type, ...at, data });
        // The browser lets go only what the page has said it takes.
        await page.evaluate(() => new Promise((drawn) => void requestAnimationFrame(drawn)));
      }
    },
    sees: (text: string, limits: { timeout?: number } = {}) =>
      page.waitForFunction((wanted) => document.body.textContent.includes(wanted), limits, text),
    /** What comes late can move it away just then. A user sees that, and presses again. */
    async press(name: string, role = 'button') {
      const locator = page.locator(`::-p-aria(${name}[role="${role}"])`);
      for (let isMissed = true; isMissed; ) {
        const wanted = await locator.waitHandle();
        const press = await wanted.evaluateHandle((element) => {
          const seen = { isMissed: false };
          const note = ({ target }: Event) => {
            seen.isMissed = element.isConnected && !element.contains(target as Node);
          };
          addEventListener('pointerdown', note, { capture: true, once: true });
          return seen;
        });
        await locator.click();
        // A press can bring another document.
        isMissed = await press.evaluate((seen) => seen.isMissed).catch(() => false);
      }
    },
    async chord(key: KeyInput) {
      await keyboard.down('Control');
      await keyboard.press(key);
      await keyboard.up('Control');
    },
    /** From the middle of an element, by so many pixels. */
    async drag(selector: string, dx: number, dy: number) {
      const { x, y, width, height } = (await (await page.locator(selector).waitHandle()).boundingBox())!;
      await page.mouse.move(x + width / 2, y + height / 2);
      await page.mouse.down();
      await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 5 });
      await page.mouse.up();
    },
    /** The playhead, in seconds. */
    async goTo(seconds: number) {
      await keyboard.press('Home');
      await keyboard.down('Shift');
      for (let second = 0; second < seconds; second += 1) await keyboard.press('ArrowRight');
      await keyboard.up('Shift');
    },
    async picture(name: string) {
      if (!env.QX_PICTURES) return;
      mkdirSync(env.QX_PICTURES, { recursive: true });
      pictures += 1;
      // What comes slowly shall be in it.
      await page.waitForNetworkIdle({ idleTime: 700, timeout: 10_000 }).catch(() => {});
      const path = join(
        env.QX_PICTURES,
        `${String(pictures).padStart(2, '0')} ${name}.png`,
      ) as `${string}.png`;
      await page.screenshot({ path });
    },
  };
}

/** `QX_WINDOW=1280x680` tries a test in another window. */
export function sizeWindow({ page }: App): Promise<void> {
  const [width, height] = (env.QX_WINDOW ?? '1440x900').split('x').map(Number) as [number, number];
  return page.setViewport({ width, height });
}
