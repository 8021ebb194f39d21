// Opens the built page that draws photo videos in a browser, without the application.
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import puppeteer from 'puppeteer-core';
import { loadAppModules } from '../app-modules.mjs';

const { findBrowser } = await loadAppModules(`export * from './src/platform/browser/find-browser.ts';`);

const FOLDERS = {
  stage: 'build/church/photo-stage',
  fonts: 'build/assets/fonts',
  decor: 'assets/church/photo-decor',
};
const TYPES = { html: 'text/html', css: 'text/css', js: 'text/javascript' };

/** Opens the page. `runFile` returns the file for the address `qx-media://run/NAME`. No request leaves the browser. */
export async function openStagePage(runFile) {
  const browser = await puppeteer.launch({
    executablePath: findBrowser({
      platform: process.platform,
      env: process.env,
      home: homedir(),
      exists: existsSync,
    }),
    args: ['--no-sandbox'],
  });
  const page = await browser.newPage();
  await page.setRequestInterception(true);
  page.on('request', async (request) => {
    const [, , route, name = ''] = new URL(request.url()).pathname.split('/');
    const body = await readFile(route === 'run' ? runFile(name) : `${FOLDERS[route]}/${name}`).catch(
      () => null,
    );
    const answer = body ? { body, contentType: TYPES[name.split('.').at(-1)] } : { status: 404 };
    // Fails if the page no longer needs the picture.
    await request.respond(answer).catch(() => {});
  });
  await page.goto('http://127.0.0.1/media/stage/stage.html');
  return {
    page,
    async build(plan, assets) {
      await page.setViewport({ width: plan.width, height: plan.height });
      return page.evaluate((...given) => globalThis.__build(...given), plan, assets);
    },
    seek: (...moments) => page.evaluate((...given) => globalThis.__seek(...given), ...moments),
    capture: () => page.screenshot({ optimizeForSpeed: true }),
    close: () => browser.close(),
  };
}
