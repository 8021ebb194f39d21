import { execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { MAX_BGM_PREVIEW_BYTES } from '#shared/limits.ts';
import { createFetchAsset } from '../fetch-asset.ts';
import { createLibraryWrites } from '../library-writes.ts';
import { BGM_BEATS } from './bgm-beats.ts';
import { BGM_CATALOG, type CatalogTrack } from './bgm-catalog.ts';
import { BGM_GENRES } from './bgm-genres.ts';
import { type BgmStoreOptions, createBgmStore } from './bgm-store.ts';
import { decodeArgs, hitsOf, onsetsOf, steady } from './hit-measure.ts';
import { registerMusicChannels } from './music-channels.ts';
import { createMusicLibrary } from './music-library.ts';
import { loopedMusic, loopSeconds } from './music-loop.ts';

const root = mkdtempSync(join(tmpdir(), 'music-'));
afterAll(() => rmSync(root, { recursive: true }));
let home = '';
beforeEach(() => {
  home = mkdtempSync(join(root, 'home-'));
});
function put(path: string, content = path): string {
  mkdirSync(dirname(join(home, path)), { recursive: true });
  writeFileSync(join(home, path), content);
  return join(home, path);
}

// The brace in the tag is printed before the loudness measurement.
const recording = execFileSync('ffmpeg', [
  ...[
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'sine=330:d=7',
    '-metadata',
    'title=live {2019}',
    '-f',
    'flac',
    '-',
  ],
]);
const own = BGM_CATALOG[0]!;
const remote: CatalogTrack = {
  ...own,
  file: 'cc0-sea.ogg',
  id: 'sea',
  title: 'Sea',
  artist: 'Somebody',
  source: 'cc0',
  remote: true,
  item: 'an-item',
  src: "Sea, it's #1.flac",
  sha1: createHash('sha1').update(recording).digest('hex').toUpperCase(),
  size: recording.length,
  cut: 6.1,
};
const redirect = (location: string) => new Response(null, { status: 302, headers: { location } });

function build(options: Partial<BgmStoreOptions> = {}) {
  const fetchImpl = vi.fn<typeof fetch>(async () => new Response(recording));
  const catalog = [remote, own];
  const store = createBgmStore({
    cacheDir: join(home, 'cache'),
    tracks: catalog,
    archiveHost: 'archive.test',
    fetchAsset: createFetchAsset({ fetchImpl }),
    ffmpegPath: 'ffmpeg',
    run: runProcess,
    ...options,
  });
  const hidden = new Set<string>();
  const music = createMusicLibrary({
    catalog,
    ownArtist: 'Us',
    getBgmAssetsDir: () => join(home, 'shipped'),
    getUserBgmDir: () => join(home, 'bgm'),
    getBgmStore: () => store,
    assets: { show: (_kind, file) => hidden.delete(file), hiddenFiles: () => hidden },
    writes: createLibraryWrites(),
    recognizeSound: async () => {},
  });
  const handlers = new Map<string, (event: unknown, payload: unknown) => unknown>();
  const [openDialog, log, send] = [vi.fn(), vi.fn(), vi.fn()];
  registerMusicChannels(
    { registerTrustedShortsHandle: (channel, handler) => void handlers.set(channel, handler as never) },
    { music, os: { openDialog, openPath: async () => '' }, log },
  );
  const ask = async (channel: string, payload?: object) =>
    handlers.get(`qx:shorts:${channel}`)!({ sender: { isDestroyed: () => false, send } }, payload);
  return { store, music, fetchImpl, hidden, openDialog, log, send, ask };
}

test('every shipped row has its file and its beats, every genre two pieces, and every mood a steady one', () => {
  const shipped = BGM_CATALOG.filter((row) => !row.remote);
  const files = shipped.map(({ file }) => file);
  expect(
    readdirSync('assets/bgm')
      .filter((name) => name.endsWith('.ogg'))
      .sort(),
  ).toEqual([...files].sort());
  expect(Object.keys(BGM_BEATS)).toEqual(files);
  expect(BGM_GENRES.filter(({ id }) => shipped.filter(({ genre }) => genre === id).length < 2)).toEqual([]);
  const moods = new Set(shipped.filter(({ file }) => steady(BGM_BEATS[file])).map(({ mood }) => mood));
  expect([...moods].sort()).toEqual(
    '여유로운 차분한 따뜻한 잔잔한 감성 밝은 경쾌한 몽환적 설레는 신나는 귀여운 유쾌한'.split(' ').sort(),
  );
});

test('the hit measure finds the drum over a held bass note, and nothing in silence', () => {
  const hitsIn = (wave: string) => {
    const file = join(home, 'beat.wav');
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', `aevalsrc='${wave}':d=5:s=8000`, file]);
    return hitsOf(
      onsetsOf(new Float32Array(Uint8Array.from(execFileSync('ffmpeg', decodeArgs(file))).buffer)),
    );
  };
  const hits = hitsIn('0.08*sin(2*PI*55*t)+0.7*sin(2*PI*80*mod(t+0.3,0.6))*exp(-18*mod(t+0.3,0.6))');
  expect(hits).toEqual([0.3, 0.9, 1.5, 2.1, 2.7, 3.3, 3.9, 4.5].map((at) => expect.closeTo(at, 1)));
  expect(hitsIn('0')).toEqual([]);
});

test('a remote track is fetched once for all who ask, finished at the common loudness, and kept', async () => {
  const { store, fetchImpl, ask, send } = build();
  fetchImpl.mockResolvedValueOnce(redirect('https://node7.archive.test/sea.flac'));
  const path = join(home, 'cache', remote.file);
  const broken = () => {
    throw new Error('gone');
  };
  const answers = await Promise.all([
    store.ensure(remote.file, broken),
    ask('bgm:fetch', { id: remote.file }),
  ]);
  expect(answers).toEqual([{ ok: true, path }, { ok: true }]);
  expect(send.mock.calls.map(([, { ratio }]) => ratio)).toEqual([0.9, 0.95, 1]);
  await store.ensure(remote.file);
  expect(fetchImpl.mock.calls.map(([url]) => url)).toEqual([
    "https://archive.test/download/an-item/Sea%2C%20it's%20%231.flac",
    'https://node7.archive.test/sea.flac',
  ]);
  expect(readdirSync(dirname(path))).toEqual([remote.file]);
  const { stderr } = await runProcess('ffmpeg', [
    '-i',
    path,
    '-af',
    'ebur128=framelog=verbose',
    '-f',
    'null',
    '-',
  ]);
  expect(stderr).toMatch(/Duration: 00:00:06\.1.*opus, 48000 Hz, stereo/s);
  expect(Math.abs(Number(/I:\s+(\S+) LUFS/.exec(stderr)![1]) + 18)).toBeLessThan(1);
});

test('a fetch that fails tells why and leaves nothing, and the next one works', async () => {
  const run = vi.fn(runProcess);
  const { music, fetchImpl, ask, log } = build({ run });
  const breakEncoding = (message: string) =>
    run.mockImplementationOnce(runProcess).mockImplementationOnce(async (_ffmpeg, args) => {
      writeFileSync(args.at(-1)!, 'half');
      throw new Error(message);
    });
  const failures: [string, () => unknown][] = [
    ['offline', () => fetchImpl.mockRejectedValueOnce(new Error('dead'))],
    ['changed', () => fetchImpl.mockResolvedValueOnce(new Response('another song'))],
    ['blocked', () => fetchImpl.mockResolvedValueOnce(redirect('https://evil-archive.test/sea.flac'))],
    ['blocked', () => fetchImpl.mockResolvedValueOnce(redirect('http://archive.test/sea.flac'))],
    [
      'too-large',
      () => {
        const endless = new ReadableStream({ pull: (body) => body.enqueue(new Uint8Array(2 ** 22)) });
        fetchImpl.mockResolvedValueOnce(new Response(endless));
      },
    ],
    ['convert-failed', () => breakEncoding('Conversion failed!')],
    ['unwritable', () => breakEncoding('No space left on device')],
  ];
  mkdirSync(join(home, 'cache'));
  for (const [reason, arrange] of failures) {
    arrange();
    expect(await ask('bgm:fetch', { id: remote.file })).toEqual({ ok: false, reason });
    expect(log).toHaveBeenLastCalledWith('bgm-fetch', `fail ${reason}`);
    expect(readdirSync(join(home, 'cache'))).toEqual([]);
  }
  expect(await ask('bgm:fetch', { id: own.file })).toEqual({ ok: false, reason: 'unknown' });
  fetchImpl.mockRejectedValueOnce(new Error('dead'));
  expect(await music.resolveBgmTrackReady(remote.file)).toEqual({
    track: null,
    failed: true,
    reason: 'offline',
  });
  expect(await music.resolveBgmTrackReady(remote.file)).toMatchObject({
    track: { cached: true },
    failed: false,
  });
});

test('only old temporary files are swept', async () => {
  put('cache/cc0-a.ogg.1-2.src.mp3');
  for (const name of ['cc0-a.ogg.1-2.work.ogg', 'cc0-a.ogg']) utimesSync(put(`cache/${name}`), 1, 1);
  expect(await build().store.swept).toEqual(['cc0-a.ogg.1-2.work.ogg']);
  expect(readdirSync(join(home, 'cache'))).toHaveLength(2);
});

test('the page gets the merged list without paths, and bytes by id alone', async () => {
  const { ask, hidden, fetchImpl } = build();
  for (const name of [own.file, 'old.ogg', 'LICENSE.md', 'preview/sea.ogg']) put(`shipped/${name}`);
  put('bgm/봄날 - 김하늘 - 리믹스.MP3', 'spring');
  truncateSync(put('bgm/가을.wav'), MAX_BGM_PREVIEW_BYTES + 1);
  put('outside.mp3');
  hidden.add('가을.wav').add('old.ogg');

  const tracks = (await ask('list-bgm-tracks')) as object[];
  expect(tracks).toMatchObject([
    { id: 'user:가을.wav', hidden: true },
    { id: 'user:봄날 - 김하늘 - 리믹스.MP3', title: '봄날', artist: '김하늘 - 리믹스' },
    { id: remote.file, artist: 'Somebody', remote: true, cached: false, origin: 'cc0' },
    { id: own.file, label: own.title, artist: 'Us', bpm: own.bpm },
    { id: 'old.ogg', label: 'old' },
  ]);
  expect(tracks.filter((track) => 'path' in track || 'hidden' in track)).toHaveLength(1);

  const bytes = (mime: string, text: string) => ({ ok: true, mime, audioBase64: btoa(text) });
  expect(await ask('bgm:read', { id: 'user:봄날 - 김하늘 - 리믹스.MP3' })).toEqual(
    bytes('audio/mpeg', 'spring'),
  );
  expect(await ask('bgm:read', { id: remote.file, preview: true })).toEqual(
    bytes('audio/ogg', 'shipped/preview/sea.ogg'),
  );
  expect(fetchImpl).not.toHaveBeenCalled();
  for (const id of ['user:가을.wav', 'user:../outside.mp3', '../outside.mp3', 'user:old.ogg', 'none', 7]) {
    expect(await ask('bgm:read', { id })).toEqual({ ok: false });
  }
});

test('added files keep their names, namesakes are numbered, and what fails is told', async () => {
  const { ask, openDialog, hidden } = build();
  put('bgm/song.MP3', 'first');
  hidden.add('song.MP3');
  // With this name, the temporary file's name is too long for the volume.
  const unwritable = `${'a'.repeat(245)}.mp3`;
  const filePaths = [
    put('in/song.MP3', 'first'),
    put('other/song.MP3', 'other'),
    put('in/notes.txt'),
    join(home, 'gone.mp3'),
    put(`in/${unwritable}`),
  ];
  openDialog.mockResolvedValue({ canceled: false, filePaths });
  expect(await ask('add-bgm-tracks')).toMatchObject({
    added: 2,
    failed: [
      { name: 'notes.txt', reason: 'unsupported' },
      { name: 'gone.mp3', reason: 'unreadable' },
      { name: unwritable, reason: 'unwritable' },
    ],
  });
  expect(readdirSync(join(home, 'bgm')).sort()).toEqual(['song (2).mp3', 'song.MP3']);
  expect(readFileSync(join(home, 'bgm', 'song.MP3'), 'utf8')).toBe('first');
  expect(hidden.size).toBe(0);
});

test('a track that is shorter than its film starts over on the beat, without a hole', () => {
  const file = 'qx-lofi-late-study.ogg';
  expect(loopSeconds(file, 70)).toBeNull();
  const { input, filters } = loopedMusic(join('assets/bgm', file), loopSeconds(file, 160));
  const sound = [
    '-filter_complex',
    `[0:a]${filters}atrim=0:160,silencedetect=n=-45dB:d=0.1[a]`,
    '-map',
    '[a]',
  ];
  const { stderr } = spawnSync('ffmpeg', ['-nostats', ...input, ...sound, '-f', 'null', '-']);
  expect(String(stderr)).toMatch(/time=00:02:(39\.9|40)/);
  expect(String(stderr)).not.toContain('silence_start');
});
