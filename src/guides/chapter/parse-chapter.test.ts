/*
 * Checks the parser by its returned chapter and `readFigureSpec` directly. Short Korean chapters
 * are built as strings, so that each case shows which blocks, inline HTML or problems come out.
 * The problem lists are compared whole, which also catches a fault that is reported twice.
 */
import { expect, test } from 'vitest';
import { readFigureSpec } from './figure-spec.ts';
import { parseEbookChapter } from './parse-chapter.ts';

const LINK = 'https://www.copyright.or.kr';
/**
 * Gives sources 1 and 2, the second without a date. Footnote 2 therefore has a target and footnote
 * 3 has none.
 */
const SOURCES = `## 출처\n\n- [가](${LINK}) · 확인 2026-01-02\n- [나](${LINK}) · 확인 전`;

test.each(['\n', '\r\n', '\r'])('blocks are told apart, with lines that end in %j', (end) => {
  // The 15 characters are 1 for the heading, 5 for the list, 2 for the check, 3 for the title of
  // the box, 1 for its paragraph and 3 for the table. The chapter's title, the footnote and the
  // sources add nothing.
  const text = `\n# 제목\n\n## 절\n\n- [제목] 칸\n\n- [ ] 확인\n\n> [!case] 예 & 둘\n> 글[^2]\n>\n> | 가 | 나 |\n> |---|---|\n> | | 1 |\n\n${SOURCES}`;
  expect(parseEbookChapter(text.replaceAll('\n', end))).toMatchObject({
    title: '제목',
    problems: [],
    chars: 15,
    blocks: [
      { kind: 'h2', html: '절' },
      { kind: 'list', ordered: false, items: ['[제목] 칸'] },
      { kind: 'check', items: ['확인'] },
      { tone: 'case', title: '예 & 둘', blocks: [{ kind: 'p' }, { head: ['가', '나'], rows: [['', '1']] }] },
      {
        kind: 'sources',
        items: [
          { n: 1, date: '2026-01-02' },
          { n: 2, date: '' },
        ],
      },
    ],
  });
});

test.each([
  ['`**a**` **<b>**', '<code>**a**</code> <strong>&lt;b&gt;</strong>'],
  [
    `[글[^1]](${LINK})`,
    `<a href="${LINK}" target="_blank" rel="noreferrer">글</a><sup class="eb-fn"><a href="#src-1">1</a></sup>`,
  ],
  ['[글](javascript:go) ![a](b)끝', '글 끝'],
])('inline: %s', (line, html) => {
  expect(parseEbookChapter(`# 제목\n${line}`).blocks).toEqual([{ kind: 'p', html }]);
});

test.each([
  [`하나[^3] 둘[^3]\n\n${SOURCES}`, '각주 3 에 닿는 출처가 없음'],
  [`[글](${LINK}.evil.test)`, `링크는 https·공식 주인만: ${LINK}.evil.test`],
  ['![](img/a/b.png)', '그림은 img/<책>/<이름>.webp 만: img/a/b.png'],
  ['![ ](img/a/b.webp "가|나")', '그림 대체 글이 없음: img/a/b.webp'],
  ['![글](img/a/b.webp)', '그림은 "캡션 | 출처" 둘 다: img/a/b.webp'],
  ['![글](img/a/b.webp "가|나|다")', '그림 "캡션 | 출처" 에 | 는 하나만(덧말이 버려짐): img/a/b.webp'],
  ['```figure\n{"type"', '도표를 읽을 수 없음: {"type"'],
])('a fault is told once: %s', (body, problem) => {
  // The first picture breaks several rules, yet only the first broken one is expected. Likewise, a
  // footnote used twice gives one problem.
  expect(parseEbookChapter(`# 제목\n\n${body}`).problems).toEqual([problem]);
});

test('a first line that is no title is still read', () => {
  expect(parseEbookChapter('## 절')).toMatchObject({
    problems: ['첫 줄에 # 제목이 없음'],
    blocks: [{ kind: 'h2' }],
  });
});

test('a figure is kept with its own fields only, or refused whole', () => {
  const stat = (value: string) => ({ type: 'stat', title: 't', items: [{ value, label: 'l' }] });
  // The spaces around the value and the unknown field `more` must both be gone from the result.
  expect(readFigureSpec({ ...stat(` ${'1'.repeat(12)} `), more: 1 })).toEqual(stat('1'.repeat(12)));
  const bars = { type: 'bars', title: 't', items: [{ label: 'l', value: 1 }] };
  const refused = [
    stat('1'.repeat(13)),
    { ...bars, note: '2' },
    { ...bars, unit: null },
    { ...bars, title: '' },
    { type: 'flow', title: 't', steps: ['a'] },
    { type: 'matrix', title: 't', x: ['a', 'b'], y: ['a', 'b'], cells: ['a', 'b', 'c'] },
    null,
  ];
  // The filter keeps whatever was accepted, so a failure shows the very specs that got through.
  expect(refused.filter(readFigureSpec)).toEqual([]);
});
