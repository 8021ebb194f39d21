import { expect, test } from 'vitest';
import { sanitizeFileName } from './file-name.ts';

const FAMILY = '👨‍👩‍👧‍👦';

test.each([
  ['', 'short'],
  ['  \t ', 'short'],
  ['a/b\\c:d*e?f"g<h>i|j', 'a-b-c-d-e-f-g-h-i-j'],
  ['진짜 이 가격?', '진짜 이 가격'],
  ['"왜?" TOP 5: 10:30 / 11:00', '왜 TOP 5 10-30 11-00'],
  ['?', 'short'],
  ['두 줄\n제목\t 끝\0 ', '두 줄 제목 끝'],
  ['한글'.normalize('NFD'), '한글'],
  ['...그런데 말이죠...', '그런데 말이죠'],
  ['ＡＢ①', 'ＡＢ①'],
  ['Con', '_Con'],
  ['aux .시즌 2', '_aux .시즌 2'],
  ['com2', '_com2'],
  ['콘 con, 컴', '콘 con, 컴'],
  ['Connect', 'Connect'],
  ['가'.repeat(81), '가'.repeat(80)],
  [`${'a'.repeat(79)}😀b`, `${'a'.repeat(79)}😀`],
  ['😀'.repeat(80), '😀'.repeat(60)],
  [FAMILY.repeat(20), FAMILY.repeat(9)],
  ['a\ud83d', 'a\ufffd'],
  [12, '12'],
])('the title %j becomes the file name %j', (title, name) => {
  expect(sanitizeFileName(title)).toBe(name);
});
