/*
 * Sends measured word times through `edited` into the sample project and checks what moves: words,
 * cuts and captions. The sample's words start at whole seconds, so a fraction in a start marks a
 * moved word.
 */
import { expect, test } from 'vitest';
import type { AlignedWord, CommandOf } from './edit-commands.ts';
import { edited, sampleProject } from './testing/sample-project.ts';

const word = (index: number, text: string, start: number, confidence = 0.9): AlignedWord => ({
  index,
  text,
  start,
  end: start + 0.4,
  confidence,
  unknownChars: '',
});
const command = (...words: AlignedWord[]): CommandOf<'precision-transcript'> => ({
  type: 'precision-transcript',
  words,
  ranges: [{ from: 5, to: 9 }],
  wordCount: 10,
});

test('measured word times move the words, the cuts around them and their captions', () => {
  const own = edited(sampleProject, {
    type: 'trim-segment',
    clipId: 'clip',
    segmentId: 'a',
    sourceStart: 0,
    sourceEnd: 4.9,
  });
  // Only word 5 may move, as its comma is ignored. Word 6 has another text, word 7 too little
  // confidence, and word 2 lies outside the range 5 to 9.
  const next = edited(
    own,
    command(word(5, '다음에,', 5.2), word(6, '도', 6.2), word(7, '올게요', 7.2, 0.3), word(2, '왔어요', 2.2)),
  );
  expect(next.transcript?.words.map((word) => word.start)).toEqual([0, 1, 2, 3, 4, 5.2, 6, 7, 8, 9]);
  expect(next.transcript).toMatchObject({ timing: 'aligned', precisionRanges: [{ from: 5, to: 9 }] });
  const [first, second] = next.clips[0]!.segments;
  expect(first).toBe(own.clips[0]!.segments[0]);
  // The lead is capped at 0.15 s, giving 5.2 - 0.15 = 5.05; the last word ends at 9.5 and gets
  // 0.25 s of tail.
  expect(second).toMatchObject({ sourceStart: 5.05, sourceEnd: 9.75 });
  expect(second?.captions[0]).toMatchObject({ fromSeconds: 0.15 });
});

test('times for another transcript are not used, and a failed run is remembered where it counts', () => {
  expect(edited(sampleProject, { ...command(word(5, '다음에', 5.2)), wordCount: 9 })).toBe(sampleProject);
  expect(edited(sampleProject, command())).toBe(sampleProject);
  const server = { ...sampleProject, transcript: { ...sampleProject.transcript!, provider: 'gemini' } };
  expect(edited(server, command()).transcript).toMatchObject({
    precisionAttemptedRanges: [{ from: 5, to: 9 }],
  });
});
