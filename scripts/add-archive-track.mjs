// Adds a CC0 recording of the public archive to the music catalogue, with its preview. Needs a network:
//   node scripts/add-archive-track.mjs --item ITEM --src "File.mp3" --id calm-sea --name "잔잔한 바다" \
//     --genre ambient --mood 잔잔한 --bpm 80 --uses study,travel --instruments piano [--from 20]
// Title, musician, size and digest are the archive's own. `--from` is the second at which the preview starts.
import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { parseArgs } from 'node:util';
import {
  app,
  FOLDER,
  ffmpeg,
  measureLoudness,
  readTable,
  tempoOf,
  writeTable,
  writeTables,
} from './music/tables.mjs';

/**
 * These eight must be given, while `--name` and `--from` may be left out. All ten are declared as
 * strings, so the numbers among them are converted further down.
 */
const NEEDED = ['item', 'src', 'id', 'genre', 'mood', 'bpm', 'uses', 'instruments'];
const { values } = parseArgs({
  options: Object.fromEntries([...NEEDED, 'name', 'from'].map((name) => [name, { type: 'string' }])),
});
const { item, src, id, name, genre, mood } = values;
/**
 * Throws at the top level, which ends the script. Its checks run before the first write to the
 * folder or the tables, so a refused track leaves the catalogue as it was.
 */
const insist = (isSo, otherwise) => {
  if (!isSo) throw new Error(otherwise);
};
for (const option of NEEDED) insist(values[option], `--${option} is missing`);
const bpm = Number(values.bpm);
insist(Number.isInteger(bpm) && bpm > 0, '--bpm must be a whole number');
// The id becomes part of file names and a key in the names table, so it is limited to lower-case
// letters and digits, with single hyphens between them.
insist(/^[a-z0-9]+(-[a-z0-9]+)*$/.test(id) && id.length <= 25, '--id must be short, such as calm-sea');
insist(
  app.BGM_GENRES.some((known) => known.id === genre),
  `there is no genre ${genre}`,
);
// Only a row without `remote` blocks the id, so the id of an archive track may be given again.
insist(!(await readTable('catalog')).some((row) => row.id === id && !row.remote), `${id} is one of our own`);

const host = process.env.QX_BGM_ARCHIVE_HOST || app.DEFAULT_BGM_ARCHIVE_HOST;
async function get(url) {
  const response = await fetch(url);
  insist(response.ok, `${url} answered ${response.status}`);
  return response;
}

const { metadata, files } = await (await get(`https://${host}/metadata/${encodeURIComponent(item)}`)).json();
// An item without metadata gives `undefined` here, which doesn't match the pattern, so it is
// refused with the same message.
insist(/\/publicdomain\/zero\//.test(metadata?.licenseurl), `${item} is not marked as CC0`);
const listed = files.find((file) => file.name === src);
insist(listed && /\.(mp3|flac)$/i.test(src), `${item} has no MP3 or FLAC file ${src}`);
// Comes before the download, to avoid fetching a huge file. A missing size is refused too, as a
// comparison with `undefined` is false.
insist(listed.size <= app.MAX_BGM_SOURCE_BYTES, `${src} is too large`);
/**
 * The creator may be one name or a list, and `flat` makes a list of either: `['A', 'B']` becomes
 * "A, B". No name at all gives an empty text, which the next check refuses.
 */
const artist = [listed.creator ?? listed.artist ?? metadata.creator ?? []].flat().join(', ');
insist(artist, `${item} names no musician`);
const bytes = Buffer.from(await (await get(app.remoteUrl({ item, src }, host))).arrayBuffer());
insist(
  createHash('sha1').update(bytes).digest('hex') === listed.sha1,
  `${src} is not what the archive lists`,
);

const work = await mkdtemp(join(tmpdir(), 'music-'));
try {
  const source = join(work, `source${extname(src)}`);
  await writeFile(source, bytes);
  // `-t` stands before `-i`, so it limits how much of the source is read.
  const head = ['-v', 'error', '-t', String(app.BGM_MAX_SECONDS), '-i', source];
  // Decodes one byte for each millisecond, so the number of bytes is the length.
  const { stdout } = await ffmpeg([...head, '-ac', '1', '-ar', '1000', '-f', 'u8', '-']);
  // Rounds down to a tenth of a second, so the cut never runs past the decoded sound: 83,456 bytes
  // give 834 tenths, or 83.4 s.
  const cut = Math.min(app.BGM_MAX_SECONDS, Math.floor(stdout.length / 100) / 10);
  const gainDb = app.BGM_LUFS - Number((await measureLoudness(source, cut)).input_i);
  await mkdir(`${FOLDER}/preview`, { recursive: true });
  // Without `--from` the preview starts a quarter of the way in: 83.4 s gives 20.85, rounded to
  // 21.
  const from = Number(values.from ?? Math.round(cut / 4));
  await ffmpeg(app.previewArgs(source, from, gainDb, `${FOLDER}/preview/${id}.ogg`));

  // Keeps the other names and replaces one that already has this id. Both tables are written after
  // the preview, so a failed ffmpeg run leaves them unchanged.
  if (name) await writeTable('names', { ...(await readTable('names')), [id]: name });
  await writeTables({
    file: `cc0-${id}.ogg`,
    id,
    title: listed.title ?? src.slice(0, -extname(src).length),
    artist,
    genre,
    mood,
    bpm,
    tempo: tempoOf(bpm),
    seconds: cut,
    source: 'cc0',
    album: listed.album ?? metadata.title,
    url: `https://${host}/details/${item}`,
    uses: values.uses.split(','),
    instruments: values.instruments.split(','),
    remote: true,
    item,
    src,
    sha1: listed.sha1,
    size: bytes.length,
    cut,
  });
} finally {
  await rm(work, { recursive: true });
}
