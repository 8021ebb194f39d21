import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, WebWorker } from 'puppeteer-core';

const MANIFEST = {
  manifest_version: 3,
  name: 'Window',
  version: '1',
  background: { service_worker: 'worker.js' },
};

/**
 * Real page zoom and silence exist only for extensions. This one has no code of its own: the core sends the calls.
 * It is installed with the first call, which most runs never make.
 */
export function createHelperExtension(browser: Browser, dir: string) {
  let worker: Promise<WebWorker> | null = null;

  async function install(): Promise<WebWorker> {
    await mkdir(dir, { recursive: true });
    await writeFile(join(dir, 'manifest.json'), JSON.stringify(MANIFEST));
    await writeFile(join(dir, 'worker.js'), '');
    const id = await browser.installExtension(dir);
    const target = await browser.waitForTarget(
      (each) => each.type() === 'service_worker' && each.url().includes(id),
      { timeout: 5000 },
    );
    return (await target.worker())!;
  }

  /** Runs an expression with the window's own tab as `tab`. */
  return async (expression: string): Promise<void> => {
    worker ??= install();
    await (await worker).evaluate(`chrome.tabs.query({}).then(([tab]) => ${expression})`);
  };
}
