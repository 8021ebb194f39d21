import { mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { posixTest } from '../../../test/posix.ts';
import { IntakeFailure } from '../sermon/intake/intake-kinds.ts';
import { openWorshipFiles, type WorshipFileServices } from './worship-files.ts';

const dir = realpathSync(mkdtempSync(join(tmpdir(), 'worship-files-')));
afterAll(() => rmSync(dir, { recursive: true }));

/** File names state their length. "mute" has no sound, and "copy" has the content of a-60. */
async function open(names: string[], own: Partial<WorshipFileServices> = {}) {
  const paths = names.map((name) => join(dir, name));
  for (const path of paths) if (!path.includes('link')) writeFileSync(path, 'video');
  const persist = vi.fn(async (path: string) => ({
    filePath: `/store/${path.includes('copy') ? 'a-60.mp4' : basename(path)}`,
    originalName: basename(path),
  }));
  const pcm = vi.fn(async (path: string) => Buffer.from(path));
  const answer = await openWorshipFiles(paths, {
    extensions: ['mp4', 'mts'],
    dropped: true,
    persist,
    pcm,
    probeVideo: async (path) => {
      const durationSeconds = Number(/-(\d+)\.\w+$/.exec(path)?.[1]);
      return { durationSeconds, width: 16, height: 9, hasAudio: !path.includes('mute') } as MediaInfo;
    },
    videoPayload: async ({ filePath: path, originalName: name }) => ({ path, name }) as QxVideoFile,
    estimateOffset: async (_main, camera) =>
      String(camera).includes('beat')
        ? { ok: false, unsure: true, offset: 4, confidence: 20 }
        : { ok: true, offset: 1.5, confidence: 12 },
    mediaUrl: (path) => `media:${path}`,
    ...own,
  });
  return { answer, persist, pcm };
}

test('the longest video with sound leads, and a camera in doubt stays unsynced', async () => {
  const { answer, pcm } = await open([
    'mute-90.mp4',
    'b-50.MTS',
    'words.txt',
    'a-60.mp4',
    'beat-60.mp4',
    'a-60.mp4',
  ]);
  if (!answer.ok) throw new Error(answer.reason);
  expect(answer).toMatchObject({ main: { name: 'a-60.mp4' }, skipped: ['words.txt'] });
  expect(
    answer.angles.map(({ id, name, offset, confidence }) => [
      name,
      offset,
      confidence,
      answer.unsynced.includes(id),
    ]),
  ).toEqual([
    ['mute-90.mp4', 0, 0, true],
    ['b-50.MTS', 1.5, 12, false],
    ['beat-60.mp4', 0, 7.9, true],
  ]);
  expect(pcm.mock.calls.filter(([path]) => path === '/store/a-60.mp4')).toHaveLength(1);
});

posixTest('a link is followed only when it was picked, and the same content counts once', async () => {
  symlinkSync(join(dir, 'a-60.mp4'), join(dir, 'link.mp4'));
  expect((await open(['link.mp4', 'b-50.mp4'])).answer).toMatchObject({ angles: [], skipped: ['link.mp4'] });
  const { answer } = await open(['link.mp4', 'a-60.mp4', 'copy-60.mp4'], { dropped: false });
  expect(answer).toMatchObject({ main: { name: 'link.mp4' }, angles: [] });
  expect(answer).not.toHaveProperty('skipped');
});

test.each([
  [[], { reason: 'none' }],
  [['a-1.mp4', 'b-1.mp4', 'c-1.mp4', 'd-1.mp4', 'e-1.mp4'], { reason: 'too-many' }],
  [['broken.mp4', 'sermon-60.mp3'], { reason: 'unreadable' }],
  [['a-1200.mp4', 'mute-1201.mp4'], { reason: 'too-long', name: 'mute-1201.mp4' }],
])('%j is refused before anything is copied', async (names, refusal) => {
  const { answer, persist } = await open(names);
  expect(answer).toEqual({ ok: false, ...refusal });
  expect(persist).not.toHaveBeenCalled();
});

test.each([
  [new IntakeFailure('intake-cancelled'), 'b-', { reason: 'cancelled' }],
  [new IntakeFailure('intake-busy'), 'b-', { reason: 'busy' }],
  [new IntakeFailure('intake-space'), 'b-', { reason: 'space' }],
  [Object.assign(new Error('copy failed'), { code: 'ENOSPC' }), 'a-', { reason: 'space' }],
  [new IntakeFailure('intake-failed'), 'a-', { reason: 'unreadable' }],
  [new IntakeFailure('intake-failed'), 'b-', { skipped: ['b-50.mts'], angles: [{ name: 'c-40.mp4' }] }],
])('%s while storing %s', async (error, failing, expected) => {
  const persist = async (filePath: string) =>
    basename(filePath).startsWith(failing) ? Promise.reject(error) : { filePath, originalName: '' };
  expect((await open(['a-60.mp4', 'b-50.mts', 'c-40.mp4'], { persist })).answer).toMatchObject(expected);
});
