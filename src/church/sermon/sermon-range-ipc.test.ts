import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { normalizeYouTubeVideoUrl } from '#projects/youtube-link.ts';
import { createSermonRangeFinder } from './sermon-range-ipc.ts';

const url = 'https://youtu.be/abcdefghijk';
const CAPTIONED = { duration: 10_800, automatic_captions: { 'ko-orig': [] } };
const events = Array.from({ length: 1080 }, (_, index) => ({
  tStartMs: index * 10_000,
  segs: [{ utf8: index < 180 ? '[음악]' : '오늘 함께 나눌 말씀은' }],
}));
const chapters = [{ title: '말씀', start_time: 1980, end_time: 10_000 }];
const whole = { ok: true, found: false, section: null };

test.each([
  ['a long file', { durationSeconds: 7201.5 }, null, { ...whole, overCap: true }],
  ['a file of two hours', { durationSeconds: 7201 }, null, { ...whole, overCap: false }],
  ['another site', { url: 'https://example.com/' }, null, { ok: false, reason: 'invalid' }],
  ['a link that can not be read', { url, durationSeconds: 90 }, null, { ...whole, durationSeconds: 90 }],
  ['a link without captions', { url }, { duration: 5400 }, whole],
  ['captions', { url }, CAPTIONED, { section: { from: 1800, to: 9000 }, checkEnd: true, overCap: false }],
  [
    'a chapter of more than two hours',
    { url },
    { ...CAPTIONED, chapters },
    { section: { from: 1965, to: 10_020 }, checkEnd: false, overCap: true },
  ],
])('the answer for %s', async (_, payload, info, answer) => {
  let dir = '';
  const { find } = createSermonRangeFinder({
    normalizeUrl: normalizeYouTubeVideoUrl,
    peekMetadata: () => null,
    readMetadata: async () => info ?? Promise.reject(new Error('offline')),
    makeTempDir: async () => (dir = mkdtempSync(join(tmpdir(), 'sermon-range-'))),
    removeTempFor: async (path) => rmSync(dirname(path), { recursive: true }),
    async runYtDlp(args) {
      writeFileSync(args.at(-2)!.replace('%(ext)s', 'ko.json3'), JSON.stringify({ events }));
      return { stdout: '', stderr: '' };
    },
  });
  expect(await find(payload)).toMatchObject(answer);
  expect(existsSync(dir)).toBe(false);
});
