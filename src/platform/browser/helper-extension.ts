import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, WebWorker } from 'puppeteer-core';

const MANIFEST = {
  manifest_version: 3,
  version: '1',
  permissions: ['notifications'],
  background: { service_worker: 'worker.js' },
};

export interface Notice {
  id: number;
  title: string;
  body: string;
}

interface HelperOptions {
  dir: string;
  /** The name of the sender in notices. */
  name: string;
  onNoticeClick(id: number): void;
}

/** A script for the page that returns its icon as the address of a PNG. Notices need a picture and don't accept SVG. */
export const ICON_SCRIPT = `(async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 160 });
  const icon = Object.assign(new Image(), { src: document.querySelector('link[rel=icon]')?.href ?? '' });
  // A hidden page can't decode images on request, but the load event still comes.
  await new Promise((done) => (icon.onload = icon.onerror = done));
  if (icon.naturalWidth) canvas.getContext('2d').drawImage(icon, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL();
})()`;

/**
 * An extension for functions that a browser offers only to extensions: zooming a tab, muting, and notices without the
 * page's address. It has no code of its own, since the core sends it the calls. It is installed at the first call,
 * which most runs never make.
 */
export function createHelperExtension(browser: Browser, { dir, name, onNoticeClick }: HelperOptions) {
  let installed: Promise<WebWorker> | null = null;

  async function install(): Promise<WebWorker> {
    await mkdir(dir, { recursive: true });
    await writeFile(join(dir, 'manifest.json'), JSON.stringify({ ...MANIFEST, name }));
    await writeFile(join(dir, 'worker.js'), '');
    const id = await browser.installExtension(dir);
    const target = await browser.waitForTarget(
      (each) => each.type() === 'service_worker' && each.url().includes(id),
      { timeout: 5000 },
    );
    const worker = (await target.worker())!;
    worker.client.on('Runtime.bindingCalled', ({ payload }) => onNoticeClick(Number(payload)));
    await worker.client.send('Runtime.addBinding', { name: 'tellClick' });
    return worker;
  }

  async function run(script: string): Promise<void> {
    installed ??= install();
    await (await installed).evaluate(script);
  }

  return {
    /** Runs an expression in which `tab` is the window's tab. */
    onTab: (expression: string) => run(`chrome.tabs.query({}).then(([tab]) => ${expression})`),

    /** The browser shows the notice through the system, or draws it itself when the system has no notices. */
    notify: ({ id, title, body }: Notice, iconUrl: string) =>
      run(`
        self.onNoticeClick ??= (id) => {
          chrome.notifications.clear(id);
          tellClick(id);
        };
        chrome.notifications.onClicked.addListener(onNoticeClick);
        chrome.notifications.create('${id}', ${JSON.stringify({ type: 'basic', title, message: body, iconUrl })})`),
  };
}
