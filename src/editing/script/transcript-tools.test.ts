import { expect, test } from 'vitest';
import type { Transcript } from '#shared/project/project-types.ts';
import { edited, SENTENCES, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { addFocusLine, spokenTextAround } from '../proposals/suggestion-text.ts';
import { splitLineByText, spreadCaptionLines, transcriptLines } from './caption-lines.ts';
import { parseSubtitleFile } from './subtitle-file.ts';
import { withoutSubtitleNotes } from './subtitle-notes.ts';
import {
  captionLabelAt,
  guessLanguage,
  splitLongSentences,
  transcriptFromLines,
} from './transcript-tools.ts';

test('subtitle files of both kinds become the same lines', () => {
  const srt =
    '1\r\n00:00:01,500 --> 00:00:03,000\r\n<i>오늘은</i>\r\n바다에\r\n\r\n2\r\n00:00:03,000 --> 00:00:04,000\r\n \r\n\r\n3\r\n글만 있음';
  const vtt =
    '\uFEFF WEBVTT - 바다\n\nNOTE 메모\n\nhook\n00:01.5 --> 00:03.000 align:start\n{\\an8}오늘은 바다에\n';
  const cues = [{ start: 1.5, end: 3, text: '오늘은 바다에' }];
  expect(parseSubtitleFile(srt)).toEqual({ cues, format: 'srt' });
  expect(parseSubtitleFile(vtt)).toEqual({ cues, format: 'vtt' });
  expect(parseSubtitleFile(null).cues).toEqual([]);
  const dense =
    '1\n00:01,000 --> 00:02,000\n하나\n2\n00:02,000 --> 00:03,000\n3\n\n00:03,000 --> 00:04,000\n둘';
  expect(parseSubtitleFile(dense).cues.map(({ text }) => text)).toEqual(['하나', '3', '둘']);
});

test.each([
  ['<서울에서> 만나요', '<서울에서> 만나요'],
  ['3 < 5 그리고 7 > 2', '3 < 5 그리고 7 > 2'],
  ['<font color="#fff">카페</font>&#39;s caf&eacute;<br>끝', "카페's café 끝"],
  ['- 하나\n\n- 둘', '- 하나 - 둘'],
  ['하나\n\nNOTE 메모\n둘째 줄', '하나'],
])('the subtitle %j is read as %j', (written, text) => {
  const { cues } = parseSubtitleFile(`1\n00:00:01 --> 00:00:03\n${written}\n\n2\n0:05 --> 0:06\n끝`);
  expect(cues).toEqual([
    { start: 1, end: 3, text },
    { start: 5, end: 6, text: '끝' },
  ]);
});

test('a subtitle file of a megabyte of stray marks is read in a moment', () => {
  // An expression that searched on from each mark would take hours.
  const stray = '<{\\ -->&'.repeat(120_000);
  expect(parseSubtitleFile(`1\n00:01 --> 00:02\n${stray}`).cues[0]!.text.length).toBeGreaterThan(500_000);
});

test('captions that roll as on YouTube say each line once', () => {
  const { cues } = parseSubtitleFile(`WEBVTT
Kind: captions

00:00:00.160 --> 00:00:02.310 align:start position:0%
 
오늘<00:00:00.480><c> 우리가</c>

00:00:02.310 --> 00:00:02.320 align:start position:0%
오늘 우리가
 

00:00:02.320 --> 00:00:04.550 align:start position:0%
오늘 우리가
함께<00:00:02.800><c> 볼</c>

00:00:04.550 --> 00:00:04.560 align:start position:0%
함께 볼
 
`);
  expect(cues).toEqual([
    { start: 0.16, end: 2.31, text: '오늘 우리가' },
    { start: 2.32, end: 4.55, text: '함께 볼' },
  ]);
});

test('lines of a subtitle file that begin together are all kept, each once', () => {
  const time = '00:00:01,000 --> 00:00:03,000';
  const { cues } = parseSubtitleFile(`1\n${time}\n- 안녕\n\n2\n${time}\n- 안녕\n\n3\n${time}\n- 반가워\n`);
  expect(cues).toEqual([{ start: 1, end: 3, text: '- 안녕 - 반가워' }]);
});

test('lines with times give words that last as long as they are', () => {
  const { words, sentences } = transcriptFromLines([
    { text: ' 나 바다 ', start: 0, end: 3 },
    { text: ' ', start: 3, end: 4 },
    { text: '— …', start: 4, end: 5 },
  ]);
  expect(words.map(({ start, end }) => [start, end])).toEqual([
    [0, 1],
    [1, 3],
    [4, 4.5],
    [4.5, 5],
  ]);
  expect(sentences).toMatchObject([{ text: '나 바다' }, { index: 1, wordStart: 2, wordEnd: 3 }]);
});

test('a language is told by its letters', () => {
  const cases = {
    ko: '오늘은 바다에 와서 정말 좋네요 다음에 또 올게요 그럼 안녕히',
    ja: '今日は海に来ました。とても気持ちがいいですね。また来ます',
    zh: '今天我们来到了海边天气非常好下次还要再来看看大海',
    en: 'today we went to the sea and it was a very good day',
  };
  for (const [language, text] of Object.entries(cases)) expect(guessLanguage(text)).toBe(language);
  expect([guessLanguage('바다'), guessLanguage('Heute gingen wir alle zum Strand hinunter')]).toEqual([
    null,
    null,
  ]);
});

/** Makes a transcript with a single long sentence. Each word lasts half a second. */
function endless(...texts: string[]): Transcript {
  const words = texts.map((text, index) => ({ index, text, start: index / 2, end: index / 2 + 0.45, p: 1 }));
  const whole = {
    index: 0,
    text: texts.join(' '),
    start: 0,
    end: words.at(-1)!.end,
    wordStart: 0,
    wordEnd: words.length - 1,
  };
  return { language: 'ko', words, sentences: [whole] };
}

test('an endless sentence is divided where its parts end', () => {
  const said = endless(
    ...Array.from({ length: 5 }, () => '저는 어제 친구랑 같이 바다에 갔어요 파도가 정말')
      .join(' ')
      .split(' '),
  );
  const split = splitLongSentences(said);
  expect(split.sentences.length).toBeGreaterThan(4);
  for (const sentence of split.sentences.slice(0, -1)) expect(sentence.text).toMatch(/갔어요$/);
  expect(split.sentences.map((sentence) => sentence.text).join(' ')).toBe(said.sentences[0]!.text);
  const marked = transcriptOf(...SENTENCES, '끝.');
  expect(splitLongSentences(marked)).toBe(marked);
  const lines = transcriptLines(said);
  expect(lines.every(({ start, end }) => end - start <= 14)).toBe(true);
  expect(lines.map(({ text }) => text).join(' ')).toBe(said.sentences[0]!.text);
  // The sentence's text differs from its words, so its time is divided by characters.
  const other = { ...said, sentences: [{ ...said.sentences[0]!, text: '😀'.repeat(121) }] };
  const texts = transcriptLines(other).map(({ text }) => text);
  expect(texts.join('')).toBe('😀'.repeat(121));
  // Half of a surrogate pair can't be encoded.
  expect(() => texts.map(encodeURIComponent)).not.toThrow();
  expect(splitLineByText({ text: '', start: 0, end: 1 })).toEqual([]);
});

test('the lines of a caption fill its time', () => {
  const line = (fromSeconds: number, toSeconds: number) => ({ text: '가', fromSeconds, toSeconds });
  const spread = spreadCaptionLines([line(0.2, 1), line(1.2, 2), line(2, 9)], {
    fromSeconds: 5,
    toSeconds: 8.2,
  });
  expect(spread).toEqual([line(0, 1.2), line(1.2, 2), line(2, 3.2)]);
  expect(spreadCaptionLines([line(0, 1), line(0, 1)], { fromSeconds: 0, toSeconds: 1 })).toBeNull();
});

test('what is said at a moment of the clip, in short', () => {
  const clip = edited(sampleProject, { type: 'set-segment-speed', clipId: 'clip', segmentId: 'a', speed: 2 })
    .clips[0]!;
  expect([0.1, 3, 5.9, 99].map((time) => captionLabelAt(clip, time))).toEqual([
    '오늘은 바다에 왔어요',
    '다음에 또 올게요',
    '그럼 안녕히',
    null,
  ]);
  const { transcript } = sampleProject;
  const cuts = [{ sourceStart: 0, sourceEnd: 10 }];
  expect(spokenTextAround(transcript!, cuts, 4, 0.5)).toBe('좋네요');
  expect(spokenTextAround(transcript!, cuts, Number.NaN)).toBe('');
  const [sentence] = transcript!.sentences;
  const denial = { ...transcript!, sentences: [{ ...sentence!, text: '할 일이 그냥 안 줄어드는 건' }] };
  expect(spokenTextAround(denial, cuts, 0)).toBe('할 일이 안 줄어드는 건');
  const asked = addFocusLine(addFocusLine('밝게\n분위기: 신나게', '파도'), '모래');
  expect(asked).toBe('밝게\n집중할 것: 파도, 모래\n분위기: 신나게');
  expect(addFocusLine(asked, '파도')).toBe(asked);
  expect(addFocusLine('가'.repeat(499), '파도')).toHaveLength(499);
});

test('captions leave out who speaks and what is heard, and begin anew with another speaker', () => {
  const texts = [
    '(민수) 반가워요 (청중 웃음) (손님) 웃음',
    '(박수)',
    '(지우) 네 (민수) 가격(세금 포함)은요?',
    '(지우) 무료예요',
    '(1) 좋네요',
    '(손님) 저도요',
    '(주)한빛이에요',
    '(주)한빛에서 만나요',
  ];
  const cues = withoutSubtitleNotes(texts.map((text, at) => ({ text, start: at * 8, end: at * 8 + 8 })));
  expect(cues).toEqual([
    { text: '반가워요', start: 0, end: 8 },
    { text: '네', start: 16, end: 16.889 },
    { text: '가격(세금 포함)은요?', start: 16.889, end: 24 },
    { text: '무료예요', start: 24, end: 32 },
    { text: '(1) 좋네요', start: 32, end: 40 },
    { text: '저도요', start: 40, end: 48 },
    { text: '(주)한빛이에요', start: 48, end: 56 },
    { text: '(주)한빛에서 만나요', start: 56, end: 64 },
  ]);
});
