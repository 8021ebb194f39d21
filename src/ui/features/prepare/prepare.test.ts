/*
 * Checks the pure functions behind the transcription screen: progress, recognised text, attached
 * subtitles and the choices after a failure. The tests spread two fixtures, a job and its pieces,
 * into variants and leave the originals unchanged.
 */
import { expect, test } from 'vitest';
import type { TranscribeJob } from '#transcribe/types.ts';
import {
  collectChunkTexts,
  failChoices,
  readAttachedSubtitles,
  sentencesOf,
  spreadTextLines,
  transcribeProgressView,
} from './prepare.ts';

const job: TranscribeJob = { phase: 'transcribing', progress: 40, videoPath: '/a.mp4', startedAt: 1 };
/**
 * Spans are start and length, so the second piece ends at 30 + 25 = 55. `state` has one letter per
 * piece; the second has none here and counts as waiting.
 */
const chunks = {
  of: 2,
  spans: [
    [0, 30],
    [30, 25],
  ] as [number, number][],
  state: 'd',
  lines: [],
  peaks: null,
};

test('progress is shown piece by piece where the pieces are known, and never invented', () => {
  // The default of 100 differs from 55, which shows that known pieces determine the duration.
  const viewOf = (more: Partial<TranscribeJob>, duration = 100) =>
    transcribeProgressView({ ...job, ...more }, duration);
  expect(viewOf({ chunks })).toMatchObject({
    mode: 'cells',
    done: 1,
    of: 2,
    duration: 55,
    cells: [
      { state: 'done', from: 0, to: 30 },
      { state: 'wait', to: 55 },
    ],
  });
  // 150 percent would be 1.5 and is clamped to 1.
  expect(viewOf({ progress: 150 })).toEqual({ mode: 'fill', filled: 1, duration: 100 });
  // In turn: a phase without hearing, an unusable number, a provider whose total alone isn't
  // shown, and two spans where three pieces are announced.
  const nothing: Partial<TranscribeJob>[] = [
    { phase: 'audio' },
    { progress: Number.NaN },
    { provider: 'gemini' },
    { provider: 'gemini', chunks: { ...chunks, of: 3 } },
  ];
  expect(nothing.map((more) => viewOf(more))).toEqual([null, null, null, null]);
  expect(viewOf({}, 0)).toBeNull();
});

test('texts of pieces are taken once, and anew for another job', () => {
  const one = [{ start: 0, text: '하나' }];
  const other = [{ start: 1, text: '둘' }];
  const withFresh = (index: number, sentences: typeof one, more = {}) => ({
    ...job,
    ...more,
    chunks: { ...chunks, fresh: { index, sentences } },
  });
  const first = collectChunkTexts(null, withFresh(1, one));
  // `toBe` demands the same object: piece 1 already has its text, so the later one is ignored.
  expect(collectChunkTexts(first, withFresh(1, other))).toBe(first);
  expect(collectChunkTexts(first, job)).toBe(first);
  // Both pieces arrive, but only piece 0 is new and joins the end of the order.
  const second = collectChunkTexts(first, { ...job, chunks: { ...chunks, texts: { 0: other, 1: other } } });
  expect(second).toMatchObject({ order: [1, 0], texts: { 0: other, 1: one } });
  // The earlier record must not be changed by adding to it.
  expect(first?.order).toEqual([1]);
  // Another start time gives another key, so the collected texts begin again.
  expect(collectChunkTexts(second, withFresh(0, one, { startedAt: 2 }))?.order).toEqual([0]);
});

test('the words that are heard stand sentence by sentence, with or without marks', () => {
  // The first sentence ends without a mark, and the last is kept though unfinished.
  expect(sentencesOf(' 삼백 명을 봤어요 딱 하나가 똑같습니다.  답을')).toEqual([
    '삼백 명을 봤어요',
    '딱 하나가 똑같습니다.',
    '답을',
  ]);
});

test('a subtitle file takes the place of speech, with or without times', () => {
  const srt = '1\n00:00:01,000 --> 00:00:50,000\n안녕하세요\n';
  expect(readAttachedSubtitles('a.SRT', srt, 100)).toMatchObject({
    cues: [{ start: 1, end: 50, text: '안녕하세요' }],
    summary: { lines: 1, matchPercent: 50 },
  });
  // The cues end at 50 in a video of 25 seconds, so overshooting scores 25 / 50, the same as
  // ending halfway.
  expect(readAttachedSubtitles('a.srt', srt, 25)?.summary.matchPercent).toBe(50);
  expect(readAttachedSubtitles('a.srt', '', 100)).toMatchObject({
    cues: [],
    summary: { matchPercent: null },
  });
  expect(readAttachedSubtitles('a.docx', srt, 100)).toBeNull();
  // The lines have 2 and 6 characters after tidying, so 8 seconds split at 2.
  const lines = '\uFEFF가나\r\n\r\n 다라  마바사 \n';
  expect(readAttachedSubtitles('a.txt', lines, 8)?.cues).toEqual([
    { start: 0, end: 2, text: '가나' },
    { start: 2, end: 8, text: '다라 마바사' },
  ]);
  // Without a known duration, each line counts 3 seconds, which makes 6 for two lines.
  expect(spreadTextLines('하나\n둘셋', 0).at(-1)?.end).toBe(6);
});

test('the first choice after a failure is the one that can help', () => {
  const firstOf = (code: Parameters<typeof failChoices>[0], canLocal = false) =>
    failChoices(code, canLocal)[0];
  expect([
    firstOf(null),
    firstOf('failed'),
    firstOf('file'),
    firstOf('memory'),
    firstOf('network', true),
  ]).toEqual(['retry', 'retry', 'attach', 'attach', 'local']);
  for (const code of ['file', 'network', 'failed'] as const) {
    expect(failChoices(code, false)).toEqual(expect.arrayContaining(['retry', 'attach', 'skip']));
    expect(failChoices(code, false)).not.toContain('local');
  }
});
