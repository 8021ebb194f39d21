// Compares making a plate of ten minutes, with the stand-in models, with encoding the same sound in ffmpeg. Also
// measures the worker's memory for 4 and for 40 minutes.
//   node scripts/bench-plates.mjs [ROUNDS]     needs a build
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { compare } from './take-turns.mjs';

const run = promisify(execFile);
const ffmpeg = (...args) => run('ffmpeg', ['-v', 'error', '-y', ...args]);
const { forkNode, VOICE_MODELS } = await loadAppModules(`
  export * from './src/audio/testing/voice-models.ts';
  export * from './src/kit/process/fork-node.ts';`);
const folder = mkdtempSync(join(tmpdir(), 'bench-plates-'));
const inFolder = (name) => join(folder, name);

async function sourceOf(minutes) {
  const path = inFolder(`${minutes}.mp4`);
  // The sample is repeated without end and cut off by `-t`. Copying the streams avoids encoding,
  // which keeps even the 40 minutes quick to make.
  await ffmpeg(
    '-stream_loop',
    '-1',
    '-i',
    'assets/sample/ko-talk.mp4',
    '-t',
    `${60 * minutes}`,
    '-c',
    'copy',
    path,
  );
  return path;
}

/** Makes a plate, and returns the highest memory use in MiB that the worker reported. */
function makePlate(videoPath, minutes) {
  const worker = forkNode('build/core/voice-separation-worker.mjs');
  const sizes = [];
  // `ps` gives the resident memory in KiB, so dividing by 1024 gives MiB.
  const measure = async () => Number((await run('ps', ['-o', 'rss=', '-p', `${worker.pid}`])).stdout) / 1024;
  worker.send({
    ffmpegPath: 'ffmpeg',
    videoPath,
    outPath: inFolder(`plate-${minutes}.mp4`),
    vocalsModelPath: inFolder('vocals'),
    accompanimentModelPath: inFolder('accompaniment'),
    durationSeconds: 60 * minutes,
  });
  // Each progress message starts a measurement without waiting for it, and the result waits for
  // all of them. At least one such message is needed for a finite maximum. The worker gets
  // 'cancel' at the end, after success as well as after failure.
  return new Promise((done, fail) => {
    worker.on('message', ({ type, message }) => {
      if (type === 'progress') sizes.push(measure());
      else if (type === 'done') done(Promise.all(sizes).then((all) => Math.round(Math.max(...all))));
      else fail(new Error(message));
    });
  }).finally(() => worker.send('cancel'));
}

try {
  // The ids become file names, and `makePlate` looks for 'vocals' and 'accompaniment' among them.
  for (const [id, bytes] of Object.entries(VOICE_MODELS)) writeFileSync(inFolder(id), bytes);
  const source = await sourceOf(10);
  const sound = ['-vn', '-ac', '2', '-ar', '44100', '-c:a', 'aac', '-b:a', '192k'];
  const plain = () => ffmpeg('-i', source, ...sound, inFolder('plain.m4a'));
  // Both lengths run at the same time, each with its own worker and output name.
  const sizes = Promise.all([4, 40].map(async (minutes) => makePlate(await sourceOf(minutes), minutes)));
  // Waiting here keeps these two workers out of the comparison that follows.
  console.log(`the worker's memory for 4 and 40 minutes: ${(await sizes).join(' and ')} MiB`);
  // Both sides read the same source. Each round overwrites the files of the round before.
  await compare('a plate of 10 minutes', Number(process.argv[2] ?? 3), plain, () => makePlate(source, 10));
} finally {
  rmSync(folder, { recursive: true });
}
