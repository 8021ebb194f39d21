// Measures a two-hour talk that is one clip of some 800 parts, in turn with one of ten minutes: the time from an input
// to the next frame, and the work of the page's thread. Frames are late on a busy machine, but the thread's own time
// changes little.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { loadAppModules } from './app-modules.mjs';
import { median } from './measures.mjs';
import { runApplication } from './running-app.mjs';

/**
 * Each name doubles as the project's name, by which its card is found in the page, and each number
 * is a length in seconds that also names the video, such as 7200.mp4.
 */
const TALKS = { 'ten minutes': 600, 'two hours': 7200 };
const ROUNDS = 2;
/** The talk consists of parts of this many words, with a pause after each that is cut out. */
const PART = { words: 25, seconds: 9 };
/**
 * Five divides the 25 words of a part, so no sentence runs across a pause.
 */
const SENTENCE_WORDS = 5;
/**
 * The 25 words of a part fill 25 × 0.32 = 8 of its 9 seconds, which leaves a pause of one second.
 */
const WORD_SECONDS = 0.32;

const {
  cleanCutSettings,
  applyCommand,
  createMediaProtocolUrl,
  emptyProject,
  longformCommands,
  newId,
  TALK,
} = await loadAppModules(`
    export { createMediaProtocolUrl } from './src/bridge/media-url.ts';
    export { cleanCutSettings } from './src/editing/longform/cut-settings.ts';
    export { longformCommands } from './src/editing/longform/long-cut.ts';
    export { applyCommand } from './src/shared/project/project-reducer.ts';
    export { emptyProject, newId } from './src/shared/project/project-types.ts';
    export { TALK } from './src/ui/editor-fixture.ts';
  `);

/**
 * Makes up evenly spaced speech by repeating the fixture's words. Two hours give 7200 / 9 × 25 =
 * 20,000 words in 4,000 sentences. Ten minutes give 1666.67, which `Array.from` cuts to 1,666
 * words, so the 333 whole sentences leave out the last word.
 */
function transcriptOf(seconds) {
  const texts = TALK.flatMap(([text]) => text.split(' '));
  const words = Array.from({ length: (seconds / PART.seconds) * PART.words }, (_, index) => {
    // Word 27 is the third word of the second part: 1 × 9 + 2 × 0.32 = 9.64 seconds.
    const start = Math.floor(index / PART.words) * PART.seconds + (index % PART.words) * WORD_SECONDS;
    // Rounding removes floating-point residue, so that within a part a word ends at exactly the
    // time at which the next one starts.
    const [from, to] = [start, start + WORD_SECONDS].map((time) => Number(time.toFixed(2)));
    return { index, text: texts[index % texts.length], start: from, end: to, p: 0.9 };
  });
  const sentences = Array.from({ length: words.length / SENTENCE_WORDS }, (_, index) => {
    const said = words.slice(index * SENTENCE_WORDS, (index + 1) * SENTENCE_WORDS);
    const [first, last] = [said[0], said.at(-1)];
    const text = said.map((word) => word.text).join(' ');
    // `wordEnd` is the index of the last word itself, not the one after it.
    return { index, text, start: first.start, end: last.end, wordStart: first.index, wordEnd: last.index };
  });
  return { language: 'ko', words, sentences };
}

/**
 * Builds the project with the application's own reducer. The fingerprint stays empty here, since
 * only the running application can supply it; `measureLongCut` fills it in before saving.
 */
function talkProject(name, durationSeconds, path) {
  const source = {
    ...{ durationSeconds, width: 1920, height: 1080, path, name: `${name}.mp4`, fingerprint: '' },
    playbackUrl: createMediaProtocolUrl(path),
  };
  const heard = [
    { type: 'set-source', source },
    { type: 'set-transcript', transcript: transcriptOf(durationSeconds) },
  ].reduce(applyCommand, emptyProject(newId(), name, new Date().toISOString()));
  const ask = { settings: cleanCutSettings({}), title: name };
  // The commands are worked out from the project that already has its source and transcript, and
  // are then applied to that same project.
  return longformCommands(heard, null, ask, newId).reduce(applyCommand, heard);
}

/** Runs in the page. After each input, records when the next frame was drawn. */
function noteFrames() {
  // `step` empties and reads this list. A reload starts a new one, because the function runs again
  // in each new document.
  window.frameMs = [];
  for (const type of ['keydown', 'pointermove', 'wheel'])
    window.addEventListener(
      type,
      ({ timeStamp }) =>
        requestAnimationFrame(() => {
          // A frame callback runs before the page is painted. A message posted from it is handled
          // as a later task, so the time noted includes the drawing. It also includes any wait
          // before the input was handled, since `timeStamp` is when the event arose.
          const drawn = new MessageChannel();
          drawn.port1.onmessage = () => window.frameMs.push(performance.now() - timeStamp);
          drawn.port2.postMessage(null);
        }),
      true,
    );
}

const press = (page, name, role) => page.locator(`::-p-aria(${name}[role="${role}"])`).click();

/**
 * Waits for the element and returns its centre in the viewport. The point goes stale if the page
 * scrolls or zooms afterwards.
 */
async function middleOf(page, selector) {
  const { x, y, width, height } = await (await page.locator(selector).waitHandle()).boundingBox();
  return [x + width / 2, y + height / 2];
}

/** Edits the open clip in several ways, and returns how long each took. */
async function measureActions(page) {
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // The metric is a running total in seconds of processor time, so only the difference between two
  // readings means anything.
  const threadMs = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration').value;
  };
  const took = {};
  /**
   * Measures the time from the last input of `act` to the next frame, and the work of the page's thread until it rests.
   */
  const step = async (name, act, restMs = 200) => {
    await page.evaluate('frameMs.length = 0');
    const before = await threadMs();
    await act();
    await pause(restMs);
    await page.waitForFunction('frameMs.length > 0');
    // An action with a modifier key sends two keydown events, and the last entry belongs to the
    // key that acts.
    const frame = await page.evaluate('frameMs.at(-1)');
    // The second reading comes after the rest, so work that the page puts off for up to `restMs`
    // counts too.
    took[name] = [...(took[name] ?? []), { frame, thread: (await threadMs()) - before }];
  };
  const { keyboard, mouse } = page;
  const held = async (modifier, key) => {
    await keyboard.down(modifier);
    await keyboard.press(key);
    await keyboard.up(modifier);
  };

  await press(page, '제목', 'tab');
  await press(page, '첫째 줄', 'textbox');
  await pause(1000);
  // Letters and deletions alternate, so ten keys leave the title as it was.
  for (let key = 0; key < 10; key += 1)
    await step('a key in the title', () => keyboard.press(key % 2 === 0 ? 'a' : 'Backspace'));
  // With the text box still focused, Home and the arrows would move its text cursor.
  await page.evaluate(() => document.activeElement.blur());
  // Starts at the beginning, since a project opens where it was left.
  await keyboard.press('Home');
  for (let key = 0; key < 10; key += 1) await step('an arrow', () => keyboard.press('ArrowRight'));

  await press(page, '대본', 'tab');
  await pause(1000);
  const word = await middleOf(page, '[data-token="3"]');
  await mouse.move(...word);
  // Six notches down and six up bring the script back, so the click below can reuse the point
  // measured before scrolling.
  for (let notch = 0; notch < 12; notch += 1)
    await step('a wheel notch over the script', () => mouse.wheel({ deltaY: notch < 6 ? 100 : -100 }));

  await mouse.click(...word);
  // Selecting and its pause lie outside `step`, so that only the deletion is measured.
  for (let words = 0; words < 4; words += 1) {
    await held('Shift', 'ArrowRight');
    await pause(300);
    await step('taking out words', () => keyboard.press('Delete'), 600);
  }
  for (let words = 0; words < 4; words += 1) await step('undo', () => held('Control', 'z'), 600);

  // Drags the second cut, since the first one has lost words.
  const cut = '[data-cut] ~ [data-cut]';
  // Without a matching element the comparison is with undefined and gives false, so the loop below
  // goes on zooming.
  const isWide = () =>
    page.evaluate((selector) => document.querySelector(selector)?.getBoundingClientRect().width > 80, cut);
  // The trim pulls the edge in by as much as 4 × 12 = 48 pixels, which a cut wider than 80 pixels
  // can take.
  while (!(await isWide())) {
    await keyboard.press('+');
    await pause(300);
  }
  await mouse.click(...(await middleOf(page, cut)));
  await pause(1000);
  const [x, y] = await middleOf(page, `${cut} [role="slider"]:last-of-type`);
  await mouse.move(x, y);
  await mouse.down();
  // This first small move is made before measuring, so the steps below time a drag that is already
  // under way. They cycle through 12, 24, 36 and 48 pixels.
  await mouse.move(x - 5, y);
  // Moves far enough for the edge to reach another word.
  for (let move = 0; move < 15; move += 1)
    await step('a step of a trim', () => mouse.move(x - 12 * (1 + (move % 4)), y), 100);
  await mouse.up();
  await session.detach();
  return took;
}

/** `kept`: a folder that keeps the talks with their pictures for the next time. */
export async function measureLongCut(kept) {
  const folder = kept ? resolve(kept) : mkdtempSync(join(tmpdir(), 'long-cut-'));
  // A kept folder that exists is taken as filled: neither videos nor projects are made again.
  // After a change to the talks, use another folder or delete this one.
  const isNew = !kept || !existsSync(folder);
  const fileOf = (seconds) => join(folder, 'shorts-source-media', `${seconds}.mp4`);
  if (isNew) {
    mkdirSync(join(folder, 'shorts-source-media'), { recursive: true });
    // Repeats the sample without end, and `-t` below stops it at the wanted length. Copying the
    // streams avoids encoding two hours of video.
    const loop = ['-stream_loop', '-1', '-i', 'assets/sample/ko-talk.mp4'];
    for (const seconds of Object.values(TALKS)) {
      const args = ['-v', 'error', ...loop, '-t', String(seconds), '-c', 'copy', fileOf(seconds)];
      spawnSync('ffmpeg', args, { stdio: 'inherit' });
    }
  }
  const { page, quit } = await runApplication(folder);
  // This takes effect only in documents loaded later, hence the reload before each measurement.
  await page.evaluateOnNewDocument(noteFrames);
  try {
    for (const [name, seconds] of isNew ? Object.entries(TALKS) : [])
      await page.evaluate(
        async (project, range) => {
          // The project arrives as a serialised copy, so changing it here doesn't touch the
          // script's own object.
          const { path } = project.source;
          const { fingerprint } = await qxDesktop.project.fingerprint({ path });
          project.source.fingerprint = fingerprint;
          await qxDesktop.project.create({ id: project.id, name: project.name, project });
          const wish = { projectId: project.id, videoPath: path, fingerprint, ranges: [range] };
          await qxDesktop.media.prepareTimeline(wish);
        },
        talkProject(name, seconds, fileOf(seconds)),
        { startSeconds: 0, endSeconds: seconds },
      );
    const all = {};
    // The talks take turns within a round, so that a slow change in the machine's load affects
    // both.
    for (let round = 0; round < ROUNDS; round += 1)
      for (const name of Object.keys(TALKS)) {
        await page.reload();
        await page.locator(`::-p-text(${name})`).click();
        await page.locator('::-p-aria(제목[role="tab"])').wait();
        // Lets the work of opening the project die down before the first reading.
        await pause(4000);
        for (const [action, steps] of Object.entries(await measureActions(page))) {
          // Steps are grouped by action and then by talk, and those of both rounds go into one
          // median.
          all[action] ??= {};
          all[action][name] = [...(all[action][name] ?? []), ...steps];
        }
      }
    for (const [action, byTalk] of Object.entries(all)) {
      const texts = Object.entries(byTalk).map(([name, steps]) => {
        const [frame, thread] = ['frame', 'thread'].map((field) =>
          median(steps.map((step) => step[field]))
            .toFixed(0)
            .padStart(4),
        );
        return `${name}: frame after ${frame} ms, thread ${thread} ms`;
      });
      console.log(`${action.padEnd(34)}${texts.join('   ')}`);
    }
    console.log(`load: ${loadavg()[0].toFixed(1)}`);
  } finally {
    // The application is stopped first because it works in the folder that is then removed.
    await quit();
    if (!kept) rmSync(folder, { recursive: true, force: true });
  }
}
