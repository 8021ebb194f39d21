import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import type { KeyInput } from 'puppeteer-core';
import type { App } from './harness.ts';

/** Simulates a user's actions on the page. */
export function handsOn({ page }: App) {
  const { keyboard } = page;
  let pictures = 0;
  return {
    keyboard,
    async drop(paths: string | string[], at = { x: 600, y: 300 }) {
      // Waits until the page accepts drops. A screen that has just appeared doesn't yet.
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
        // The browser drops a file only after the page has accepted the drag, which takes a frame.
        await page.evaluate(() => new Promise((drawn) => void requestAnimationFrame(drawn)));
      }
    },
    sees: (text: string, limits: { timeout?: number } = {}) =>
      page.waitForFunction((wanted) => document.body.textContent.includes(wanted), limits, text),
    /** Clicks an element by its name. If the page moved it away at that moment, clicks again as a user would. */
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
        // The click may have loaded another document, which counts as a hit.
        isMissed = await press.evaluate((seen) => seen.isMissed).catch(() => false);
      }
    },
    /** Types a Korean syllable that an Enter finishes. The page must not take this Enter as one that sends the text. */
    async finishSyllable(text: string) {
      const session = await page.createCDPSession();
      await session.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
      await session.send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        key: 'Enter',
        windowsVirtualKeyCode: 229,
      });
      await session.send('Input.insertText', { text });
    },
    async chord(key: KeyInput) {
      await keyboard.down('Control');
      await keyboard.press(key);
      await keyboard.up('Control');
    },
    /** Drags from the middle of an element by this many pixels. */
    async drag(selector: string, dx: number, dy: number) {
      const { x, y, width, height } = (await (await page.locator(selector).waitHandle()).boundingBox())!;
      await page.mouse.move(x + width / 2, y + height / 2);
      await page.mouse.down();
      await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 5 });
      await page.mouse.up();
    },
    /** Moves the playhead to a time in seconds. */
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
      // Waits for content that loads slowly.
      await page.waitForNetworkIdle({ idleTime: 700, timeout: 10_000 }).catch(() => {});
      const path = join(
        env.QX_PICTURES,
        `${String(pictures).padStart(2, '0')} ${name}.png`,
      ) as `${string}.png`;
      await page.screenshot({ path });
    },
  };
}

/** Sets the window to the size in `QX_WINDOW`, such as 1280x680. */
export function sizeWindow({ page }: App): Promise<void> {
  const [width, height] = (env.QX_WINDOW ?? '1440x900').split('x').map(Number) as [number, number];
  return page.setViewport({ width, height });
}
