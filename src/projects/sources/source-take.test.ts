import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { isFastStartMp4, mp4BoxesCompleteOf } from '#media/mp4-boxes.ts';
import { ensureFastStartMp4 } from './fast-start.ts';
import { createSourceLibrary, type SourceLibrary } from './source-library.ts';
import { sweepSideCopies } from './source-place.ts';
import { checkVideo, inPlainWords, VIDEO_FAULTS } from './video-check.ts';

const base = realpathSync(mkdtempSync(join(tmpdir(), 'sources-')));
afterAll(() => rmSync(base, { recursive: true, force: true }));

const find = (program: string) => program;
const probe = createMediaProbe(find);
const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-y', '-v', 'error', ...args], { encoding: 'utf8' });
const given = (name: string) => join(base, name);
const part = (path: string, share = 1) => {
  const bytes = readFileSync(path);
  return bytes.subarray(0, Math.floor(bytes.length * share));
};
/** Sets an old modification time, so that the file doesn't look as if it were still being written. */
function settle(path: string): string {
  utimesSync(path, 1e9, 1e9);
  return path;
}

const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=4'];
const sound = ['-f', 'lavfi', '-i', 'sine=d=4'];
/** Phones and cameras write the index after the pictures. */
const phone = given('IMG 01.MOV');
ffmpeg(...picture, ...sound, '-g', '25', '-shortest', phone);
settle(phone);

let library: SourceLibrary;
let dir: string;
const onTaken = vi.fn();
let round = 0;
beforeEach(() => {
  const userDataDir = given(`data ${round++}`);
  dir = join(userDataDir, 'shorts-source-media');
  onTaken.mockReset();
  library = createSourceLibrary({
    sourceMediaDir: dir,
    userDataDir,
    projectsDir: join(userDataDir, 'projects'),
    refFiles: [],
    shortsTempRoot: () => given('temp'),
    resolveMediaBinary: find,
    sourceMediaInfo: probe.sourceMediaInfo,
    onTaken,
  });
});

const files = () => readdirSync(dir).filter((name) => name !== '.source-cache');
const nameOf = (path: string, extension: string) => {
  const bytes = readFileSync(path);
  return `${createHash('sha256').update(bytes).digest('hex')}-${bytes.length}${extension}`;
};
const frames = (path: string) => ffmpeg('-i', path, '-map', '0', '-f', 'framemd5', '-');

test('a video is copied once, and a player finds its index in front', async () => {
  const [first, second] = await Promise.all([
    library.persistShortsSourceVideo(phone),
    library.persistShortsSourceVideo(phone),
  ]);
  const copy = join(dir, nameOf(phone, '.mov'));
  expect(files()).toEqual([basename(copy)]);
  expect([first.reused, second.reused].sort()).toEqual([false, true]);
  expect(first).toMatchObject({ filePath: copy, originalName: 'IMG 01.MOV', persistMs: expect.any(Number) });
  expect([await isFastStartMp4(phone), await isFastStartMp4(copy)]).toEqual([false, true]);
  expect(statSync(copy).size).toBe(statSync(phone).size);
  expect(frames(copy)).toBe(frames(phone));
  expect(onTaken).toHaveBeenCalledTimes(2);
  expect(library.activity.isRecent(basename(copy))).toBe(true);

  // Importing a file of the library returns the same file.
  const again = await library.persistShortsSourceVideo(copy);
  expect(again).toMatchObject({ filePath: copy, reused: true });

  expect(
    await library.createVideoFilePayload(copy, { name: 'IMG 01.MOV', sourceType: 'local-file' }),
  ).toMatchObject({
    path: copy,
    name: 'IMG 01.MOV',
    sizeBytes: statSync(copy).size,
    mediaInfo: { durationSeconds: 4, width: 320, hasAudio: true },
    playbackUrl: expect.stringMatching(/^qx-media:/),
  });
});

test('what lies under the name of a copy is kept only when it is one', async () => {
  const copy = join(dir, nameOf(phone, '.mov'));
  const rewritten = given('rewritten.mov');
  ffmpeg('-i', phone, '-c', 'copy', '-movflags', '+faststart', rewritten);
  const cases: [name: string, found: Buffer, reused: boolean][] = [
    ['cut short', part(phone, 0.4), false],
    ['empty', Buffer.alloc(0), false],
    ['rewritten', part(rewritten), true],
    ['rewritten and cut short', part(rewritten, 0.9), false],
    ['rewritten, with more behind', Buffer.concat([part(rewritten), Buffer.from('x')]), false],
  ];
  mkdirSync(dir, { recursive: true });
  for (const [name, found, reused] of cases) {
    writeFileSync(copy, found);
    expect((await library.persistShortsSourceVideo(phone)).reused, name).toBe(reused);
    expect(await mp4BoxesCompleteOf(copy), name).toBe(true);
    expect(files(), name).toEqual([basename(copy)]);
    rmSync(copy);
  }
  // Another video of the same size must not keep this one from being copied.
  const twin = join(dir, `${'0'.repeat(64)}-${statSync(phone).size}.mov`);
  writeFileSync(twin, 'x');
  expect((await library.persistShortsSourceVideo(phone)).reused).toBe(false);
  expect(await isFastStartMp4(copy)).toBe(true);
});

test('what the application made itself is linked, and found again by its link', async () => {
  const made = given('temp/다운로드.mp4');
  mkdirSync(given('temp'), { recursive: true });
  ffmpeg(...picture, '-movflags', '+faststart', made);
  const origin = { channelName: '채널', license: 'cc-by' } as const;
  const link = 'https://example.com/v#section=0-40';
  const { filePath } = await library.persistShortsSourceVideo(made, { move: true, sourceUrl: link, origin });
  expect(statSync(filePath).ino).toBe(statSync(made).ino);
  expect(files()).toEqual([nameOf(made, '.mp4')]);
  const found = { filePath, originalName: '다운로드.mp4', reused: true, origin };
  expect(await library.readCachedShortsSourceVideo(link)).toEqual(found);
  expect(await library.readCachedShortsSourceVideo('https://example.com/v')).toBeNull();
  appendFileSync(filePath, 'x');
  expect(await library.readCachedShortsSourceVideo(link)).toBeNull();

  // A file outside the application's folders is always copied, since the user can still change it.
  const copied = await library.persistShortsSourceVideo(phone, { move: true });
  expect(statSync(copied.filePath).ino).not.toBe(statSync(phone).ino);
});

test('a video that is still being written, and one whose taking is stopped, leave nothing behind', async () => {
  const growing = given('녹화 중.mkv');
  ffmpeg(...picture, growing);
  // The clock is fixed, so that the file counts as just changed, however slow the computer is.
  const now = vi.spyOn(Date, 'now').mockReturnValue(statSync(growing).mtimeMs);
  const taking = library.persistShortsSourceVideo(growing, {
    onRead: (bytes, total) =>
      bytes === total && setTimeout(() => appendFileSync(growing, Buffer.alloc(10_000)), 200),
  });
  await expect(taking).rejects.toThrow(VIDEO_FAULTS.writing);
  now.mockRestore();

  const large = given('large.mp4');
  writeFileSync(large, Buffer.alloc(60_000_000));
  const stopped = library.persistShortsSourceVideo(settle(large), { onRead: () => library.stop() });
  await expect(stopped).rejects.toThrow();
  expect(files()).toEqual([]);
  expect(onTaken).not.toHaveBeenCalled();

  // The user stops the import halfway, and later repeats it.
  const hand = new AbortController();
  const halfway = library.persistShortsSourceVideo(large, {
    signal: hand.signal,
    onRead: (bytes, total) => bytes > total / 2 && hand.abort(),
  });
  await expect(halfway).rejects.toThrow();
  expect(files()).toEqual([]);
  const onRead = vi.fn();
  expect((await library.persistShortsSourceVideo(large, { onRead })).reused).toBe(false);
  expect(onRead).toHaveBeenLastCalledWith(60_000_000, 60_000_000);
});

test('a file that can not become a source is refused in one sentence, before it is copied', async () => {
  const whole = given('whole.mp4');
  ffmpeg('-i', phone, '-c', 'copy', '-movflags', '+faststart', whole);
  const inParts = given('fragments.mp4');
  ffmpeg('-i', phone, '-c', 'copy', '-movflags', 'frag_keyframe+empty_moov', inParts);
  const onlySound = given('only sound.mp4');
  ffmpeg(...sound, onlySound);
  const recording = given('recording.mkv');
  ffmpeg('-i', phone, '-c', 'copy', recording);
  const damaged = given('damaged.avi');
  ffmpeg('-i', phone, '-c:v', 'mpeg4', '-c:a', 'mp3', damaged);
  const halfEmpty = part(damaged).fill(0, 6000, statSync(damaged).size >> 1);
  const contents: Record<string, Buffer> = {
    'damaged.avi': halfEmpty,
    'half loaded.mp4': part(whole).fill(0, statSync(whole).size >> 1),
    'crashed.mkv': part(recording, 0.9),
    'cut off.mov': part(phone, 0.5),
    'cut off.mp4': part(whole, 0.5),
    'in parts.mp4': part(inParts, 0.9),
    'sound.mp4': part(onlySound),
    // A codec that no version of ffmpeg knows.
    'new codec.mp4': Buffer.from(part(whole).toString('latin1').replace('avc1\0', 'new1\0'), 'latin1'),
    'new sound.mp4': Buffer.from(
      part(whole)
        .toString('latin1')
        .replace(/mp4a(.*?)esds/s, 'new1$1free'),
      'latin1',
    ),
    'text.mkv': Buffer.from('no video'.repeat(1000)),
    'empty.mp4': Buffer.alloc(0),
    'notes.txt': Buffer.from('notes'),
    '이름 없는 영상': part(whole),
  };
  for (const [name, content] of Object.entries(contents)) {
    writeFileSync(given(name), content);
    settle(given(name));
  }
  mkdirSync(given('folder.mp4'));
  const faults: Record<string, unknown> = {};
  for (const name of [...Object.keys(contents), 'folder.mp4', 'missing.mp4']) {
    faults[name] = await checkVideo(given(name), probe).then(
      (info) => info?.width,
      (error) => (inPlainWords(error) as Error).message,
    );
  }
  expect(faults).toEqual({
    'cut off.mov': VIDEO_FAULTS.cutOff,
    'cut off.mp4': VIDEO_FAULTS.cutOff,
    // Recordings in formats that remain readable after a crash.
    'in parts.mp4': 320,
    'crashed.mkv': 320,
    'sound.mp4': VIDEO_FAULTS.noPicture,
    'new codec.mp4': VIDEO_FAULTS.undecoded,
    'new sound.mp4': VIDEO_FAULTS.undecodedSound,
    'damaged.avi': VIDEO_FAULTS.damagedInside,
    'half loaded.mp4': VIDEO_FAULTS.damagedInside,
    'text.mkv': VIDEO_FAULTS.damaged,
    'empty.mp4': VIDEO_FAULTS.cutOff,
    'notes.txt': VIDEO_FAULTS.unsupported,
    'folder.mp4': VIDEO_FAULTS.unsupported,
    '이름 없는 영상': 320,
    'missing.mp4': VIDEO_FAULTS.missing,
  });
  const blind = createMediaProbe(() => given('no ffprobe'));
  await expect(checkVideo(given('in parts.mp4'), blind)).rejects.toThrow(VIDEO_FAULTS.noFfmpeg);
});

test('a copy that could not be written with its index in front is rewritten, or stays as it is', async () => {
  const copy = given('copy.mov');
  copyFileSync(phone, copy);
  await ensureFastStartMp4(copy, () => given('no ffmpeg'));
  expect(readFileSync(copy).equals(readFileSync(phone))).toBe(true);
  await ensureFastStartMp4(copy, find);
  expect(await isFastStartMp4(copy)).toBe(true);
  expect(readdirSync(base).filter((name) => name.includes('faststart'))).toEqual([]);
});

test('a recording whose times begin at 5 s is stored with times as players count them', async () => {
  for (const extension of ['mp4', 'mkv']) {
    const recording = given(`later.${extension}`);
    ffmpeg('-i', phone, '-c', 'copy', '-output_ts_offset', '5', recording);
    const { filePath } = await library.persistShortsSourceVideo(settle(recording));
    const firstSecond = ffmpeg('-copyts', '-i', filePath, '-map', '0:v', '-to', '1', '-f', 'framemd5', '-');
    expect(firstSecond.match(/^0,/gm)?.length, extension).toBeGreaterThan(20);
  }
});

test("of a phone's two sounds a copy keeps the one that everybody can play", async () => {
  const spatial = given('spatial.mov');
  const four = ['-f', 'lavfi', '-i', 'anoisesrc=d=4,aformat=channel_layouts=4.0'];
  const both = ['-map', '0', '-map', '1', '-map', '2', '-disposition:a', 'default'];
  ffmpeg(...picture, ...sound, ...four, ...both, spatial);
  const soundOf = (stream: string) => ffmpeg('-i', spatial, '-map', stream, '-f', 'md5', '-');
  const first = soundOf('0:a:0');
  await ensureFastStartMp4(spatial, find);
  expect([await isFastStartMp4(spatial), soundOf('0:a')]).toEqual([true, first]);
});

test('only old leftovers of killed takes are swept', async () => {
  const name = `${'a'.repeat(64)}-12.mp4`;
  const id = '01234567-89ab-4def-8123-456789abcdef';
  const swept = [`${name}.part-12-${id}`, `${name}.faststart.mp4`, `.incoming-12-${id}.part`];
  const kept = [name, `${name}.silence.json`, `.incoming-${id}.part`, '.source-trash-abcdef', 'notes.part'];
  mkdirSync(dir, { recursive: true });
  for (const file of [...swept, ...kept]) writeFileSync(join(dir, file), '');
  const now = Date.now();
  expect(await sweepSideCopies(dir, now + 59 * 60_000)).toBe(0);
  expect(await sweepSideCopies(dir, now + 61 * 60_000)).toBe(3);
  expect(files().sort()).toEqual(kept.sort());
});

test('a broadcast recording under another name gets an index, so that a moment between key frames is found', async () => {
  for (const [format, extension] of [
    ['mpegts', 'mp4'],
    ['mpegts', 'mkv'],
    ['mpeg', 'avi'],
  ]) {
    const recording = given(`recording-${format}.${extension}`);
    const codec = format === 'mpeg' ? 'mpeg2video' : 'libx264';
    const rareKeys = ['-c:v', codec, '-g', '75', '-sc_threshold', '1000000000'];
    ffmpeg(...picture, ...sound, ...rareKeys, '-f', format!, recording);
    const { filePath } = await library.persistShortsSourceVideo(settle(recording));
    const picturesFrom = (second: string) =>
      ffmpeg('-ss', second, '-i', filePath, '-map', '0:v', '-f', 'framemd5', '-').match(/^0,/gm)?.length;
    expect([picturesFrom('0'), picturesFrom('2'), picturesFrom('3.5')], recording).toEqual([100, 50, 12]);
    expect((await library.persistShortsSourceVideo(recording)).reused).toBe(true);
  }
});
