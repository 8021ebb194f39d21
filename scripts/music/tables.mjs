// Writes the catalogue, the beat table and the notice from the scores, the finished tracks and the archive's rows.
import { execFile } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { loadAppModules } from '../app-modules.mjs';
import { readScore } from './notation.mjs';
import beats from './scores/beats.mjs';
import bright from './scores/bright.mjs';
import easy from './scores/easy.mjs';
import scenes from './scores/scenes.mjs';

/**
 * Relative to the current folder, as `TABLES` is, so this module works from the project's root.
 */
export const FOLDER = 'assets/bgm';
export const SCORES = [...easy, ...bright, ...beats, ...scenes];
const TABLES = 'src/media/music/tables';

/**
 * Importing this module waits until the four TypeScript modules are loaded as one. Their exports
 * share one namespace here.
 */
export const app = await loadAppModules(
  ['bgm-recipe', 'hit-measure', 'bgm-genres', 'bgm-archive']
    .map((name) => `export * from './src/media/music/${name}.ts';`)
    .join('\n'),
);

/**
 * Output stays in buffers because decoded audio is binary. More than 8 MiB (2 ** 23 bytes) on one
 * stream makes the call fail.
 */
export const ffmpeg = (args) =>
  promisify(execFile)('ffmpeg', args, { encoding: 'buffer', maxBuffer: 2 ** 23 });
export const readTable = async (name) => JSON.parse(await readFile(`${TABLES}/${name}.json`, 'utf8'));
/**
 * Both limits belong to the middle: 85 and 115 are medium, 84 is slow and 116 is fast.
 */
export const tempoOf = (bpm) => (bpm < 85 ? 'slow' : bpm > 115 ? 'fast' : 'medium');

export async function measureLoudness(source, seconds) {
  // ffmpeg writes its measurements to stderr, so stdout is ignored.
  const measure = app.parseLoudnorm(String((await ffmpeg(app.measureArgs(source, seconds))).stderr));
  if (!measure) throw new Error(`${source} could not be measured`);
  return measure;
}

/** Writes a table as JSON with one row in each line. */
export function writeTable(name, table) {
  const isList = Array.isArray(table);
  // For an array the entries' keys are indexes, which are dropped. An object's keys are quoted but
  // not escaped, so they must hold no quotes or backslashes.
  const lines = Object.entries(table).map(
    ([key, row]) => `  ${isList ? '' : `"${key}": `}${JSON.stringify(row)}`,
  );
  return writeFile(
    `${TABLES}/${name}.json`,
    `${isList ? '[' : '{'}\n${lines.join(',\n')}\n${isList ? ']' : '}'}\n`,
  );
}

/** Finds the tempo between 60 and 180 at which single, double and longer beats match the onsets best. */
function measureBpm(onsets) {
  // Multiplies each onset by the one `lag` frames later, so the sum is high when the onsets repeat
  // at that distance. Past the end there is nothing to add.
  const likeness = (lag) => onsets.reduce((sum, onset, frame) => sum + onset * (onsets[frame + lag] ?? 0), 0);
  // At 120 bpm the lags are 0.5, 1, 2 and 4 seconds, each divided by the hop to get frames.
  const agreement = (bpm) =>
    [1, 2, 4, 8].reduce((sum, count) => sum + likeness(Math.round((count * 60) / bpm / app.PCM.hop)), 0);
  const tempos = Array.from({ length: 481 }, (_, step) => 60 + step / 4).map((bpm) => [bpm, agreement(bpm)]);
  // Of equal tempos the slowest wins, since a later one must be strictly better.
  return tempos.reduce((best, tempo) => (tempo[1] > best[1] ? tempo : best))[0];
}

async function beatEntryOf(file) {
  const { stdout } = await ffmpeg(app.decodeArgs(`${FOLDER}/${file}`));
  // The copy gives the samples a buffer of their own that starts at 0. The buffer under `stdout`
  // may be larger than its bytes.
  const onsets = app.onsetsOf(new Float32Array(Uint8Array.from(stdout).buffer));
  const hits = app.hitsOf(onsets);
  const gaps = hits.slice(1).map((hit, index) => hit - hits[index]);
  // Takes the median, so a few long pauses hardly matter: hits at 0, 0.5, 1 and 3 give gaps of
  // 0.5, 0.5 and 2, hence 0.5. Fewer than two hits give 0.
  const gap = gaps.sort((a, b) => a - b)[Math.floor(gaps.length / 2)] ?? 0;
  return { bpm: measureBpm(onsets), gap: Number(gap.toFixed(3)), hits };
}

function rowOf(score) {
  const { id, title, genre, mood, bpm, uses, instruments } = score;
  const { seconds, loop } = readScore(score);
  const file = `qx-${id}.ogg`;
  return {
    file,
    id,
    title,
    genre,
    mood,
    bpm,
    tempo: tempoOf(bpm),
    seconds,
    loop,
    source: 'synth',
    uses,
    instruments,
  };
}

async function writeNotice(own, fetched) {
  const credits = fetched.map(
    ({ title, artist, album, url }) => `- ${title}, by ${artist} (${album}): ${url}`,
  );
  const lines = [
    '# Background music',
    '',
    'No track needs a credit in a video that is made with it.',
    '',
    '## Our own',
    '',
    'Composed for this application. The scores are in `scripts/music/scores`, and `scripts/make-music.mjs` plays them.',
    '',
    ...own.map(({ file, title }) => `- ${title} (\`${file}\`)`),
    '',
    ...(credits.length > 0 ? ['## CC0 recordings, fetched when first used', '', ...credits, ''] : []),
    await readFile(new URL('sound-font-notice.md', import.meta.url), 'utf8'),
  ];
  await writeFile(`${FOLDER}/LICENSE.md`, lines.join('\n'));
}

/** Writes all tables. Tracks from the archive stay in the catalogue, and `added` is a new one. */
export async function writeTables(added) {
  // An old row with the new track's id gives way to it. Our own rows are left out here because
  // they are rebuilt from the scores.
  const kept = (await readTable('catalog')).filter(({ remote, id }) => remote && id !== added?.id);
  const fetched = added ? [...kept, added] : kept;
  // Sorts by the order of the genres and keeps the given order within each. A row whose genre
  // isn't in the list is dropped.
  const inOrder = (rows) => app.BGM_GENRES.flatMap(({ id }) => rows.filter(({ genre }) => genre === id));
  const own = inOrder(SCORES.map(rowOf));
  const entries = {};
  // Needs the finished audio files. If one can't be decoded, this fails before any table is
  // overwritten.
  for (const { file } of own) entries[file] = await beatEntryOf(file);
  await writeTable('catalog', inOrder([...own, ...fetched]));
  await writeTable('beats', entries);
  await writeNotice(own, fetched);
}
