import { expect, test } from 'vitest';
import { transcriptOf } from '../../testing/sample-project.ts';
import type { Caption } from '../project-types.ts';
import { buildCaptions, captionsUpToEnd } from './caption-builder.ts';

const transcript = transcriptOf('오늘은 바다에 왔어요', '정말 좋네요', '다음에 또 올게요');
const cut = { id: 'cut', sourceStart: 1, sourceEnd: 7 };
const texts = (captions: Caption[]) => captions.map((caption) => caption.text);

test('each sentence that is heard gives one line, cut to the words inside the cut', () => {
  const captions = buildCaptions(transcript, cut);
  expect(captions).toMatchObject([
    { captionId: 'cut-w1', text: '바다에 왔어요', fromSeconds: 0, toSeconds: 1.5, wordStart: 1, wordEnd: 2 },
    { text: '정말 좋네요', fromSeconds: 2, toSeconds: 3.5 },
    { text: '다음에 또', fromSeconds: 4, toSeconds: 5.5 },
  ]);
  expect(buildCaptions(transcript, cut, captions)).toBe(captions);
  expect(buildCaptions(undefined, cut)).toEqual([]);
});

test('what the user made of a line stays with its words', () => {
  const [first, second, third] = buildCaptions(transcript, cut) as [Caption, Caption, Caption];
  const edited: Caption[] = [
    { ...first, text: '바다!', editedByUser: true },
    {
      ...second,
      cues: [{ text: '정말 좋네요', from: 0, to: 1.5 }],
      translation: { language: 'en', text: 'Nice' },
    },
    { ...third, hidden: true },
  ];
  // The first line loses a word, and with it the user's text for both words. A part of a hidden line stays hidden.
  const shorter = buildCaptions(transcript, { ...cut, sourceStart: 2, sourceEnd: 6 }, edited);
  expect(texts(shorter)).toEqual(['왔어요', '정말 좋네요', '다음에']);
  expect(shorter[0]?.editedByUser).toBeUndefined();
  expect(shorter[1]).toMatchObject({ cues: edited[1]?.cues, translation: edited[1]?.translation });
  expect(shorter[2]?.hidden).toBe(true);
  // The longer line contains words that were never hidden, so it shows.
  expect(buildCaptions(transcript, { ...cut, sourceEnd: 8 }, edited)[2]).toMatchObject({
    text: '다음에 또 올게요',
  });
  expect(buildCaptions(transcript, { ...cut, sourceEnd: 8 }, edited)[2]?.hidden).toBeUndefined();
  expect(texts(buildCaptions(transcript, { ...cut, id: 'other' }, edited))[0]).toBe('바다!');
});

test('each part of a corrected sentence has the words that are heard in it', () => {
  const said = transcriptOf('특강 수강료는 4만 원이고 재료비는 따로 없어요');
  const text = '특강 수강료는 3만 5천 원이고 재료비는 따로 없어요';
  const corrected = { ...said, sentences: [{ ...said.sentences[0]!, text, corrected: true as const }] };
  const heard = (sourceStart: number, sourceEnd: number) =>
    texts(buildCaptions(corrected, { id: 'cut', sourceStart, sourceEnd }))[0];
  expect([heard(0, 3), heard(1, 6), heard(3, 7)]).toEqual([
    '특강 수강료는 3만 5천',
    '수강료는 3만 5천 원이고 재료비는 따로',
    '원이고 재료비는 따로 없어요',
  ]);
});

test('a line with times of its own stands for its words, until it has no room', () => {
  const captions = buildCaptions(transcript, cut);
  const moved = captions.map((line, place) =>
    place === 1 ? { ...line, hand: { from: 3.2, to: 4.6 } } : line,
  );
  const built = buildCaptions(transcript, cut, moved);
  expect(built[1]).toMatchObject({
    text: '정말 좋네요',
    fromSeconds: 2.2,
    toSeconds: 3.6,
    hand: { from: 3.2 },
  });
  expect(built).toHaveLength(3);
  // The hand-set time lies outside the cut now, but one of the line's words is still in it.
  const later = buildCaptions(transcript, { ...cut, sourceStart: 4 }, moved);
  expect(later[0]).toMatchObject({ captionId: 'cut-w4', text: '좋네요', fromSeconds: 0 });
  // All words of the line are in the cut again, so the line follows them and keeps the user's text.
  const translation = { language: 'en', text: 'Nice' };
  const early = moved.with(1, {
    ...moved[1]!,
    hand: { from: 2.6, to: 4.6 },
    text: '참 좋네요',
    editedByUser: true,
    translation,
  });
  const [line] = buildCaptions(transcript, { ...cut, sourceStart: 2.8 }, early);
  expect(line).toMatchObject({ text: '참 좋네요', translation, fromSeconds: 0.2, toSeconds: 1.7 });
  expect(line).not.toHaveProperty('hand');
});

test('words without a length still give a line that shows', () => {
  const instant = transcriptOf('네');
  instant.words[0] = { ...instant.words[0]!, start: 0.5, end: 0.5 };
  const [line] = buildCaptions(instant, { id: 'cut', sourceStart: 0, sourceEnd: 0.502 });
  expect(line!.toSeconds).toBeGreaterThan(line!.fromSeconds);
  expect(line!.toSeconds).toBeLessThanOrEqual(0.502);
});

test('a cut that loses its end has the very lines that it would get anew', () => {
  const whole = buildCaptions(transcript, { ...cut, sourceStart: 0, sourceEnd: 9 });
  const edited = whole.map((line, place) =>
    place === 1 ? { ...line, text: '참 좋네요', editedByUser: true as const } : line,
  );
  for (let end = 0.5; end <= 9; end += 0.25) {
    const shorter = { ...cut, sourceStart: 0, sourceEnd: end };
    expect(captionsUpToEnd(transcript, shorter, edited)).toEqual(buildCaptions(transcript, shorter, edited));
  }
  expect(captionsUpToEnd(transcript, { ...cut, sourceStart: 0, sourceEnd: 8.9 }, edited)).toBe(edited);
});
