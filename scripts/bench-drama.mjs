// Compares the assembly of a 20 s episode with its ffmpeg pass alone.
//   node scripts/bench-drama.mjs [ROUNDS]
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadAppModules } from './app-modules.mjs';
import { compare } from './take-turns.mjs';

const app = await loadAppModules(`
  export * from './src/church/drama/assembly/build-drama.ts';
  export * from './src/church/drama/assembly/drama-args.ts';
  export * from './src/kit/process/run-process.ts';
  export * from './src/media/ffmpeg/picture-colours.ts';
  export * from './test/fixtures/stand-in/scratch-media.ts';`);

/**
 * The second at which each scene ends. A scene starts where the one before it ends, so they run
 * 0–4, 4–9.5, 9.5–16 and 16–20. The last end must match the film's `seconds`, and each scene needs
 * its entry in `MOTIONS`.
 */
const ENDS = [4, 9.5, 16, 20];
const MOTIONS = ['in', 'out', 'up', 'down'];
const dir = mkdtempSync(join(tmpdir(), 'bench-drama-'));

/**
 * Only the third scene, with index 2, gets a clip besides its picture. The others have `null`
 * there, so the film contains both kinds of scene.
 */
async function sceneOf(end, index) {
  const [image, clip] = [join(dir, `${index}.png`), index % 3 === 2 ? join(dir, `${index}.mp4`) : null];
  writeFileSync(image, await app.scenePicture(index + 1));
  if (clip) writeFileSync(clip, await app.sceneVideo(index + 1, 5.04));
  return { index, start: ENDS[index - 1] ?? 0, end, motion: MOTIONS[index], image, clip };
}

/**
 * Looks at the first stream only, so the picture must come first in the file.
 */
async function sourceColours(path) {
  const { stdout } = await app.runProcess('ffprobe', ['-v', 'error', '-show_streams', '-of', 'json', path]);
  return app.pictureColours(JSON.parse(stdout).streams[0]);
}

try {
  // The two pieces of the talk last 10 s each and so fill the 20 s. They are out of order, with
  // the later one first.
  const film = {
    scenes: await Promise.all(ENDS.map(sceneOf)),
    source: 'assets/sample/ko-talk.mp4',
    pieces: [
      { start: 40, end: 50 },
      { start: 5, end: 15 },
    ],
    seconds: 20,
    fontPath: 'node_modules/pretendard/dist/public/static/Pretendard-Bold.otf',
    outPath: join(dir, 'drama.mp4'),
  };
  // The plain pass doesn't convert colours.
  const plain = app.dramaArgs(film).map((arg) => arg.replace(/\[drawn\];\[drawn\][^[]+/, ''));
  const run = (args, options) => app.runProcess('ffmpeg', args, options);
  await compare(
    'drama assembly against its pass',
    Number(process.argv[2] ?? 3),
    () => void execFileSync('ffmpeg', plain),
    async () => {
      // A failed assembly is reported in its result. Without this check it would count as a very
      // quick round.
      if (!(await app.buildDrama({ ...film, run, sourceColours })).ok) throw new Error('the assembly failed');
    },
  );
} finally {
  rmSync(dir, { recursive: true, force: true });
}
