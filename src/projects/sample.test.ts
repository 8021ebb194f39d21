import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { openSample } from './sample.ts';
import { SAMPLE_IDS } from './sample-list.ts';
import type { QxVideoFile } from './sources/video-file.ts';

let dir = '';
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'samples-'));
});
afterAll(() => rm(dir, { recursive: true, force: true }));

const transcript = { language: 'ko', words: [{ text: '안녕' }], sentences: [{ text: '안녕' }] };
const write = (name: string, value: unknown) => writeFile(join(dir, name), JSON.stringify(value));

it('opens a sample with its transcript, the first one when none is named', async () => {
  await write('ko-review-transcript.json', transcript);
  const importVideo = vi.fn(async (path: string) => ({ path, name: '0a1b-77.mp4' }) as QxVideoFile);
  const opened = { ok: true, id: 'ko-review', file: { name: 'ko-review.mp4' }, transcript };
  expect(await openSample(dir, undefined, importVideo)).toMatchObject({
    ...opened,
    session: { pending: true },
  });
  expect(importVideo).toHaveBeenCalledWith(join(dir, 'ko-review.mp4'));
  await write('ko-review-session.json', { candidates: [] });
  expect(await openSample(dir, 'ko-review', importVideo)).toMatchObject({ session: { candidates: [] } });
});

it('says why it can’t, and copies nothing for a transcript that is no good', async () => {
  const importVideo = vi.fn(() => Promise.reject(new Error('full disk')));
  await write('ko-info-transcript.json', { ...transcript, words: [] });
  await write('ko-talk-transcript.json', { ...transcript, language: 'k'.repeat(600_000) });
  const reasons = [];
  for (const [folder, id] of [
    [null, 'ko-review'],
    [dir, '../secret'],
    [dir, 'ko-info'],
    [dir, 'ko-talk'],
  ] as const) {
    reasons.push((await openSample(folder, id, importVideo)) as { reason?: string });
  }
  expect(reasons.map(({ reason }) => reason)).toEqual(['missing', 'missing', 'transcript', 'transcript']);
  expect(importVideo).not.toHaveBeenCalled();
  expect(await openSample(dir, 'ko-review', importVideo)).toEqual({ ok: false, reason: 'video' });
});

it.each(SAMPLE_IDS)('ships %s with words that lie in its film', async (id) => {
  const { sourceMediaInfo } = createMediaProbe((program) => program);
  const opened = await openSample(
    resolve('assets/sample'),
    id,
    async (path) => ({ path, mediaInfo: await sourceMediaInfo(path) }) as QxVideoFile,
  );
  if (!opened.ok) throw new Error(opened.reason);
  const { words, sentences } = opened.transcript;
  const times = words.flatMap(({ start, end }) => [start, end]);
  expect(times).toEqual(times.toSorted((one, other) => one - other));
  expect(times.at(-1)).toBeLessThan(opened.file.mediaInfo!.durationSeconds!);
  const read = sentences.map(({ wordStart, wordEnd }) => words.slice(wordStart, wordEnd + 1));
  expect(read.flat()).toEqual(words);
});
