import { expect, test } from 'vitest';
import { particleAfter } from './particles.ts';

test('a particle fits the word as it is read aloud', () => {
  const wanted =
    '영상을 가위를 ChatGPT를 MP4를 PDF를 URL을 PNG를 GB를 HTML을 BGM을 1080p를 fps를 TikTok을 CapCut을 Facebook을 YouTube를 Instagram을 Podcast를 Google을 web을 iPhone을 file을 blog를 LINE을 NAVER를 KAIST를 ASMR을 KT를 WhatsApp을 MP3를 F1을 GS25를 10을 2를 3을 50%를 컷(3개)을';
  for (const word of wanted.split(' '))
    expect(word.slice(0, -1) + particleAfter(word.slice(0, -1), '를')).toBe(word);
  const ways = '손으로 길로 서울로 URL로 PDF로 8로 3으로 Google로 TikTok으로 베트남어로';
  for (const word of ways.split(' ')) {
    const stem = word.replace(/으?로$/, '');
    expect(stem + particleAfter(stem, '로')).toBe(word);
  }
});
