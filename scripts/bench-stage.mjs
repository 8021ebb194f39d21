// Measures the stage in the running application while a clip of many short cuts plays, a title is dragged over it and a
// caption is typed. The stage's own work is listed separately from the browser's copying of pictures, which takes
// almost no time with a graphics card.
//   node scripts/bench-stage.mjs [--layers] [VIDEO]
// With --layers ten layers are always visible, and two of them are dragged.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv, chdir } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';
import { runApplication } from './running-app.mjs';

/**
 * Twenty cuts of 1.2 seconds give a timeline of 24 seconds, longer than the 5 seconds that are
 * played, so the playback does not reach the end while it is measured.
 */
const CUTS = 20;
const CUT_SECONDS = 1.2;
const SECONDS = 5;

const hasLayers = argv.includes('--layers');
/**
 * Resolves the path before chdir below, because a relative VIDEO is meant from the folder the user
 * called from. The flag maps to an empty list, which flatMap drops, so it may stand before or
 * after the path. Without a path ownVideo stays undefined and a test clip is made.
 */
const [ownVideo] = argv.slice(2).flatMap((word) => (word === '--layers' ? [] : resolve(word)));
chdir(fileURLToPath(new URL('..', import.meta.url)));
await buildApplication();
const folder = mkdtempSync(join(tmpdir(), 'bench-stage-'));

function makeVideo() {
  const path = join(folder, 'talk.mp4');
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=60', '-f', 'lavfi', '-i', 'sine=d=60'];
  // At 30 frames a second, -g 150 lets key frames lie up to 5 seconds apart. The cuts start every
  // 2 seconds, so a jump to one of them often lands between key frames and the decoder has to work
  // its way there.
  const codec = ['-pix_fmt', 'yuv420p', '-preset', 'ultrafast', '-g', '150'];
  spawnSync('ffmpeg', ['-v', 'error', ...sources, ...codec, path], { stdio: 'inherit' });
  return path;
}

/**
 * Builds the layers from the cases of the frame tests, whose files are written below the same data
 * folder the application is started with.
 */
async function tenLayers() {
  const { layerCases } = await loadAppModules("export * from './test/layer-frames.ts';");
  const { kinds, moves, modes } = layerCases(join(folder, 'data'));
  const { picture, sticker, mosaic, text, rank, motion, effect } = kinds;
  // The looped copy needs its own path, since ffmpeg cannot write to the file it reads. A loop
  // count of 15 plays the input 16 times in all, and copying the streams avoids encoding again.
  const video = { ...kinds.video, path: join(folder, 'data', 'assets', 'long.mp4') };
  spawnSync('ffmpeg', [
    '-v',
    'error',
    '-stream_loop',
    '15',
    '-i',
    kinds.video.path,
    '-c',
    'copy',
    video.path,
  ]);
  const all = {
    video,
    sticker,
    spin: moves.spin,
    mosaic,
    rank,
    motion,
    effect,
    blend: modes.screen,
    picture,
    text,
  };
  // The order of the spreads matters: id, from and to replace those of the test case, so every
  // layer lasts the whole 24 seconds. The key becomes the id, by which the drags find their layer.
  // The place in the object sets the height: sticker is at place 1 and gets y = 0.12 + 0.03 =
  // 0.15.
  return Object.entries(all).map(([id, layer], place) => ({
    ...layer,
    ...(layer.kind === 'effect' && { loop: true }),
    id,
    from: 0,
    to: CUTS * CUT_SECONDS,
    // Keeps the two layers that are dragged away from the others.
    ...({ picture: { x: 0.02, y: 0.55 }, text: { x: 0.75, y: 0.58 } }[id] ?? { y: 0.12 + place * 0.03 }),
  }));
}

/** Makes a clip of short cuts with gaps between them, like a talk without its pauses. */
function projectOf(file, layers) {
  // Each cut takes 1.2 seconds from every 2 seconds of the source, which leaves gaps of 0.8
  // seconds. The last one runs from 38 to 39.2 seconds, so a video of one's own must be at least
  // that long.
  const segments = Array.from({ length: CUTS }, (_, place) => {
    const sourceStart = place * 2;
    const hand = { from: sourceStart, to: sourceStart + CUT_SECONDS };
    const words = { wordStart: null, wordEnd: null };
    const line = { captionId: `line-${place}`, text: `${place + 1}번째로 하는 말이에요`, hand, ...words };
    return {
      id: `cut-${place}`,
      sourceStart,
      sourceEnd: sourceStart + CUT_SECONDS,
      boundaryEditedByUser: true,
      captions: [{ ...line, fromSeconds: 0, toSeconds: CUT_SECONDS }],
    };
  });
  const design = { layers, captionAnimation: 'karaoke', title: { mode: 'fixed', line1: '무대 재기' } };
  const now = new Date().toISOString();
  // The source lists its length and size after the spread of the inspected file, so these fixed
  // values win over any that the inspection returned.
  return {
    id: 'bench',
    name: '무대 재기',
    version: 1,
    createdAt: now,
    updatedAt: now,
    dictionary: [],
    source: { ...file, durationSeconds: 60, width: 1920, height: 1080, fingerprint: '' },
    clips: [{ id: 'clip', title: '클립', hook: '', design, segments }],
  };
}

/** Runs in the page before its own scripts. */
function watch() {
  // Puppeteer sends this function to the page as text, so it can use nothing from this script's
  // scope. Its results leave the page through window.work.
  const work = { frames: [], pictures: [], commits: 0 };
  window.work = work;
  let copying = 0;
  const copy = CanvasRenderingContext2D.prototype.drawImage;
  // Has to be a plain function, because the canvas context arrives as this. The time of each copy
  // is added up until the next frame callback starts.
  CanvasRenderingContext2D.prototype.drawImage = function (...picture) {
    const from = performance.now();
    copy.apply(this, picture);
    copying += performance.now() - from;
  };
  const request = window.requestAnimationFrame.bind(window);
  // Times each callback and takes off the copying done inside it: a callback of 9 ms with 6 ms in
  // drawImage counts as 3 ms of own work. Two callbacks in one browser frame make two entries. The
  // id of the request is still returned, so cancelling keeps working.
  window.requestAnimationFrame = (draw) =>
    request((time) => {
      const from = performance.now();
      copying = 0;
      draw(time);
      work.frames.push(performance.now() - from - copying);
      if (copying > 0) work.pictures.push(copying);
    });
  // React looks for this hook while it loads and reports each commit to it, so it must exist
  // before the page's scripts run. The other members are there because React calls them too.
  window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
    supportsFiber: true,
    renderers: new Map(),
    inject: () => 1,
    onScheduleFiberRoot() {},
    onCommitFiberUnmount() {},
    onPostCommitFiberRoot() {},
    onCommitFiberRoot: () => {
      work.commits += 1;
    },
  };
}

const { page, quit } = await runApplication(join(folder, 'data'));

try {
  const path = ownVideo ?? makeVideo();
  const file = await page.evaluate((videoPath) => qxDesktop.shorts.inspectVideo({ videoPath }), path);
  const project = projectOf(file, hasLayers ? await tenLayers() : undefined);
  await page.evaluate((made) => qxDesktop.project.create({ ...made, project: made }), project);
  // The function takes effect only from the next load of the page, hence the reload. That reload
  // also comes after the project was created, so the page can list it.
  await page.evaluateOnNewDocument(watch);
  await page.reload();
  await page.locator('::-p-text(무대 재기)').click();
  await page.locator('[data-stage-text="caption"]').wait();
  // Lets the work of opening the project die down, so that it is not counted in the first
  // measurement.
  await pause(3000);

  const measure = async (name, act) => {
    const before = await page.metrics();
    // Changes the fields of the same object instead of replacing it, because the wrappers in the
    // page hold a reference to that object.
    await page.evaluate(() => Object.assign(window.work, { frames: [], pictures: [], commits: 0 }));
    await act();
    const { frames, pictures, commits } = await page.evaluate(() => window.work);
    const after = await page.metrics();
    const seconds = after.Timestamp - before.Timestamp;
    // Picks a value by its share of the sorted list: of five times, 0.5 gives index 2, the median,
    // and 1 gives index 4, the longest. An empty list gives an undefined entry, which becomes 0,
    // as when no picture was copied.
    const at = (times, share) =>
      times.toSorted((one, other) => one - other)[Math.floor((times.length - 1) * share)] ?? 0;
    // Both metrics are in seconds, so the quotient is the part of the time in which the page's
    // main thread was busy: 2 of 5 seconds is 40 %.
    const busy = (after.TaskDuration - before.TaskDuration) / seconds;
    console.log(
      `${name.padEnd(8)} own work a frame: ${at(frames, 0.5).toFixed(2)} ms, longest ${at(frames, 1).toFixed(1)} ms;`,
      `copying a picture: ${at(pictures, 0.5).toFixed(1)} ms;`,
      `${(frames.length / seconds).toFixed(0)} frames and ${(pictures.length / seconds).toFixed(0)} pictures a second;`,
      `React drew ${commits} times; page busy ${(100 * busy).toFixed(0)} %`,
    );
  };

  await measure('playing', async () => {
    await page.keyboard.press('Space');
    await pause(SECONDS * 1000);
    await page.keyboard.press('Space');
  });
  await page.keyboard.press('Home');
  const drag = async (name, selector) => {
    // The box is read before measuring starts, so the search for the element is not part of the
    // result.
    const { x, y, width, height } = await (await page.locator(selector).waitHandle()).boundingBox();
    await measure(name, async () => {
      await page.mouse.move(x + width / 2, y + height / 2);
      await page.mouse.down();
      for (let step = 0; step < 120; step += 1) {
        // Swings 40 pixels to each side while moving down by almost 60 pixels, so nearly every
        // step changes the position. With pauses of 10 ms the 120 steps take at least 1.2 seconds.
        await page.mouse.move(x + width / 2 + 40 * Math.sin(step / 9), y + height / 2 + step / 2);
        await pause(10);
      }
      await page.mouse.up();
    });
    await page.keyboard.press('Escape');
  };
  if (hasLayers) {
    await drag('picture', '[data-stage-layer="picture"]');
    await drag('text', '[data-stage-layer="text"]');
  } else await drag('dragging', '[data-stage-text="title"]');
  await page.locator('[data-stage-text="caption"]').click();
  await measure('typing', () =>
    page.keyboard.type('말하는 대로 적히는 자막을 길게 적어 봐요', { delay: 60 }),
  );
} finally {
  // The application must have ended before the folder goes, since its data lies in there.
  await quit();
  rmSync(folder, { recursive: true, force: true });
}
// Ends the process even if something still keeps the event loop alive. After an error this line is
// not reached, and the error itself ends the script.
process.exit();
