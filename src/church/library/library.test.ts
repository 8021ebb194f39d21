/*
 * Tests the church library from listing to upload, with real files in temporary folders and a
 * storage that exists only in memory. Each call of setUp builds a separate library around a world
 * object, and a test changes that object to alter what the storage answers next. Tests then
 * compare the answers with the files left in the folders, since leftovers matter as much as
 * results. Unless a test replaces runFfmpeg, real ffmpeg and ffprobe processes run, so both
 * programs must be on the path.
 */
import { execFileSync } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import type { AskerEvent } from '#bridge/contract.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { asFilmColours } from '#media/ffmpeg/picture-colours.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { compressArgs, nextKbps, thumbArgs, videoKbpsFor } from './encode-values.ts';
import { createLibrary, type LibraryServices } from './library.ts';
import { fileNameOf } from './saved-name.ts';
import { createStoragePuts } from './storage-puts.ts';

const MIB = 1024 * 1024;
const [ONE, TWO] = [randomUUID(), randomUUID()];
const FORM = { title: '촛불', season: 'advent', slot: 'intro' };
const asker = { sender: { isDestroyed: () => true } } as AskerEvent;
/**
 * The line is split at every space, so an argument that may contain one, such as a path, goes into
 * rest. Returns stdout as a Buffer, from which the colour test reads raw pixels.
 */
const ffmpeg = (line: string, ...rest: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...line.split(' '), ...rest]);

/**
 * Must be called while a test runs, because onTestFinished ties the removal of the folder to that
 * test.
 */
function newDir(): string {
  const dir = mkdtempSync(join(tmpdir(), 'church-library-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  return dir;
}

/** The fake storage answers every link with the link's own text. The film is one second long. */
function setUp(others: Partial<LibraryServices> = {}) {
  const dir = newDir();
  const source = join(dir, 'source.mp4');
  ffmpeg('-f lavfi -i color=s=32x32:d=1', source);
  const film = readFileSync(source);
  const world = { now: 0, admin: true, ids: [ONE, TWO], film };
  const link = { url: 'film', title: '촛불', aspect: '16:9', durationS: 1, sizeBytes: film.length };
  const client = {
    libraryList: vi.fn(async () => ({
      ok: true,
      admin: world.admin,
      items: world.ids.map((id) => ({ id, thumbUrl: `thumb ${id}`, previewUrl: `preview ${id}` })),
    })),
    // The hash is that of the true film. A test that puts other bytes into world.film therefore
    // gets a download that doesn't match its link.
    libraryDownload: async () => ({
      ok: true,
      ...link,
      sha256: createHash('sha256').update(film).digest('hex'),
    }),
  };
  const fetchImpl = vi.fn(async (url: unknown) => new Response(url === 'film' ? world.film : String(url)));
  const pickVideos = vi.fn(async () => ({ canceled: false, filePaths: [source] }));
  const library = createLibrary({
    client: client as unknown as LibraryServices['client'],
    fetchImpl,
    pickVideos,
    // The clock stands still until a test moves it, so the age of a list is under the test's
    // control.
    now: () => world.now,
    userDataDir: dir,
    intakeTempDir: join(dir, 'temp'),
    mediaUrl: basename,
    runFfmpeg: (args, options) => runProcess('ffmpeg', args, options),
    ffprobePath: () => 'ffprobe',
    // Only the shape is told: 16 to 9 gives a landscape frame, although the source is square.
    probeVideo: async () => ({ width: 16, height: 9 }) as MediaInfo,
    // Without a graph no card can be made, so by default every named order fails with 'card' once
    // its download is complete.
    cardGraph: async () => null,
    exportDir: async () => join(dir, 'saved'),
    uniquePath: async (folder, name) => join(folder, name),
    recordMade: async () => {},
    reveal() {},
    log() {},
    ...others,
  });
  const names = (...path: string[]) => readdirSync(join(dir, ...path));
  return { library, world, client, fetchImpl, pickVideos, source, names };
}

test('a list survives a bad thumbnail, shows no link, and forgets what is no longer listed', async () => {
  const { library, world, client, fetchImpl, names } = setUp();
  world.ids = [ONE];
  // The body is one byte, but the header announces 3 MiB. That is enough for the thumbnail to be
  // refused, and the item must still be listed.
  fetchImpl.mockResolvedValueOnce(new Response('x', { headers: { 'content-length': String(3 * MIB) } }));
  expect(await library.list()).toEqual({ ok: true, admin: true, items: [{ id: ONE, thumb: null }] });
  const previews = await Promise.all([library.preview(ONE), library.preview(ONE.toUpperCase())]);
  expect(previews).toEqual(Array(2).fill({ ok: true, url: `${ONE}-preview.mp4` }));
  // Two fetches are the thumbnail and one preview: the two simultaneous requests, which differ
  // only in the case of the id, share a download. Neither asked for the list again.
  expect([fetchImpl.mock.calls.length, client.libraryList.mock.calls.length]).toEqual([2, 1]);

  world.ids = [TWO];
  // The storage already lists TWO, but the library still goes by the list it has.
  expect(await library.preview(TWO)).toEqual({ ok: false });
  world.now += 9 * 60_000;
  expect(await library.preview(TWO)).toMatchObject({ ok: true });
  // Nine minutes later the list was read anew, and the files of ONE went with its entry.
  expect(names('church-library', 'previews')).toEqual([`${TWO}-preview.mp4`, `${TWO}-thumb.jpg`]);
});

test('what killed joins and copies have left goes, and nothing else', async () => {
  const dir = newDir();
  // Near misses: a leading dot alone or '.part.mp4' alone doesn't mark a leftover. The names stand
  // in sorted order, as the comparison below needs.
  const kept = ['.촛불.mp4', '촛불 - 새벽.mp4', '촛불.part.mp4'];
  // The first extra name is of the kind a killed join leaves, the second is the hidden name that
  // moveOut uses.
  for (const name of [...kept, '촛불 - 새벽.mp4.part.mp4', '.촛불-카톡용.part.mp4'])
    writeFileSync(join(dir, name), '');
  // The clock runs a second ahead, so the files just written count as older than the library's
  // present.
  const { library } = setUp({ exportDir: async () => dir, now: () => Date.now() + 1000 });
  await library.sweepLeftovers();
  expect(readdirSync(dir).sort()).toEqual(kept);
});

test('a damaged download is never saved, and a whole one is not fetched again after a failed join', async () => {
  const { library, world, fetchImpl, names } = setUp();
  const { film } = world;
  const named = { id: ONE, kind: 'named', card: { name: '새벽' } };
  expect(await library.get({ ...named, id: '../x' }, asker)).toMatchObject({ reason: 'failed' });
  expect(await library.get({ ...named, card: { name: ' ' } }, asker)).toMatchObject({ reason: 'card' });
  // Zeros of the same length pass any check of the size, so only the hash can give them away.
  world.film = Buffer.alloc(film.length);
  const both = await Promise.all([library.get(named, asker), library.get(named, asker)]);
  expect(both).toMatchObject([{ reason: 'network' }, { reason: 'busy' }]);

  world.film = film;
  expect(await library.get(named, asker)).toMatchObject({ reason: 'card' });
  // The complete film waits in the cache under its partial name, and neither the export folder nor
  // the temporary one keeps anything of the failed join.
  expect([names('church-library', 'cache'), names('saved'), names('temp')]).toEqual([
    [`${ONE}.mp4.part`],
    [],
    [],
  ]);
  fetchImpl.mockClear();
  const plain = await library.get({ id: ONE, kind: 'plain' }, asker);
  // The partial file was whole, so checking its hash was enough.
  expect(fetchImpl).not.toHaveBeenCalled();
  // Only a path that the library itself has saved can be revealed.
  expect([library.reveal(plain.ok && plain.path), library.reveal('/etc/passwd')]).toEqual([true, false]);
});

test('a disk that fills during the join is told as such', async () => {
  const { library } = setUp({
    // A usable graph gets the order past the card, so that the failure comes from ffmpeg. Its
    // message alone must lead to 'disk'.
    cardGraph: async () => ({ duration: 4, frameRate: 30, inputs: [], filterComplex: '[v]' }),
    runFfmpeg: () => Promise.reject(new Error('av_interleaved_write_frame(): No space left on device')),
  });
  expect(await library.get({ id: ONE, kind: 'named', card: { name: '새벽' } }, asker)).toMatchObject({
    reason: 'disk',
  });
});

// A title with nothing usable left gets a default name, and a line break becomes a space. In the
// last case the church keeps 40 characters and the title 37, which with ' - ' makes 80 before the
// extension.
test.each([
  ['..성탄: 전야/예배. ', '', '성탄 전야예배.mp4'],
  ['?', '새벽\n교회', '자료실 영상 - 새벽 교회.mp4'],
  ['가'.repeat(90), '나'.repeat(50), `${'가'.repeat(37)} - ${'나'.repeat(40)}.mp4`],
])('names the file of %j', (title, church, name) => expect(fileNameOf(title, church)).toBe(name));

describe('an upload', () => {
  test('asks for no file without the right or with a bad form, and takes no long one', async () => {
    const { library, world, pickVideos, source } = setUp();
    world.admin = false;
    // The right to upload is taken from the last list, so each change of world.admin needs a new
    // one.
    await library.list();
    expect(await library.upload(FORM, asker)).toMatchObject({ reason: 'not_admin' });
    world.admin = true;
    await library.list();
    for (const fault of [{ title: '가'.repeat(61) }, { sort: 1.5 }, { slot: 'end' }])
      expect(await library.upload({ ...FORM, ...fault }, asker)).toMatchObject({ reason: 'publish' });
    expect(pickVideos).not.toHaveBeenCalled();
    // The film lasts 30 minutes and 10 seconds, but at one frame in ten seconds it has only 181
    // frames and is made quickly.
    ffmpeg('-y -f lavfi -i color=s=16x16:r=0.1:d=1810 -preset ultrafast', source);
    expect(await library.upload(FORM, asker)).toMatchObject({ reason: 'too-long' });
  });

  test('gives a file that is too large one more pass, in the frame that it is shown in', async () => {
    const runFfmpeg = vi.fn(async (args: readonly string[]) => {
      writeFileSync(args.at(-1)!, '');
      // Extends the empty file to 130 MiB, above the limit of 120 MiB, without writing the data.
      truncateSync(args.at(-1)!, 130 * MIB);
      return { stdout: '', stderr: '' };
    });
    const { library, names } = setUp({
      runFfmpeg,
      probeVideo: async () => ({ width: 9, height: 16 }) as MediaInfo,
    });
    await library.list();
    expect(await library.upload(FORM, asker)).toMatchObject({ reason: 'encode' });
    const passes = runFfmpeg.mock.calls.map(([args]) =>
      /pad=(\d+).*-maxrate (\d+)k/.exec(args.join(' '))!.slice(1),
    );
    // One second of film would allow far more than the upper limit, so the first pass gets 8000.
    // The second gets 8000 * 120 / 130 * 0.95, rounded down to 7015. As that is too large as well,
    // the upload ends with 'encode'.
    expect(passes).toEqual([
      ['1080', '8000'],
      ['1080', '7015'],
    ]);
    expect(names('temp')).toEqual([]);
    // For 240 seconds, 105 MiB allow 3670 kbps, less 192 for sound. For 600 seconds only 1276
    // would be left, so the minimum applies. A file of exactly 120 MiB still fits.
    expect([videoKbpsFor(240), videoKbpsFor(600), nextKbps(120 * MIB, 2500)]).toEqual([3478, 2500, null]);
  });

  test('sends a part again until it has an ETag, three times at most', async () => {
    const path = join(newDir(), 'file');
    writeFileSync(path, 'abcde');
    // One entry for each request. From the fifth on there is none, so those answers have no ETag
    // either.
    const etags = [null, null, '"1"', '"2"'];
    const bodies: string[] = [];
    const fetchImpl: typeof fetch = async (_url, init) => {
      const etag = etags[bodies.push(await new Response(init!.body).text()) - 1];
      return new Response('', { headers: etag ? { etag } : {} });
    };
    const { putMultipart } = createStoragePuts(fetchImpl, new AbortController().signal, () => {});
    const target = {
      uploadId: 'id',
      partBytes: 3,
      parts: [1, 2].map((partNumber) => ({ partNumber, url: '' })),
    };
    expect(await putMultipart(path, 5, target)).toMatchObject([{ etag: '"1"' }, { etag: '"2"' }]);
    await expect(putMultipart(path, 5, target)).rejects.toThrow();
    // Seven bytes in parts of three need three links, but the target has two. The bodies below
    // show that nothing was sent.
    await expect(putMultipart(path, 7, target)).rejects.toThrow();
    // The first call sends 'abc' three times before 'de'. The second gives up after three attempts
    // and never reaches the second part.
    expect(bodies.join()).toBe('abc,abc,abc,de,abc,abc,abc');
  });

  test('keeps the colours and the shape of an old camera, and gives it a sound track', async () => {
    const dir = newDir();
    const [src, out, thumb] = [join(dir, 'in.mov'), join(dir, 'main.mp4'), join(dir, 'thumb.jpg')];
    // In every second field, the right half is white.
    const halves = 'color=0x20b040:s=48x36:r=60:d=0.2,drawbox=24:0:24:36:white:fill:enable=mod(n\\,2)';
    // Pairs of frames become one interlaced frame. Pixels of 4:3 make 48x36 look like 64x36, which
    // is 16:9 and fills the frame without bars.
    const interlaced = '-vf tinterlace=interleave_top,setsar=4/3 -flags +ilme+ildct -x264opts tff=1';
    ffmpeg(`-f lavfi -i ${halves} ${interlaced} -timecode 01:00:00:00`, src);
    const toFilm = await asFilmColours({ matrix: null, fullRange: false, hdr: null }, '');
    await runProcess(
      'ffmpeg',
      compressArgs({ src, out, aspect: '16:9', videoKbps: 2500, hasAudio: false, toFilm }),
    );
    // The film lasts 0.2 seconds, so the default position of 2 seconds would lie past its end.
    await runProcess('ffmpeg', thumbArgs({ src: out, out: thumb, aspect: '16:9', at: 0 }));
    const { stdout } = await runProcess('ffprobe', ['-v', 'error', '-show_streams', '-of', 'json', out]);
    // The arrays must be equally long, so a timecode track carried over from the source would fail
    // here.
    expect(JSON.parse(stdout).streams).toMatchObject([{ color_space: 'bt709' }, { codec_name: 'aac' }]);
    for (const path of [out, thumb]) {
      // If the pixel shape were ignored, there would be black bars at the sides, and this corner
      // would be black instead of green.
      const corner = ffmpeg(
        '-i',
        path,
        ...'-vf crop=2:2:8:8 -frames:v 1 -pix_fmt rgb24 -f rawvideo -'.split(' '),
      );
      for (const [at, value] of [0x20, 0xb0, 0x40].entries())
        expect(Math.abs(corner[at]! - value)).toBeLessThan(6);
    }
    // The column lies in the right half, where the fields differ. Without deinterlacing, its lines
    // would alternate between green and white.
    const column = '-vf crop=2:400:1600:300 -frames:v 1 -pix_fmt gray -f rawvideo -'.split(' ');
    const levels = ffmpeg('-i', out, ...column);
    expect(Math.max(...levels) - Math.min(...levels)).toBeLessThan(20);
  });
});
