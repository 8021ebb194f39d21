import { expect, it } from 'vitest';
import { pageText, withDescription } from './page-text.ts';

const [a150, b30, c300] = ['가'.repeat(150), '나'.repeat(30), '다'.repeat(300)];

it.each([
  ['blocks as lines', '<div>하나<b>둘</b></div><div>셋<br>넷', '하나 둘\n셋\n넷'],
  ['no chrome', '앞<nav><p>메뉴</p></nav><svg/>뒤<script>if (a<b) 끝나지 않은', '앞 뒤'],
  [
    'the best container, with all that is nested in it',
    `<div class="entry-content">${c300}</div><div class="x se-main-container"><div>안</div>속</div>밖<div class="se-main-container">둘째`,
    '안\n속',
  ],
  ['no container by a longer class', `<div class="se-main-container-x">옆</div><p>글</p>`, '글'],
  ['the first body that is long enough', `<article>${a150}</article><p>${c300}</p>`, c300],
  ['else the longest', `<main><article>${a150}</article>${b30}</main><p>짧은</p>`, `${a150}\n${b30}`],
  ['a cut', `<p>${'라'.repeat(30_000)}`, '라'.repeat(20_000)],
  ['a body below a very long list', `${'<li>긴 목록</li>'.repeat(80_000)}<main>${c300}</main>`, c300],
])('reads %s', async (_name, html, text) => expect((await pageText(html)).text).toBe(text));

it('takes the title, else the one for sharing', async () => {
  const shared = `<meta content="Tom's &amp; 제리" property="og:title">`;
  expect(await pageText(`${shared}<title>첫\n줄</title>글`)).toEqual({ title: '첫 줄', text: '글' });
  expect((await pageText(shared)).title).toBe("Tom's & 제리");
});

it('puts a description in front only when it says something new', async () => {
  const meta = (length: number) => `<meta name="Description" content="${'마'.repeat(length)}">`;
  expect(await withDescription('글', meta(40))).toBe('글');
  expect(await withDescription('글', meta(40) + meta(41))).toBe(`${'마'.repeat(41)}\n\n글`);
  expect(await withDescription('마'.repeat(40), meta(41))).toBe('마'.repeat(40));
});
