// Makes the built-in sound effects: node scripts/make-sound-effects.mjs [id…]. They are kept in the repository, so
// this runs only when a recipe or a length changes.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { build } from 'esbuild';
import { RECIPES, ROOMS } from './sound-recipes.mjs';
import { play, RATE } from './synth.mjs';

const FOLDER = 'assets/sfx';
/** Both formats get two equal channels, since ffmpeg plays mono sounds more quietly than a browser does. */
const ENCODERS = {
  wav: ['-ar', '32000', '-c:a', 'pcm_s16le'],
  // Without `lowdelay`, Opus encodes some sounds as speech, which ffmpeg's decoder plays far too loud.
  ogg: ['-c:a', 'libopus', '-application', 'lowdelay', '-b:a', '40k'],
};

/** Makes the encoder write identical files for identical input. */
const EXACT = ['-map_metadata', '-1', '-fflags', '+bitexact', '-flags:a', '+bitexact'];

async function encode(samples, file) {
  const input = ['-f', 'f32le', '-ar', String(RATE), '-ac', '1', '-i', 'pipe:0'];
  const output = ['-af', 'pan=stereo|c0=c0|c1=c0', ...ENCODERS[file.split('.').at(-1)], ...EXACT];
  const ffmpeg = spawn('ffmpeg', ['-v', 'error', '-y', ...input, ...output, `${FOLDER}/${file}`], {
    stdio: ['pipe', 'inherit', 'inherit'],
  });
  ffmpeg.stdin.end(Buffer.from(samples.buffer));
  const [code] = await once(ffmpeg, 'close');
  if (code !== 0) throw new Error(`${file} could not be written`);
}

const { outputFiles } = await build({
  entryPoints: ['src/media/sfx-catalog.ts'],
  bundle: true,
  format: 'esm',
  write: false,
});
const { SFX_CATALOG } = await import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`);
const unknown = Object.keys(RECIPES).filter((id) => !SFX_CATALOG.some((entry) => entry.id === id));
if (unknown.length > 0) throw new Error(`no such sound effect: ${unknown.join(', ')}`);

const wanted = process.argv.slice(2);
const rows = SFX_CATALOG.filter(({ id }) => wanted.length === 0 || wanted.includes(id));
await mkdir(FOLDER, { recursive: true });
for (const file of await readdir(FOLDER)) {
  if (!SFX_CATALOG.some((entry) => entry.file === file)) await rm(`${FOLDER}/${file}`);
}
const next = rows.values();
const worker = async () => {
  for (const { id, category, seconds, file } of next) {
    await encode(play(RECIPES[id], seconds, { room: ROOMS[category] }), file);
  }
};
await Promise.all(Array.from({ length: availableParallelism() }, worker));
console.log(`${rows.length} sound effects written to ${FOLDER}`);
