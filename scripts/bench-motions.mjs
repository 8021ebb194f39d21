// What motions cost: writing their events, drawing them, the picker and typing in the running application, and a film.
//   node scripts/bench-motions.mjs [events|drawing|page|film…]     all four without a word
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { argv, chdir, cpuUsage, execPath } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';
import { median } from './measures.mjs';
import { runApplication } from './running-app.mjs';

// The relative paths below, such as the folder of pictures and scripts/bench-render.mjs, count
// from the folder above this script.
chdir(fileURLToPath(new URL('..', import.meta.url)));
const work = mkdtempSync(join(tmpdir(), 'bench-motions-'));
const app = await loadAppModules(`
  export * from './src/motion/testing/cases.ts';
  export { MOTION_TEMPLATES } from './src/motion/catalogue.ts';
  export { motionDefaultPlace } from './src/motion/default-place.ts';
  export { createTwoRenderers } from './src/subtitles/testing/two-renderers.ts';
  export { makeVideo, openEditor } from './test/sea-editor.ts';
`);

const FILM = app.FRAMES['9:16'];
/**
 * The stage has the shape of the 9:16 film: 720 × 9 / 16 = 405.
 */
const STAGE = { width: 405, height: 720 };
const SECONDS = 3;

const layerOf = (template) => ({ template, from: 0, to: SECONDS, ...app.motionDefaultPlace(template) });
const ms = (value) => `${value.toFixed(1)} ms`;

/** Returns processor time in ms, which depends little on other work on the machine. */
function costOf(job, count) {
  const before = cpuUsage();
  for (let index = 0; index < count; index += 1) job(index);
  // Given an earlier reading, cpuUsage returns the difference in microseconds. For example, 30,000
  // µs over 10 runs are 3 ms each. The job must be synchronous, since nothing here waits for a
  // promise.
  const { user, system } = cpuUsage(before);
  return (user + system) / 1000 / count;
}

/**
 * The order matters to both callers: `events` takes the first entry as the worst, and `drawing`
 * takes the first ten for ffmpeg.
 */
const dearestFirst = (cost) =>
  app.MOTION_TEMPLATES.map((id) => ({ id, cost: cost(id) })).sort((one, other) => other.cost - one.cost);

function events() {
  const measure = () => dearestFirst((id) => costOf(() => app.drawn(layerOf(id)), 10));
  // The first round only warms up the compiler.
  measure();
  const costs = measure();
  const [usual, [worst]] = [median(costs.map(({ cost }) => cost)), costs];
  console.log(`events: ${ms(usual)} in the median (under 3), ${ms(worst.cost)} for ${worst.id} (under 30)`);
}

/** Measures all templates in the page's text renderer, and only the slowest ones in ffmpeg. */
async function drawing() {
  const renderers = await app.createTwoRenderers(STAGE);
  const documentOf = (id) => app.documentOf(FILM, app.drawn(layerOf(id)));
  const inPage = dearestFirst((id) => {
    // The document is written before the clock starts, so only the drawing counts.
    const text = documentOf(id);
    // The 15 runs draw different moments, 0.2 s apart from 0 to 2.8 s, so that a costly moment of
    // a motion isn't missed or counted alone.
    return costOf((index) => renderers.bitmapsInPage(text, (index * SECONDS) / 15), 15);
  });
  const inFfmpeg = (text) => {
    writeFileSync(join(work, 'one.ass'), text);
    // ffmpeg runs in the work folder, so the graph can name the document without its path. The
    // gray picture lasts 30 × 3 = 90 frames.
    const graph = `color=gray:s=${FILM.x}x${FILM.y}:r=30:d=${SECONDS},ass=one.ass:fontsdir=${renderers.fontsDir}`;
    const { stderr } = spawnSync('ffmpeg', ['-benchmark', '-filter_complex', graph, '-f', 'null', '-'], {
      cwd: work,
    });
    // `-benchmark` makes ffmpeg write its processor times to stderr. If that line is absent, the
    // match is null and taking it apart throws.
    const [, user, system] = /utime=([\d.]+)s stime=([\d.]+)s/.exec(stderr);
    // For example, 1.8 s of processor time over 90 frames gives 20 ms a frame.
    return (1000 * (Number(user) + Number(system))) / (30 * SECONDS);
  };
  // A document without events still costs the gray picture and the filter. This share is
  // subtracted below, so that the motion alone remains.
  const bare = inFfmpeg(app.documentOf(FILM, { styles: [], events: [] }));
  const both = inPage
    .slice(0, 10)
    .map(({ id, cost }) => ({ id, cost, film: inFfmpeg(documentOf(id)) - bare }));
  console.log(
    `a frame: ${ms(median(inPage.map(({ cost }) => cost)))} in the median on the stage; the dearest:`,
  );
  // The ten were chosen by their cost in the page; here they are ordered again by their cost in
  // the film, and five are printed.
  for (const { id, cost, film } of both.sort((one, other) => other.film - one.film).slice(0, 5))
    console.log(`  ${id.padEnd(18)} film ${ms(film)}, stage ${ms(cost)}`);
  renderers.close();
}

/**
 * Runs in the page. Measures how long the picker takes to show its first pictures, and the frames while it scrolls to
 * its end.
 */
async function openAndScroll() {
  // The promise's resolve function is itself the callback, so each frame resolves with its own
  // timestamp. The scroll below subtracts these timestamps.
  const frame = () => new Promise(requestAnimationFrame);
  const panel = document.querySelector('[role="tabpanel"]');
  const start = performance.now();
  [...panel.querySelectorAll('button')].find((card) => card.textContent === '모션').click();
  // `naturalWidth` is 0 until a picture has loaded, so images that are merely in the document
  // don't count.
  const isShown = () =>
    [...panel.querySelectorAll('img[data-motion]')].filter((still) => still.naturalWidth).length >= 6;
  while (!isShown()) await frame();
  const opening = performance.now() - start;
  const frames = [];
  // The scroll position can be a fraction while the two heights are rounded, so the loop stops one
  // pixel before the end instead of waiting for an exact match.
  for (let last = await frame(); panel.scrollTop + panel.clientHeight < panel.scrollHeight - 1; ) {
    panel.scrollTop += 80;
    const now = await frame();
    frames.push(now - last);
    last = now;
  }
  return { opening, frames };
}

/** Runs in the page. Measures the time from the next typed letter until the text on the stage changes. */
async function untilDrawn() {
  // A small canvas keeps the reading of pixels cheap, since it is repeated in each frame of the
  // wait.
  const probe = Object.assign(document.createElement('canvas'), { width: 180, height: 320 });
  const target = probe.getContext('2d', { willReadFrequently: true });
  const look = () => {
    target.clearRect(0, 0, probe.width, probe.height);
    // The canvas is looked up again each time, so one that was replaced after a keystroke is still
    // found.
    const texts = [...document.querySelectorAll('[data-stage-frame] div > canvas')].at(-1);
    target.drawImage(texts, 0, 0, probe.width, probe.height);
    // The sum of all channel values stands for the picture. A change that leaves the sum equal
    // goes unnoticed.
    return target.getImageData(0, 0, probe.width, probe.height).data.reduce((sum, level) => sum + level, 0);
  };
  const before = look();
  const start = performance.now();
  // The letter goes to the focused element, so the caller must have clicked the text field first.
  document.execCommand('insertText', false, '가');
  // The wait ends after 5 seconds even if nothing changes, and the result is then at least 5000
  // ms.
  while (look() === before && performance.now() - start < 5000) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}

async function page() {
  const pictures = 'src/ui/public/looks/motions';
  const bytes = readdirSync(pictures).reduce((sum, name) => sum + statSync(join(pictures, name)).size, 0);
  console.log(`pictures: ${(bytes / 1e6).toFixed(2)} MB (under 5)`);

  await buildApplication();
  const running = await runApplication(join(work, 'data'));
  const { page } = running;
  const press = (name) => page.locator(`::-p-aria(${name})`).click();
  try {
    // Takes every eleventh template. About six are visible at the same time.
    const layers = Array.from({ length: 19 }, (_, index) => {
      // The layers start at 4, 6 or 8 seconds and last two, so the last ones end with the cut at
      // 10. The 19 layers fall into groups of 7, 6 and 6.
      const from = 4 + (index % 3) * 2;
      // The id, times and kind come after the spread, so they replace what `layerOf` set. The last
      // index is 11 × 18 = 198, so the catalogue must hold at least 199 templates.
      return {
        ...layerOf(app.MOTION_TEMPLATES[11 * index]),
        id: `${index}`,
        kind: 'motion',
        lines: [],
        from,
        to: from + 2,
      };
    });
    await app.openEditor(
      running,
      app.makeVideo(join(work, 'sea.mp4'), '-preset', 'ultrafast'),
      {
        type: 'add-clip',
        clipId: 'clip',
        title: '바다',
        segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 10 }],
      },
      { type: 'set-design', clipId: 'clip', design: { layers } },
    );
    await press('요소[role="tab"]');
    await pause(3000);
    const { opening, frames } = await page.evaluate(openAndScroll);
    // Two beats at 60 Hz take 33.3 ms, so 34 counts only the frames that came later than that.
    const late = frames.filter((time) => time > 34).length;
    console.log(
      `picker: opens in ${ms(opening)} (under 300); ${late} of ${frames.length} frames of a scroll take over two beats`,
    );

    // The motion chosen here joins the 19 layers from above, which makes the 20 in the message.
    await press('세로 막대 그래프');
    await page.locator('textarea[aria-label="제목"]').click();
    const waits = [];
    for (let letter = 0; letter < 11; letter += 1) {
      // The first letter waits longer, so that the work of adding the motion isn't measured as
      // typing.
      await pause(letter === 0 ? 2000 : 400);
      waits.push(await page.evaluate(untilDrawn));
    }
    console.log(`typing in one of 20: ${ms(median(waits))} (under 150), longest ${ms(Math.max(...waits))}`);
  } finally {
    await running.quit();
  }
}

function film() {
  // The child writes straight to this terminal. execFileSync throws if it fails, which also ends
  // this run.
  execFileSync(execPath, ['scripts/bench-render.mjs', '--motions', '2'], { stdio: 'inherit' });
  console.log('(at most 1.15)');
}

try {
  for (const part of [events, drawing, page, film]) {
    // The words of the command line are the names of the functions, so renaming a function changes
    // the command. The parts run one after another and don't disturb each other's times.
    if (argv.length === 2 || argv.includes(part.name)) await part();
  }
  console.log(`load: ${loadavg()[0].toFixed(1)}`);
} finally {
  rmSync(work, { recursive: true, force: true });
}
// This ends the process even if something still keeps its event loop busy.
process.exit();
