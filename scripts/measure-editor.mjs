// Lists which components of the editor are rendered while somebody plays, trims and types, and the longest frame of
// each action. Only components that move should be listed.
//   node scripts/measure-editor.mjs [guides | long | cuts [FOLDER]]
// guides: a platform's screen and all guides are shown over the stage. long: measures the long project in the real
// application instead. cuts: measures a long talk that is cut into hundreds of parts.
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { fileURLToPath } from 'node:url';
import puppeteer from 'puppeteer-core';
import { createServer } from 'vite';
import { buildApplication } from './build.mjs';

const SECONDS = 3;

/** Runs in the page. Counts which components React draws in each commit, as its developer tools do. */
function countDrawn() {
  const PERFORMED_WORK = 1;
  window.drawn = new Map();
  const visit = (fiber) => {
    for (let each = fiber; each; each = each.sibling) {
      const name = typeof each.type === 'function' && each.type.name;
      if (name && each.alternate && each.flags & PERFORMED_WORK)
        window.drawn.set(name, (window.drawn.get(name) ?? 0) + 1);
      // React keeps the same object for a subtree that it skipped.
      if (each.child !== each.alternate?.child) visit(each.child);
    }
  };
  window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
    supportsFiber: true,
    renderers: new Map(),
    inject: () => 1,
    onScheduleFiberRoot() {},
    onCommitFiberUnmount() {},
    onPostCommitFiberRoot() {},
    onCommitFiberRoot: (_id, root) => visit(root.current),
  };
}

/** Actions that run in the page. Each may do something at its start, at its end and in every frame between. */
const ACTIONS = {
  play: `({ start: () => playhead.play(), end: () => playhead.pause() })`,
  scrub: `({
    frame: (step) => playhead.seek((step / 30) % playhead.get().length, { dragging: true }),
    end: () => playhead.endDrag(),
  })`,
  trim: '({})',
  title: `({
    frame(step) {
      const clipId = editor.get().clip.id;
      const command = { type: 'set-title', clipId, title: { line1: '제목 ' + step } };
      editor.dispatchCoalesced(command, 'measure');
    },
  })`,
};

/** Mouse movements during an action. They continue until the returned function is called. */
const HANDS = {
  /** Drags the end of the first cut back and forth. */
  async trim(page) {
    await page.locator('[data-cut]').click();
    const handle = await page.locator('[data-cut] [role="slider"]:last-of-type').waitHandle();
    const { x, y, width, height } = await handle.boundingBox();
    // Converts seconds to pixels, since the timeline's scale varies. Fixed distances would let the edge snap to the
    // same word, which is no edit.
    const pxPerSecond = await page.$eval('[data-cut]', (block) => {
      const [{ sourceStart, sourceEnd }] = window.editor.get().clip.segments;
      return block.getBoundingClientRect().width / (sourceEnd - sourceStart);
    });
    const move = (seconds) => page.mouse.move(x + width / 2 - seconds * pxPerSecond, y + height / 2);
    await move(0);
    await page.mouse.down();
    let isOver = false;
    const moves = (async () => {
      for (let step = 0; !isOver; step += 1) await move(1.3 + 1.15 * Math.sin(step / 20));
    })();
    return async () => {
      isOver = true;
      await moves;
      await page.mouse.up();
    };
  },
};

/** Runs in the page. Performs an action for some seconds, and measures its frames. */
async function measure({ start, frame, end }, seconds) {
  await new Promise((done) => setTimeout(done, 500));
  window.drawn.clear();
  start?.();
  const gaps = [];
  const from = performance.now();
  for (let step = 0, before = from; before - from < seconds * 1000; step++) {
    frame?.(step);
    const now = await new Promise(requestAnimationFrame);
    gaps.push(now - before);
    before = now;
  }
  end?.();
  gaps.sort((one, other) => one - other);
  return {
    frames: gaps.length,
    usualMs: Math.round(gaps[gaps.length >> 1]),
    longestMs: Math.round(gaps.at(-1)),
    drawn: Object.fromEntries([...window.drawn].sort(([, one], [, other]) => other - one)),
  };
}

if (['long', 'cuts'].includes(process.argv[2])) {
  process.chdir(fileURLToPath(new URL('..', import.meta.url)));
  await buildApplication();
  if (process.argv[2] === 'long') await (await import('./long-project.mjs')).measureLongProject();
  else await (await import('./long-cut.mjs')).measureLongCut(process.argv[3]);
  process.exit();
}

const server = await createServer({ server: { port: 0, hmr: false }, logLevel: 'error' });
await server.listen();
const module = fileURLToPath(new URL('../src/platform/browser/find-browser.ts', import.meta.url));
const { findBrowser } = await server.ssrLoadModule(module);
const { platform, env } = process;
const browser = await puppeteer.launch({
  executablePath: findBrowser({ platform, env, home: homedir(), exists: existsSync }),
  args: ['--no-sandbox', '--autoplay-policy=no-user-gesture-required'],
});
const page = await browser.newPage();
await page.setViewport({ width: 1440, height: 900 });
await page.evaluateOnNewDocument(countDrawn);
if (process.argv[2] === 'guides') {
  const guides = JSON.stringify({ deadzone: true, grid: true, platform: 'tiktok' });
  await page.evaluateOnNewDocument((text) => localStorage.setItem('stage-guides', text), guides);
}
await page.goto(`${server.resolvedUrls.local[0]}editor.html`, { waitUntil: 'networkidle0' });
await page.waitForFunction('window.editor?.get().clip');
const session = await page.createCDPSession();
await session.send('Performance.enable', { timeDomain: 'threadTicks' });
/** Returns the processor time of the page's thread, which depends less on a busy machine than the frames do. */
async function busySeconds() {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration').value;
}
for (const [name, action] of Object.entries(ACTIONS)) {
  const letGo = await HANDS[name]?.(page);
  const before = await busySeconds();
  const result = await page.evaluate(`(${measure})(${action}, ${SECONDS})`);
  const processorMs = Math.round(1000 * ((await busySeconds()) - before));
  await letGo?.();
  console.log(name, JSON.stringify({ processorMs, ...result }, null, 2));
}
await browser.close();
await server.close();
