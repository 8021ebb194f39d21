// Measures the making of person masks in the built application against the segmenter alone in a plain page, and the
// core's memory for a short and a long cut. Linux only. Usage: node scripts/bench-masks.mjs [seconds of the long cut]
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import puppeteer from 'puppeteer-core';
import { loadAppModules } from './app-modules.mjs';
import { megabytesOf } from './measures.mjs';
import { runApplication } from './running-app.mjs';

const VIDEO = resolve('assets/sample/ko-talk.mp4');
const SIZE = { width: 640, height: 360 };
const BATCH = 8;
/**
 * Without an argument the cuts last 5 and 30 seconds.
 */
const LENGTHS = [5, Number(process.argv[2] ?? 30)];

const { pageSource, PERSON_SEGMENT_ASSET_FILES, sampleProject } = await loadAppModules(`
  export * from './src/vision/masks/segmenter-page.ts';
  export * from './src/shared/testing/sample-project.ts';`);

/**
 * Returns the milliseconds for each frame when all frames are already in the page, and the network requests of the
 * page.
 */
async function segmenterAlone(batches) {
  // Chromium refuses to start its sandbox for root, so the flag is added for user id 0 alone.
  const args = process.getuid() === 0 ? ['--no-sandbox'] : [];
  const executablePath = execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim();
  const browser = await puppeteer.launch({ executablePath, args });
  try {
    const page = await browser.newPage();
    const outside = [];
    // The right side of `||` runs when the test fails, so `outside` collects the addresses that
    // are neither blob: nor file:.
    page.on('request', (request) => /^(blob|file):/.test(request.url()) || outside.push(request.url()));
    await page.goto(pathToFileURL('build/ui/person-segment.html').href);
    const bytes = Object.entries(PERSON_SEGMENT_ASSET_FILES).map(([name, file]) => [
      name,
      readFileSync(join('build/assets/person-segment', file), 'base64'),
    ]);
    const frame = [
      '-frames:v',
      '1',
      '-s',
      `${SIZE.width}x${SIZE.height}`,
      '-f',
      'rawvideo',
      '-pix_fmt',
      'rgba',
    ];
    // One raw frame takes 640 × 360 × 4 = 921,600 bytes. That fits in the 1 MiB of output that
    // execFileSync accepts by default; a larger SIZE would also need `maxBuffer`.
    bytes.push([
      'frame',
      execFileSync('ffmpeg', ['-v', 'error', '-i', VIDEO, ...frame, '-'], { encoding: 'base64' }),
    ]);
    // The function runs in the page and sees no variables of this script, so the texts, size and
    // count go in as arguments.
    await page.evaluate(
      (texts, size, count) => {
        const asset = (name) => Uint8Array.fromBase64(texts[name]);
        const frames = Array.from({ length: count }, () => asset('frame'));
        // `take` hands out the same decoded frames for each batch and `give` drops what it gets,
        // so no transport of pictures is timed.
        globalThis.qxSeg = { asset, take: () => ({ ...size, frames }), give() {} };
      },
      Object.fromEntries(bytes),
      SIZE,
      BATCH,
    );
    if ((await page.evaluate(pageSource())) !== true) throw new Error('the segmenter did not start');
    // This first batch is not timed, which keeps one-off work out of the figure.
    await page.evaluate('__personSeg()');
    const from = performance.now();
    for (let batch = 0; batch < batches; batch += 1) await page.evaluate('__personSeg()');
    // With 12 batches of 8 frames, 960 ms in total would give 10 ms a frame.
    return { ms: (performance.now() - from) / batches / BATCH, outside };
  } finally {
    await browser.close();
  }
}

const dir = mkdtempSync(join(tmpdir(), 'bench-masks-'));
const { page, pid, quit } = await runApplication(dir);
try {
  const file = await page.evaluate((videoPath) => qxDesktop.shorts.inspectVideo({ videoPath }), VIDEO);
  for (const seconds of LENGTHS) {
    // This finishes and closes its browser before the application makes masks, so the two don't
    // compete for the processor.
    const alone = await segmenterAlone(12);
    // The id contains the length, so each cut gets a project of its own. The inspected fields of
    // the video replace those of the sample.
    const project = {
      ...sampleProject,
      id: `bench-${seconds}`,
      source: { ...sampleProject.source, ...file },
    };
    const made = await page.evaluate(
      async (project, end) => {
        await qxDesktop.project.create({ id: project.id, name: project.name, project });
        const of = { projectId: project.id, videoPath: project.source.path };
        const { personMask } = qxDesktop.shorts;
        // `answer` stays null until the masks are made, which is what the loop below waits for.
        let [answer, slowest] = [null, 0];
        personMask.make({ ...of, segments: [{ id: 'cut', start: 0, end }] }).then((given) => {
          answer = given;
        });
        // While the masks are being made, this times one small request to the core about every 100
        // ms and keeps the longest wait.
        while (!answer) {
          const from = performance.now();
          await qxDesktop.jobs.get();
          slowest = Math.max(slowest, performance.now() - from);
          await new Promise((done) => setTimeout(done, 100));
        }
        const { meta } = await personMask.read({ ...of, start: 0, end });
        return { ms: answer.elapsedMs, frames: meta.frames, slowest };
      },
      project,
      seconds,
    );
    // The start of the window is spread over all frames, so it weighs more on a short cut than on
    // a long one.
    const ms = made.ms / made.frames;
    // VmHWM is the highest resident memory of a process so far. Nothing resets it between the
    // lengths, so the second figure includes the first run.
    console.log(
      `${seconds} s, ${made.frames} frames: ${ms.toFixed(1)} ms a frame with the window's start, segmenter alone`,
      `${alone.ms.toFixed(1)} (${(ms / alone.ms).toFixed(2)} times); core at most ${megabytesOf(pid, 'VmHWM')} MB, slowest answer`,
      `${Math.round(made.slowest)} ms; outside requests ${alone.outside.length}; load ${loadavg()[0].toFixed(1)}`,
    );
  }
} finally {
  // The application must end before its data folder is deleted, or it could still write there.
  await quit();
  rmSync(dir, { recursive: true, force: true, maxRetries: 5 });
}
