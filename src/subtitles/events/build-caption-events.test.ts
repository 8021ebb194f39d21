import { expect, test } from 'vitest';
import type { RenderCaption } from '#shared/render/caption-types.ts';
import {
  buildCaptionEvents,
  type CaptionEventBuilderOptions,
  captionTimeInClip,
} from './build-caption-events.ts';
import { getExplicitCues } from './explicit-cues.ts';

const PLAIN = 'blur-background';

function build(captions: Partial<RenderCaption>[], options: CaptionEventBuilderOptions = {}, duration = 20) {
  return buildCaptionEvents({ captions, duration, clipStart: 0, clipEnd: duration, layout: PLAIN, options });
}

const round = (seconds: number) => Math.round(seconds * 1000) / 1000;
const shown = (...given: Parameters<typeof build>) =>
  build(...given).map(({ start, end, cueText }) => [round(start), round(end), cueText]);

const line = (startSeconds: number, endSeconds: number, text: string, more: Partial<RenderCaption> = {}) => ({
  startSeconds,
  endSeconds,
  text,
  ...more,
});

test('an event carries its text, its line and its cue', () => {
  const caption = line(1, 3, '안녕 {하늘}', { id: 'a', mergedCaptionIds: ['a', 'b'] });
  const english = (text: string) => ({ language: 'en', text });
  const translationsById = { a: english('Hello'), b: english('sky'), c: english('not here') };
  const emphasisKeywords = [{ text: '하늘', color: 'white', style: 'highlight' }];
  const [event] = buildCaptionEvents({
    captions: [caption],
    duration: 10,
    clipStart: 0,
    clipEnd: 10,
    layout: PLAIN,
    emphasisKeywords,
    options: { translationsById, emphasisTags: '\\b1' },
  });
  const base = '\\fscx103\\fscy103\\blur0.35';
  expect(event).toEqual({
    start: 1,
    end: 3.4,
    text: `{\\fad(18,28)${base}}안녕 {\\c&HFFFFFF&\\b1}\\{하늘\\}{\\rDefault${base}}`,
    plainText: '안녕 {하늘}',
    translationText: 'Hello sky',
    translationLanguage: 'en',
    captionId: 'a',
    mergedCaptionIds: ['a', 'b'],
    cueFromSeconds: 0,
    cueToSeconds: 2,
    cueIndex: 0,
    cueText: '안녕 {하늘}',
  });
});

test('a short line may come a little early, but never stays into the next one', () => {
  const two = [line(1, 1.5, '가'), line(2, 4, '나')];
  expect(build(two)[0]!.cueToSeconds).toBeCloseTo(0.6, 9);
  expect(build(two, { preserveCaptionCues: true })[0]!.start).toBeCloseTo(0.92, 9);
  // Caption lines last at least 0.8 s, but quick answers end earlier when someone speaks again.
  expect(shown([line(1, 1.8, '네.'), line(1.4, 2.2, '네.'), line(1.6, 4, '나')])).toEqual([
    [1, 1.36, '네.'],
    [1.4, 1.68, '네.'],
    [1.72, 4.4, '나'],
  ]);
});

test('quick speech gets fewer captions of one row, not a second row that platforms write over', () => {
  const quick = [line(1, 3, '이 텀블러, 사실 환불하려고 했어요.')];
  const texts = build(quick, { captionLineMode: 'one', maxLineChars: 9 }).map(({ cueText }) => cueText);
  expect(texts).toEqual(['이 텀블러, 사실', '환불하려고 했어요.']);
});

test.each([
  [1.6, '이런 원리를 성경 속에서도 찾을 수 있을까 없을까? 있어요.', {}],
  [0.9, 'Of course. Absolutely, no doubt about it.', { captionLineMode: 'one', maxLineChars: 9 }],
] as const)('the end of a line of %s s is shown, too', (seconds, text, options) => {
  const texts = build([line(1, 1 + seconds, text)], options).map(({ cueText }) => cueText);
  expect(texts.join(' ').replaceAll('\n', ' ')).toBe(text);
});

test('a caption that follows after a breath is there when the film begins', () => {
  const starts = (first: number) =>
    shown([line(first, 2, '가나다'), line(2.2, 4, '라마바')]).map(([at]) => at);
  expect([starts(0.2), starts(0.6)]).toEqual([
    [0, 2.2],
    [0.6, 2.2],
  ]);
});

test('cues share the speech of their line, not its pauses', () => {
  const text = '오늘은 날씨가 좋아서 가족과 함께 공원에 갔습니다';
  const even = shown([line(0, 8, text)]);
  expect(even.map(([, , cue]) => cue)).toEqual(['오늘은 날씨가 좋아서', '가족과 함께\n공원에 갔습니다']);
  const paused = shown([line(0, 8, text)], { speechGaps: [{ startSeconds: 2, endSeconds: 5 }] });
  expect(even[1]![0]).toBeLessThan(5);
  expect(paused[1]![0]).toBeGreaterThan(5);
  // The time is too short for two cues, so there is one, as long as all letters fit.
  expect(shown([line(0, 1.2, '오늘은 날씨가 좋아서. 공원에 갔습니다 정말로.')])).toHaveLength(1);
  expect(shown([line(0, 1.3, text)])).toHaveLength(2);
});

test('cues start with their words, and the words time the animation', () => {
  const texts = ['오늘은', '날씨가', '좋아서', '가족과', '함께', '공원에', '갔습니다'];
  const words = texts.map((text, at) => ({
    text,
    from: at < 3 ? at * 0.4 : at,
    to: at < 3 ? at * 0.4 + 0.3 : at + 0.5,
  }));
  const caption = line(1, 8, texts.join(' '), { words });
  const [first, second] = build([caption], { captionAnimation: 'karaoke' });
  expect(round(second!.start)).toBe(4);
  expect(round(first!.end)).toBe(3.96);
  expect(second!.karaoke!.words[0]).toEqual({ text: '가족과', start: 4, end: 4.5, source: 'transcript' });

  const edited = build([{ ...caption, text: `${caption.text} 또` }], { captionAnimation: 'karaoke' });
  expect(edited[0]!.karaoke!.words[0]!.source).toBe('proportional');
  expect(build([caption])[0]).not.toHaveProperty('karaoke');

  // The line is moved into the clip, and its words stay on their sound.
  const early = build(
    [
      line(0.2, 3, '가 나', {
        words: [
          { text: '가', from: 0.6, to: 1 },
          { text: '나', from: 1, to: 2 },
        ],
      }),
    ],
    {
      captionAnimation: 'karaoke',
      captionOffsetSeconds: -0.5,
    },
  );
  expect(early[0]!.start).toBe(0);
  expect(round(early[0]!.karaoke!.words[0]!.start)).toBe(0.3);
});

test('an answer shares no caption with its question', () => {
  const asked = (pause: number) => {
    const words = ['밥', '먹었어요?', '네', '아까요.'].map((text, at) => {
      const from = at * 0.5 + (at > 1 ? pause : 0);
      return { text, from, to: from + 0.5 };
    });
    return build([line(1, 3 + pause, '밥 먹었어요? 네 아까요.', { words })]);
  };
  expect(asked(0.1).map(({ cueText }) => cueText)).toEqual(['밥 먹었어요? 네 아까요.']);
  expect(asked(0.6).map(({ cueText }) => cueText)).toEqual(['밥 먹었어요?', '네 아까요.']);
  expect(asked(0.6)[1]!.start).toBeCloseTo(2.6, 1);
});

test('cues fixed by the user keep their times and lines', () => {
  const cues = [
    { text: '가', fromSeconds: 0, toSeconds: 1.5 },
    { text: '나 다', fromSeconds: 1.5, toSeconds: 4 },
  ];
  // The cues are twice as long as the line, so they are shortened and none is dropped. The last cue doesn't end with
  // its line, so it isn't held after the speech.
  expect(shown([line(1, 3, '가 나 다', { cues })])).toEqual([
    [1, 1.75, '가'],
    [1.79, 3, '나 다'],
  ]);
  const atEnd = [{ text: '가', fromSeconds: 0, toSeconds: 2.001 }];
  expect(shown([line(1, 3, '가', { cues: atEnd })])).toEqual([[1, 3.4, '가']]);
  // A rounding error must not remove the shortest possible cue.
  const quick = [
    { text: '가', fromSeconds: 0, toSeconds: 0.1 },
    { text: '나', fromSeconds: 1, toSeconds: 2 },
  ];
  expect(shown([line(1.1, 3.1, '가 나', { cues: quick })]).map(([, , text]) => text)).toEqual(['가', '나']);
});

test('a stored cue keeps every typed letter on at most two lines', () => {
  const cuesOf = (...cues: NonNullable<RenderCaption['cues']>) => getExplicitCues({ cues }, PLAIN);
  expect(cuesOf()).toBeNull();
  expect(cuesOf('', { text: ' ' })).toBeNull();
  expect(cuesOf('옛 글')).toEqual([{ text: '옛 글', fromSeconds: null, toSeconds: null }]);
  // The user broke this line where no rule would.
  const byHand = '우리는 오늘도\n행복하게 살아요';
  expect(cuesOf(byHand)![0]!.text).toBe(byHand);

  const long = '오늘은 날씨가 좋아서 가족과 함께 공원에 갔습니다';
  const parts = cuesOf({ text: long, fromSeconds: 1, toSeconds: 3.1 })!;
  expect(parts.map(({ text }) => text.replace('\n', ' ')).join(' ')).toBe(long);
  expect(parts[0]).toMatchObject({ fromSeconds: 1 });
  expect(parts[0]!.toSeconds).toBe(parts[1]!.fromSeconds);
  expect(parts.at(-1)!.toSeconds).toBeCloseTo(3.1, 9);
});

test('times of older projects are read from the clip they were cut from', () => {
  expect([70, 20, 40, -3, Number.NaN].map((time) => captionTimeInClip(time, 60, 90))).toEqual([
    10, 20, 30, 0, 0,
  ]);
  const old = { captions: [line(62, 65, '가')], duration: 30, clipStart: 60, clipEnd: 90, layout: PLAIN };
  expect(buildCaptionEvents(old)[0]!.start).toBe(2);
});

test('aligned words may start a cue later, whatever the shift of the captions', () => {
  const captions = [line(1, 4, '가 나', { id: 'a', sourceStartSeconds: 101 })];
  const options: CaptionEventBuilderOptions = {
    captionAnimation: 'karaoke',
    captionOffsetSeconds: 0.5,
    precisionWords: [
      { captionId: 'a', wordIndex: 0, text: '가', start: 101.7, end: 102, confidence: 0.9 },
      { captionId: 'a', wordIndex: 1, text: '나', start: 103, end: 103.5, confidence: 0.9 },
    ],
  };
  const [event] = build(captions, options);
  expect(round(event!.start)).toBe(2.2);
  expect(event!.karaoke!.words[1]).toMatchObject({ start: 3.5, end: 4, source: 'aligned' });
});
