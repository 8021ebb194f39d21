// Plays the scores of scripts/music and finishes them as the built-in tracks: node scripts/make-music.mjs [id…].
// Needs the sound font of Debian's musescore-general-soundfont-small, or its path in SOUND_FONT. The tracks are kept in
// the repository, and so is every version of them: make only those anew whose score has changed.
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadSoundFont, playScore, RATE } from './music/play.mjs';
import { app, FOLDER, ffmpeg, measureLoudness, SCORES, writeTables } from './music/tables.mjs';

const asked = process.argv.slice(2);
const unknown = asked.filter((id) => !SCORES.some((score) => score.id === id));
if (unknown.length > 0) throw new Error(`no score: ${unknown.join(', ')}`);

const font = await loadSoundFont(
  process.env.SOUND_FONT ?? '/usr/share/sounds/sf3/MuseScore_General_Lite.sf3',
);
const work = await mkdtemp(join(tmpdir(), 'music-'));
const [raw, source] = [join(work, 'mix.raw'), join(work, 'mix.wav')];
await mkdir(FOLDER, { recursive: true });
try {
  for (const score of SCORES.filter(({ id }) => asked.length === 0 || asked.includes(id))) {
    const { samples, seconds } = await playScore(font, score);
    await writeFile(raw, samples);
    // Limits the peaks, so that the usual loudness can be reached by changing the volume alone.
    const master = `highpass=f=32,lowpass=f=${score.dull ?? 17_000},alimiter=limit=0.4:level=false`;
    const input = ['-f', 'f32le', '-ar', String(RATE), '-ac', '2', '-i', raw];
    await ffmpeg(['-v', 'error', '-y', ...input, '-af', master, '-c:a', 'pcm_f32le', source]);
    const measure = await measureLoudness(source, seconds);
    await ffmpeg(app.encodeArgs(source, seconds, measure, `${FOLDER}/qx-${score.id}.ogg`));
    console.log(`${score.id}: ${seconds} s, mixed at ${measure.input_i} LUFS, range ${measure.input_lra} LU`);
  }
} finally {
  await rm(work, { recursive: true });
}
await writeTables();
