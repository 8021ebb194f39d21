import { expect, test } from 'vitest';
import { ART_CREDIT, EBOOK_CATALOG } from '../catalog.ts';
import { parseEbookChapter } from '../chapter/parse-chapter.ts';
import { wrapFigureText } from '../page/figure-text.ts';
import { EBOOK_ART_LONG_SIDE, ebookImagePlan, ebookPrintHtml } from './print-document.ts';

const book = { ...EBOOK_CATALOG[0]!, cover: 'img/a/cover.webp', chapters: ['00-a', '01-b', '02-c', '03-d'] };
const picture = (name: string, credit = ART_CREDIT) => `![글](img/a/${name}.webp "캡션 | ${credit}")`;
const cited = '글[^1]\n\n## 출처\n\n- [가](https://www.copyright.or.kr) · 확인 전';
const chapters = [
  `# 머리말\n\n${picture('both')}\n\n> [!promise] 약속해요\n> ${picture('both')}`,
  `# "하나" \\ </style>\n\n${picture('art')}\n${picture('screen', '앱 화면')}\n\n${cited}`,
  null,
  `# 셋\n\n> [!open] 여는 줄\n> ${picture('opener')}\n\n${cited}`,
].map((text) => (text ? parseEbookChapter(text) : null));

test('pictures that fill a page keep their size, drawn scenes shrink, screens stay as they are', () => {
  expect(Object.fromEntries(ebookImagePlan(book, chapters))).toEqual({
    'img/a/both.webp': 0,
    'img/a/art.webp': EBOOK_ART_LONG_SIDE,
    'img/a/opener.webp': 0,
    'img/a/cover.webp': 0,
  });
});

test('in one document every link has its own target, the promise stands once, and no text ends a style', () => {
  const html = ebookPrintHtml(book, 'ko', chapters, 'a{}</STYLE>');
  const all = (form: RegExp) => [...html.matchAll(form)].map(([, found]) => found);
  const links = all(/href="#([^"]+)"/g);
  expect(links).toEqual(['ch-00-a', 'ch-01-b', 'ch-03-d', '01-b-src-1', '03-d-src-1']);
  expect(all(/ id="([^"]+)"/g).sort()).toEqual(links.sort());
  expect(all(/(약속해요)/g)).toHaveLength(1);
  expect(all(/(<\/style)/gi)).toHaveLength(2);
  expect(all(/--eb-progress:(\d+)/g)).toEqual(['33', '100']);
});

test.each([
  [' \n', 3, ['']],
  ['가나\t다  라', 3.4, ['가나 다', '라']],
  ['가 나다라마바 사', 3.4, ['가', '나다라', '마바 사']],
  ['가나', 0, ['가', '나']],
])('%j wraps at %d', (text, width, lines) => {
  expect(wrapFigureText(text, width)).toEqual(lines);
});
