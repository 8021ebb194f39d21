// Makes the sample videos: node scripts/make-samples.mjs [id…]. They are kept in the repository, so this runs only when
// a text or a picture changes. Besides what the application needs it takes espeak-ng and libespeak-ng-dev. With --scenes
// it only writes the proposed scenes anew.
import { execFile } from 'node:child_process';
import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import puppeteer from 'puppeteer-core';
import { loadAppModules } from './app-modules.mjs';
import { mixSound } from './samples/sound.mjs';
import { speakText, transcriptOf } from './samples/speech.mjs';
import { TEXTS } from './samples/texts.mjs';

const run = promisify(execFile);
const FOLDER = 'assets/sample';
/** The folder with the pictures of the page's cards. */
const CARDS = 'src/ui/public/samples';
const FRAME_RATE = 30;
const FONT = 'node_modules/pretendard/dist/public/static/Pretendard-Bold.otf';

/**
 * Opens a page that is ready to draw: the drawing code is bundled in memory as one plain script,
 * and the font is embedded in the HTML as base64, so the page needs no server. Each call bundles
 * anew, and the caller gets a page of its own.
 */
async function openStage(browser) {
  const { outputFiles } = await build({
    entryPoints: ['scripts/samples/picture/main.mjs'],
    bundle: true,
    format: 'iife',
    write: false,
  });
  const font = (await readFile(FONT)).toString('base64');
  const page = await browser.newPage();
  await page.setContent(`
    <style>@font-face { font-family: Pretendard; font-weight: 700; src: url(data:font/otf;base64,${font}) }</style>
    <canvas width="1920" height="1080"></canvas>`);
  // Nothing in the HTML uses the font, so the browser wouldn't load it by itself, and a canvas
  // doesn't wait for fonts: text drawn too early would appear in a fallback font.
  await page.evaluate(() => document.fonts.load('700 20px Pretendard'));
  await page.addScriptTag({ content: outputFiles[0].text });
  return page;
}

/**
 * The five digits must match the pattern %05d.jpg in encode. Frame 90 becomes 00090.jpg.
 */
const frameName = (frame) => `${String(frame).padStart(5, '0')}.jpg`;

/** Draws the frames in several browser pages in parallel. */
async function drawFrames(film, dir) {
  const browser = await puppeteer.launch({
    executablePath: process.env.QX_DESKTOP_BROWSER ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
  // This is one iterator, not an array, and all pages share it: each takes the next free frame, so
  // no frame is drawn twice and a slow page holds up nobody. With an array, every page would draw
  // the whole film. A film of 20 seconds gives the frames 0 to 599.
  const frames = Array.from({ length: film.seconds * FRAME_RATE }, (_, index) => index).values();
  const draw = async () => {
    const page = await openStage(browser);
    // Sends the film to the page once, so that each frame has to pass only its time.
    await page.evaluate((given) => Object.assign(globalThis, { film: given }), film);
    for (const frame of frames) {
      // The callback runs in the page and can't see variables of this script, hence the argument
      // and the globals. The split drops the prefix of the data URL and keeps the base64 text.
      const jpeg = await page.evaluate((time) => {
        globalThis.drawMoment(globalThis.film, time);
        return document.querySelector('canvas').toDataURL('image/jpeg', 0.96).split(',')[1];
      }, frame / FRAME_RATE);
      await writeFile(join(dir, frameName(frame)), Buffer.from(jpeg, 'base64'));
    }
  };
  try {
    await Promise.all(Array.from({ length: Math.min(4, availableParallelism()) }, draw));
  } finally {
    await browser.close();
  }
}

/** Converts the colours of JPEG frames to those of a video. */
const COLOURS =
  'scale=in_range=full:out_range=limited:in_color_matrix=bt601:out_color_matrix=bt709,format=yuv420p';
/**
 * These only label the stream; the filter in COLOURS converts the pixels. Both must name the same
 * standard, or players show wrong colours.
 */
const TAGS = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
/** Makes the encoder write identical files for identical input. */
const EXACT = '-map_metadata -1 -fflags +bitexact -flags:v +bitexact -flags:a +bitexact'.split(' ');

async function encode(dir, sound, file) {
  await run('ffmpeg', [
    ...['-v', 'error', '-y', '-framerate', String(FRAME_RATE), '-i', join(dir, '%05d.jpg'), '-i', sound],
    ...['-vf', COLOURS, '-c:v', 'libx264', '-preset', 'slow', '-crf', '26', '-tune', 'animation'],
    // Gives more bits to the soft walls, since the flat drawings need few.
    ...['-aq-mode', '3', '-g', '150', '-c:a', 'aac', '-b:a', '96k', ...TAGS, ...EXACT],
    ...['-shortest', '-movflags', '+faststart', file],
  ]);
}

const drawCard = (frame, file) =>
  run('ffmpeg', [
    ...['-v', 'error', '-y', '-i', frame, '-vf', 'scale=640:-2:flags=lanczos', '-q:v', '4', ...EXACT, file],
  ]);

const { sampleSessionFromText } = await loadAppModules(
  "export * from './src/editing/proposals/text-session.ts';",
);

/**
 * Reads the transcript from its file, so that --scenes works without speaking the text again. In a
 * full run the transcript must therefore be written first. The session's first candidate gives its
 * reason to every scene, and the scenes replace all its candidates.
 */
async function writeScenes({ id, genre, scenes }) {
  const transcript = JSON.parse(await readFile(join(FOLDER, `${id}-transcript.json`), 'utf8'));
  const { sentences } = transcript;
  // A scene begins at the first sentence that starts with its opening words and ends with the
  // sentence before the next scene, so scenes must be listed in the order of the film. With 12
  // sentences and the starts 0, 4 and 9, they cover the sentences 0–3, 4–8 and 9–11.
  const starts = scenes.map(({ opens }) => sentences.findIndex(({ text }) => text.startsWith(opens)));
  if (starts.includes(-1)) throw new Error(`${id}: no sentence opens a scene`);
  const session = sampleSessionFromText(transcript, 0, genre);
  const [{ reason }] = session.candidates;
  const candidates = scenes.map(({ title, hook, strong }, place) => ({
    id: `${session.id}-${place + 1}`,
    title,
    hook,
    reason,
    startSeconds: sentences[starts[place]].start,
    endSeconds: sentences[(starts[place + 1] ?? sentences.length) - 1].end,
    emphasisKeywords: strong.map((text) => ({ text, color: 'yellow' })),
  }));
  await writeFile(join(FOLDER, `${id}-session.json`), `${JSON.stringify({ ...session, candidates })}\n`);
}

// Leaves before the arguments are read as ids and before anything is compiled or drawn.
if (process.argv.includes('--scenes')) {
  for (const text of TEXTS) await writeScenes(text);
  process.exit();
}

const wanted = process.argv.slice(2);
const work = await mkdtemp(join(tmpdir(), 'samples-'));
try {
  const speak = join(work, 'speak');
  await run('cc', ['-O1', '-o', speak, 'scripts/samples/speak.c', '-lespeak-ng']);
  await mkdir(FOLDER, { recursive: true });
  await mkdir(CARDS, { recursive: true });
  for (const text of TEXTS.filter(({ id }) => wanted.length === 0 || wanted.includes(id))) {
    const { id, card } = text;
    const dir = join(work, id);
    await mkdir(dir);
    const { seconds, lines, tracks } = await speakText(text, speak, dir);
    const write = (name, value) =>
      writeFile(join(FOLDER, `${id}-${name}.json`), `${JSON.stringify(value)}\n`);
    await write('transcript', transcriptOf(lines));
    await writeScenes(text);
    const sound = await mixSound(text, tracks, seconds, dir);
    await drawFrames({ id, lines, seconds }, dir);
    // The video is encoded in the temporary folder and copied when it is complete, so a failed
    // encoding leaves the previous sample untouched.
    const film = join(dir, 'film.mp4');
    await encode(dir, sound, film);
    await copyFile(film, join(FOLDER, `${id}.mp4`));
    // The card is given in seconds and has to hit an existing frame: 3 means 00090.jpg. It is
    // taken from the drawn JPEG, which must still be there, so this comes before the folder is
    // removed.
    await drawCard(join(dir, frameName(card * FRAME_RATE)), join(CARDS, `${id}.jpg`));
    // Frees the frames of this sample before the next one is drawn, so they don't pile up.
    await rm(dir, { recursive: true });
    console.log(`${id}: ${seconds} s`);
  }
} finally {
  await rm(work, { recursive: true, force: true });
}
