// What scrolling through all emoji costs the page in each frame, with the stand-in as their host:
// node scripts/stickers/bench-picker.mjs
import { mkdtempSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadAppModules } from '../app-modules.mjs';
import { buildApplication } from '../build.mjs';
import { runApplication } from '../running-app.mjs';

const FRAMES = 300;

await buildApplication();
const { makeVideo, openEditor, startStandIn } = await loadAppModules(`
  export * from './test/sea-editor.ts';
  export * from './test/fixtures/stand-in/stand-in.ts';`);
const standIn = await startStandIn();
// Has to come before the application starts, since a process gets its environment at its start.
process.env.QX_DEV_ASSET_HOST = standIn.baseUrl;
const folder = mkdtempSync(join(tmpdir(), 'bench-picker-'));
const app = await runApplication(join(folder, 'data'));
const { page } = app;

/**
 * Runs inside the page: evaluate sends only the function's source, so constants of this module are
 * out of reach and come in as arguments.
 */
async function scroll(frames, step) {
  const grid = document.querySelector('[data-sticker-grid]');
  for (let frame = 0; frame < frames; frame += 1) {
    grid.scrollTop += step;
    // Waiting for a frame after each step keeps the browser from merging several steps into one.
    await new Promise(requestAnimationFrame);
  }
}

try {
  const segments = [{ id: 'a', sourceStart: 0, sourceEnd: 2 }];
  const video = makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast');
  await openEditor(app, video, { type: 'add-clip', clipId: 'clip', title: '클립', segments });
  for (const name of ['요소[role="tab"]', '스티커[role="button"]', '이모지[role="radio"]']) {
    await page.locator(`::-p-aria(${name})`).click();
  }
  // Without this wait the grid could still be absent, and scroll would fail on null.
  await page.locator('[data-sticker-grid] img').wait();
  // Measures the processor time of the page's thread, which depends little on other work on the machine.
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const metrics = async () =>
    Object.fromEntries(
      (await session.send('Performance.getMetrics')).metrics.map(({ name, value }) => [name, value]),
    );
  // The distances cancel out: 300 frames of 15 px and 300 of 40 px go down 16500 px, and 300 of
  // -55 px lead back to the start.
  for (const step of [15, 40, -55]) {
    const before = await metrics();
    await page.evaluate(scroll, FRAMES, step);
    const after = await metrics();
    // The metrics are running totals in seconds, hence the difference. If TaskDuration grows by
    // 0.6 over 300 frames, that makes 2.0 ms a frame.
    const perFrame = (name) => ((1000 * (after[name] - before[name])) / FRAMES).toFixed(1);
    console.log(
      `${step} px a frame: the page works ${perFrame('TaskDuration')} ms of every ${perFrame('Timestamp')} ms`,
    );
  }
  console.log(`load ${loadavg()[0].toFixed(1)}`);
} finally {
  // The application quits first because its data lies in the folder that is removed last.
  await app.quit();
  standIn.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
