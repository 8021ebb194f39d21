// Measures a long project in the running application: a source of two hours with 20,000 words and 30 clips, one of them
// with 60 cuts and one of the whole source. The page's work is processor time, which depends little on other work on
// the machine. How soon the timeline fills is measured by the clock.
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { loadAppModules } from './app-modules.mjs';
import { runApplication } from './running-app.mjs';

const SECONDS = 7200;
const WORDS = 20_000;
/**
 * 20,000 words make 2,858 sentences, the last of which has a single word.
 */
const SENTENCE_WORDS = 7;
/**
 * Seven words take 1.68 of the 2.52 seconds that a sentence is given, so 0.84 seconds of pause
 * remain.
 */
const WORD_SECONDS = 0.24;
/**
 * The pointer moves in one drag, and also the number by which that drag's script time is divided.
 */
const MOVES = 60;
const TYPED = '길고 긴 강의에서 가장 중요한 한마디';

const { applyCommand, createMediaProtocolUrl, emptyProject, TALK } = await loadAppModules(`
  export { createMediaProtocolUrl } from './src/bridge/media-url.ts';
  export { applyCommand } from './src/shared/project/project-reducer.ts';
  export { emptyProject } from './src/shared/project/project-types.ts';
  export { TALK } from './src/ui/editor-fixture.ts';
`);

/**
 * Spreads the words evenly over the whole source. Word 10, the fourth of the second sentence,
 * starts at 2.52 + 3 × 0.24 = 3.24 seconds and ends at 3.48.
 */
function longTranscript() {
  const texts = TALK.flatMap(([text]) => text.split(' '));
  const sentenceSeconds = (SECONDS / WORDS) * SENTENCE_WORDS;
  const words = Array.from({ length: WORDS }, (_, index) => {
    // Words come in sentences with a pause after each.
    const at = Math.floor(index / SENTENCE_WORDS) * sentenceSeconds + (index % SENTENCE_WORDS) * WORD_SECONDS;
    const start = Number(at.toFixed(2));
    return {
      index,
      text: texts[index % texts.length],
      start,
      end: Number((start + WORD_SECONDS).toFixed(2)),
      p: 0.9,
    };
  });
  // Rounding up keeps the incomplete last sentence, so every word belongs to one.
  const sentences = Array.from({ length: Math.ceil(WORDS / SENTENCE_WORDS) }, (_, index) => {
    const said = words.slice(index * SENTENCE_WORDS, (index + 1) * SENTENCE_WORDS);
    const [first, last] = [said[0], said.at(-1)];
    const text = said.map((word) => word.text).join(' ');
    return { index, text, start: first.start, end: last.end, wordStart: first.index, wordEnd: last.index };
  });
  return { language: 'ko', words, sentences };
}

function longProject(path) {
  // Returns the two commands that make a clip from pairs of start and length in seconds. The id is
  // also the title, and `editClip` finds the clip by that text.
  const clip = (clipId, cuts) => [
    {
      type: 'add-clip',
      clipId,
      title: clipId,
      segments: cuts.map(([sourceStart, length], place) => ({
        id: `${clipId}-${place}`,
        sourceStart,
        sourceEnd: sourceStart + length,
      })),
    },
    { type: 'set-title', clipId, title: { mode: 'fixed', line1: clipId } },
  ];
  const size = { durationSeconds: SECONDS, width: 1920, height: 1080 };
  const source = {
    ...size,
    path,
    name: 'long.mp4',
    fingerprint: '',
    playbackUrl: createMediaProtocolUrl(path),
  };
  // The last of these cuts runs from 100 + 59 × 110 = 6590 to 6593 seconds, still within the
  // source.
  const sixty = Array.from({ length: 60 }, (_, place) => [100 + place * 110, 3]);
  // The three named clips and the 27 others make 30. The others overlap nowhere: each lasts 45
  // seconds and they start 250 seconds apart.
  return [
    { type: 'set-source', source },
    { type: 'set-transcript', transcript: longTranscript() },
    ...clip('half-minute', [[610, 30]]),
    ...clip('sixty-cuts', sixty),
    ...clip('two-hours', [[0, SECONDS]]),
    ...Array.from({ length: 27 }, (_, place) => clip(`other-${place}`, [[place * 250, 45]])).flat(),
  ].reduce(applyCommand, emptyProject('long', '긴 강의', new Date().toISOString()));
}

/** Prints the script time for each step, and the longest task until the edit is saved. */
async function measure(page, name, steps, act) {
  // `steps` must equal the number of inputs that `act` sends, since the script time is divided by
  // it.
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const scriptMs = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.find((metric) => metric.name === 'ScriptDuration').value;
  };
  // The metadata category supplies the thread names by which the page's main thread is found
  // below.
  await page.tracing.start({ categories: ['disabled-by-default-devtools.timeline', '__metadata'] });
  const before = await scriptMs();
  await act();
  // Read before the pause, so it covers only script run while `act` was going on. The trace
  // continues for two more seconds and so also catches tasks that follow the edit.
  const script = ((await scriptMs()) - before) / steps;
  await pause(2000);
  const { traceEvents } = JSON.parse(Buffer.from(await page.tracing.stop()));
  // More than one renderer may appear in the trace, so tasks are matched by process and thread
  // together.
  const threads = traceEvents.filter(({ args }) => args?.name === 'CrRendererMain');
  const tasks = traceEvents
    .filter(
      ({ name, pid, tid }) => name === 'RunTask' && threads.some((own) => own.pid === pid && own.tid === tid),
    )
    .map(({ tdur = 0 }) => tdur / 1000);
  // A trace can hold very many tasks. Reducing them avoids passing each as an argument to
  // `Math.max`, and gives 0 when there are none.
  const longest = tasks.reduce((most, task) => Math.max(most, task), 0);
  const nodes = await page.evaluate(() => document.querySelectorAll('*').length);
  console.log(
    `${name.padEnd(32)} script a step: ${script.toFixed(1)} ms; longest task: ${longest.toFixed(0)} ms; ${nodes} elements`,
  );
  await session.detach();
}

/** Runs in the page. Opens the project by its card, and returns how long each part of the editor took to appear. */
async function timeOpening(card) {
  // A missing canvas or one without width counts as empty. The width is checked first because
  // `getImageData` throws for an area of zero width.
  const hasInk = (canvas) =>
    canvas?.width > 0 &&
    canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean);
  const parts = {
    editor: () => document.querySelector('[data-cut]'),
    waveform: () => hasInk(document.querySelector('canvas:has(~ ol [data-cut])')),
    pictures: () => document.querySelector('[data-cut] [style*="background-image"]'),
  };
  const times = {};
  // The clock starts just before the click, so the click's own handling is included.
  const from = performance.now();
  card.click();
  // Looks every 25 ms until all three parts have been seen, with no time limit. Each time may
  // therefore be late by about one interval, and a part keeps the time at which it was first seen.
  while (Object.keys(times).length < Object.keys(parts).length) {
    await new Promise((done) => setTimeout(done, 25));
    for (const [name, isThere] of Object.entries(parts))
      if (!(name in times) && isThere()) times[name] = Math.round(performance.now() - from);
  }
  return times;
}

/** Edits a clip. The edges of its first cut are dragged inwards by about `reach` pixels. */
async function editClip(page, clipId, reach) {
  const { keyboard, mouse } = page;
  const press = (name, role) => page.locator(`::-p-aria(${name}[role="${role}"])`).click();
  await press('클립', 'button');
  await page.locator(`::-p-text(${clipId})`).click();
  await press('대본', 'tab');
  await pause(3000);

  // The double click on the first word comes before measuring, so only typing the replacement and
  // confirming it count, as one step.
  await page.locator('[data-token]').click({ count: 2 });
  await measure(page, `${clipId}: a word`, 1, async () => {
    await keyboard.type('고침');
    await keyboard.press('Enter');
  });

  // The handles come in page order: start, then end. A direction of -1 pulls the end to the left
  // and 1 pulls the start to the right, so both shorten the cut.
  const edges = await page.$$('[data-cut]:first-child [role="slider"]');
  for (const [edge, handle, way] of [
    ['end', edges[1], -1],
    ['start', edges[0], 1],
  ]) {
    // Measured anew for each handle, since the drag before may have moved it.
    const { x, y, width } = await handle.boundingBox();
    const move = (by) => mouse.move(x + width / 2 + way * by, y + 4);
    await move(0);
    await mouse.down();
    await measure(page, `${clipId}: a move of the ${edge}`, MOVES, async () => {
      // The factor swings between about 0.1 and 2.1, so the edge goes back and forth but never
      // outwards past its origin. A reach of 5 gives about 0.5 to 10.5 pixels, and one of 70 about
      // 7 to 147.
      for (let step = 0; step < MOVES; step += 1) await move(reach * (1.1 + Math.sin(step / 8)));
    });
    await mouse.up();
    await pause(1500);
  }

  await press('제목', 'tab');
  await press('첫째 줄', 'textbox');
  await pause(2000);
  // The delay spaces the keys out, so that the page can respond to each one separately.
  await measure(page, `${clipId}: a key`, TYPED.length, () => keyboard.type(TYPED, { delay: 150 }));
  await page.evaluate(() => document.activeElement.blur());
}

export async function measureLongProject() {
  const folder = mkdtempSync(join(tmpdir(), 'long-project-'));
  const path = join(folder, 'shorts-source-media', 'long.mp4');
  // Creates the folder that holds the video, since ffmpeg doesn't create missing folders.
  mkdirSync(join(path, '..'));
  const loop = ['-stream_loop', '-1', '-i', 'assets/sample/ko-talk.mp4', '-t', String(SECONDS), '-c', 'copy'];
  spawnSync('ffmpeg', ['-v', 'error', ...loop, path], { stdio: 'inherit' });
  const { page, quit } = await runApplication(folder);
  try {
    const project = longProject(path);
    // The project was built without a fingerprint, so the application computes it from the
    // finished video before the project is saved.
    await page.evaluate(async (made) => {
      const { fingerprint } = await qxDesktop.project.fingerprint({ path: made.source.path });
      const project = { ...made, source: { ...made.source, fingerprint } };
      await qxDesktop.project.create({ id: project.id, name: project.name, project });
    }, project);
    // The project was created behind the page's back, and loading the page again lets its card
    // appear.
    await page.reload();
    const card = await page.locator(`::-p-text(${project.name})`).waitHandle();
    // Keeps the work of starting up out of the opening times.
    await pause(3000);
    console.log('ms after the press on the project:', await page.evaluate(timeOpening, card));
    // Cuts of three seconds leave little room for a drag, so the reach is small here and much
    // larger for the clip of two hours.
    await editClip(page, 'sixty-cuts', 5);
    await editClip(page, 'two-hours', 70);
    console.log(`load: ${loadavg()[0].toFixed(1)}`);
  } finally {
    await quit();
    rmSync(folder, { recursive: true, force: true });
  }
}
