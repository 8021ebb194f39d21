import { readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import iconv from 'iconv-lite';
import SrtParser from 'srt-parser-2';
import { expect, test } from 'vitest';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import { channelRig } from '../testing/channel-rig.ts';
import { registerCaptionFileChannels } from './caption-file-channels.ts';

const { WebVTTParser } = createRequire(import.meta.url)('webvtt-parser');

const ROWS = [
  { startSeconds: 0, endSeconds: 1.7996, text: '사랑해 <3 & 모두' },
  { startSeconds: 2, endSeconds: 3, text: '' },
  { startSeconds: 3, endSeconds: 3700, text: '끝' },
] as CaptionRow[];

function captionRig(picked = '') {
  const rig = channelRig();
  registerCaptionFileChannels(rig.frame, {
    computeCaptionRows: async () => ({ rows: ROWS, playbackSpeed: 1, durationSeconds: 3700 }),
    captionExportOffsetSeconds: async () => 1.2,
    askSavePath: async ({ nameIn }) => join(rig.dir, await nameIn(rig.dir)),
    os: { openDialog: async () => ({ canceled: false, filePaths: [join(rig.dir, picked)] }) },
    documentsDir: () => rig.dir,
  });
  return rig;
}

test("other programs read the saved files, at the film's times", async () => {
  const { ask } = captionRig();
  const saved = async (format: string) =>
    readFileSync(
      (await ask('captions:export', { format, payload: { videoPath: '/gone.mp4' } })).outputPath as string,
      'utf8',
    );
  expect(new SrtParser().fromSrt(await saved('other'))).toMatchObject([
    { id: '1', startSeconds: 1.2, endSeconds: 3, text: '사랑해 <3 & 모두' },
    { id: '2', startSeconds: 4.2, endSeconds: 3701.2, text: '끝' },
  ]);
  expect(new WebVTTParser().parse(await saved('vtt'))).toMatchObject({
    errors: [],
    cues: [{ startTime: 1.2, endTime: 3 }, { text: '끝' }],
  });
  expect(await saved('txt')).toBe('사랑해 <3 & 모두\n끝\n');
});

test.each([
  ['A.SRT', 5_242_880, { ok: true, name: 'A.SRT' }],
  ['A.vtt', 5_242_881, { reason: 'too-large' }],
  ['A.srt.bak', 1, { reason: 'unsupported' }],
  ['srt', 1, { reason: 'unsupported' }],
])('reading %s of %i bytes answers %j', async (name, bytes, answer) => {
  const { dir, ask } = captionRig(name);
  writeFileSync(join(dir, name), 'a'.repeat(bytes));
  expect(await ask('captions:read-file')).toMatchObject(answer);
});

test.each([
  ['utf-8', '안녕'],
  ['cp949', '안녕 똠'],
  ['utf-16le', '안녕'],
  ['utf-16be', '안녕 하세요'],
])('the text of a file in %s is read', async (encoding, text) => {
  const { dir, ask } = captionRig('old.srt');
  writeFileSync(join(dir, 'old.srt'), iconv.encode(text, encoding, { addBOM: encoding === 'utf-16le' }));
  expect(await ask('captions:read-file')).toMatchObject({ text });
});
