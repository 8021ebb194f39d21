/*
 * Pins down which words of a title count as names and how they join a user's prompt. The table
 * compares the terms as one joined string, so their order counts too: a phrase of two or three
 * usable words comes before its single words. The second test covers the limits on the number of
 * terms and on the prompt's length.
 */
import { expect, test } from 'vitest';
import { promptWithTitle, serverKeyterms, titleKeyterms } from './title-keyterms.ts';

test.each([
  ['강릉 커피거리 — 바다 산책', '강릉 커피거리, 강릉, 커피거리, 바다 산책, 바다, 산책'],
  ['서울 부산 대구 광주', '서울, 부산, 대구, 광주'],
  ['갤럭시 S25 카메라', '갤럭시 S25 카메라, 갤럭시, S25, 카메라'],
  ['갤럭시 Ｓ２５ 카메라', '갤럭시 S25 카메라, 갤럭시, S25, 카메라'],
  ['갤럭시 S25 시즌2', '갤럭시'],
  ['S25', ''],
  ['S25 | E3', ''],
  ['도쿄타워 영상 S3', '도쿄타워'],
  ['소니 A7 야경', '소니 A7 야경, 소니, A7, 야경'],
  ['야경 A4 용지', '야경, 용지'],
  ['EP.22 1080p H264 60fps 3만원 28살 GH010123 1a2b3c4d5e', ''],
  ['Wi-Fi 2.0', 'Wi-Fi'],
  ['한국어 배우는 법 아세요', '한국어, 배우는'],
  ['ㅋㅋ강릉 바다ㅋㅋㅋ', '강릉 바다, 강릉, 바다'],
  ['IMG_1234.mp4', ''],
  ['강릉_S25.mp4', '강릉'],
  ['최종_진짜최종2 final.mov', ''],
  ['🎉  ', ''],
])('the names in "%s"', (title, terms) => expect(titleKeyterms(title).join(', ')).toBe(terms));

test("names follow the user's own terms, as far as the server takes them", () => {
  expect(promptWithTitle('도쿄, 타워', '도쿄 타워 야경')).toBe('도쿄, 타워, 도쿄 타워 야경, 야경');
  for (const blank of ['', '  ']) {
    expect(promptWithTitle(blank, '도쿄 타워 야경')).toBe('도쿄 타워 야경, 도쿄, 타워, 야경');
  }
  expect(promptWithTitle(' 도쿄 ', '영상')).toBe(' 도쿄 ');
  const full = Array.from({ length: 100 }, (_, index) => `말${index}`).join(', ');
  expect(promptWithTitle(full, '도쿄 타워')).toBe(full);
  const long = '가'.repeat(1995);
  expect(promptWithTitle(long, '도쿄 타워')).toBe(long);
  // Here the name still fits: 1995 characters, 2 for the separator and 2 for the name make 1999.
  // The phrase above needs 2002.
  expect(promptWithTitle(long, '도쿄')).toBe(`${long}, 도쿄`.slice(0, 1999));
  expect(serverKeyterms('가  나, {다}, , 가 나, 하나 둘 셋 넷 다섯 여섯, 라')).toEqual(['가 나', '라']);
});
