import { expect, test } from 'vitest';
import type { Transcript } from '#shared/project/project-types.ts';
import { shiftTranscript } from './transcribe-section.ts';
import { shiftEarlier } from './whisper/whisper-refill.ts';
import { buildSentences } from './whisper/whisper-transcript.ts';

function transcriptOf(...times: [number, number][]): Transcript {
  const words = times.map(([start, end], index) => ({ index, text: '말.', start, end, p: 1 }));
  return { language: 'ko', words, sentences: buildSentences(words) };
}

test('a transcript moves as a whole, with the pieces that its speakers are named after', () => {
  const transcript: Transcript = {
    ...transcriptOf([1, 1.5]),
    speakers: [
      [0, 5, '12:B'],
      [5, 9, 'B'],
    ],
  };
  expect(shiftTranscript(transcript, 120)).toMatchObject({
    words: [{ start: 121, end: 121.5 }],
    sentences: [{ start: 121, end: 121.5, wordStart: 0 }],
    speakers: [
      [120, 125, '132:B'],
      [125, 129, 'B'],
    ],
  });
  expect(shiftTranscript(transcript, 0)).toBe(transcript);
});

test('nothing moves before the start', () => {
  expect(shiftEarlier(transcriptOf([0.05, 0.5], [0.02, 0.08])).words).toMatchObject([
    { start: 0, end: 0.4 },
    { start: 0, end: 0 },
  ]);
});
