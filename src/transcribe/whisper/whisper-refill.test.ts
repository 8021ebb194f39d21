import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { TranscriptWord } from '#shared/project/project-types.ts';
import { gapPieces, mergeRefill, planRefill, voicedSeconds, wordGaps } from './whisper-refill.ts';
import { buildSentences } from './whisper-transcript.ts';

const word = (text: string, start: number, end = start + 0.5): TranscriptWord => ({
  index: 0,
  text,
  start,
  end,
  p: 1,
});
const span = (start: number, end: number) => ({ start, end });
const transcriptOf = (words: TranscriptWord[]) => ({
  language: 'ko',
  words,
  sentences: buildSentences(words),
});

test('stretches without words are cut into parts that whisper hears at once', () => {
  expect(wordGaps([span(0, 5), span(15.5, 20), span(16, 17)], 40)).toEqual([span(5, 15.5), span(20, 40)]);
  expect(wordGaps([span(0, 5), span(15, 16)], 26)).toEqual([]);
  expect(wordGaps([], 25)).toEqual([span(0, 25)]);
  const counts = [27, 49.7, 60, 60.1].map((length) => gapPieces([span(10, 10 + length)]).length);
  expect(counts).toEqual([1, 2, 2, 3]);
  expect(gapPieces([span(0, 49.7)])).toEqual([span(0, 24.85), span(24.85, 49.7)]);
});

test('the stretches with most speech are heard, in order of time; without gaps nothing is measured', async () => {
  const voiced = [3, 8, 7.4, 20, 9, 9, 10, 11, 12];
  const plan = await planRefill([], 270, async () => voiced);
  expect(plan.map(({ start }) => start / 30)).toEqual([3, 4, 5, 6, 7, 8]);
  const measure = () => Promise.reject(new Error('not needed'));
  expect(await planRefill([span(0, 20)], 25, measure)).toEqual([]);
});

test('speech is told from silence and hum in a real sound file', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'levels-'));
  const wav = join(dir, 'a.wav');
  // The sound has a constant hum, and ten seconds of something loud.
  const sound = "aevalsrc='0.001*sin(600*t)+0.3*sin(2000*t)*between(t,20,30)':s=16000:d=60";
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', sound, '-c:a', 'pcm_s16le', wav]);
  expect(await voicedSeconds(wav, [span(0, 20), span(15, 25), span(31, 60)])).toEqual([0, 5, 0]);
  await writeFile(wav, 'RIFF but nothing else');
  expect(await voicedSeconds(wav, [span(0, 20)])).toEqual([0]);
  await rm(dir, { recursive: true });
});

test('words that were heard again find their place, without loops and torn edges', () => {
  const transcript = transcriptOf([word('앞', 1), word('뒤', 40)]);
  const heard = [word('꼬리', 10.1), word('새', 12), word('말', 13, 50), word('끝', 29.9)];
  const loop = [1, 2, 3, 4].map((second) => word('네', 14 + second));
  const merged = mergeRefill(transcript, [{ ...span(10, 30), words: [...heard, ...loop] }]);
  expect(merged).toMatchObject({ added: 2, dropped: 4 });
  expect(merged.transcript.words.map(({ index, text, end }) => [index, text, end])).toEqual([
    [0, '앞', 1.5],
    [1, '새', 12.5],
    [2, '말', 30],
    [3, '뒤', 40.5],
  ]);
  expect(merged.transcript.sentences.at(-1)).toMatchObject({ text: '뒤', wordStart: 3 });
  expect(mergeRefill(transcript, [{ ...span(10, 30), words: loop }]).transcript).toBe(transcript);
});
