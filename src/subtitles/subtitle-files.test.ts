import { expect, test } from 'vitest';
import { serializeSrtSubtitles, serializeTxtSubtitles, serializeVttSubtitles } from './subtitle-files.ts';

const CUES = [
  { start: 0.9996, end: 2.5, text: '안녕하세요' },
  { start: 3, end: 3725.5, text: '사랑해 <3 여러분 & 모두' },
];

test('captions become numbered blocks in SRT', () => {
  expect(serializeSrtSubtitles(CUES)).toBe(
    '1\n00:00:01,000 --> 00:00:02,500\n안녕하세요\n\n2\n00:00:03,000 --> 01:02:05,500\n사랑해 <3 여러분 & 모두\n',
  );
  expect(serializeSrtSubtitles([])).toBe('');
});

test('WebVTT keeps the text behind a typed angle bracket', () => {
  expect(serializeVttSubtitles(CUES)).toBe(
    'WEBVTT\n\n00:00:01.000 --> 00:00:02.500\n안녕하세요\n\n00:00:03.000 --> 01:02:05.500\n사랑해 &lt;3 여러분 &amp; 모두\n',
  );
  expect(serializeVttSubtitles([])).toBe('WEBVTT\n\n');
});

test('plain text has one line for each caption that says something', () => {
  const texts = ['a  b', '  ', null, 'c'];
  expect(serializeTxtSubtitles(texts.map((text) => ({ start: 0, end: 1, text })))).toBe('a b\nc\n');
  expect(serializeTxtSubtitles([])).toBe('');
});
