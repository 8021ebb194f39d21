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
  [
    'the article of a news page, and neither its list nor its comments',
    `<div id="articleBodyContents"><div>${c300}</div></div><div class="reply"><p>${c300}</p></div>`,
    c300,
  ],
  ['a cut', `<p>${'라'.repeat(30_000)}`, '라'.repeat(20_000)],
  ['a body below a very long list', `${'<li>긴 목록</li>'.repeat(80_000)}<main>${c300}</main>`, c300],
])('reads %s', async (_name, html, text) => expect((await pageText(html)).text).toBe(text));

it.each([
  '<div hidden><div>숨김</div>숨김</div>',
  '<div aria-hidden="true">숨김</div>',
  '<span style="color:red; Display : none !important">숨김</span>',
  '<b style="visibility:hidden">숨김</b>',
  '<p style="position:absolute;left:-9999px">숨김',
  '<i style="width:1px;height:1px;overflow:hidden">숨김<br></u>숨김</i>',
  '<i style="font-size:0px">숨김</i>',
  '<section><div hidden>숨김</section>',
])('leaves out what nobody sees: %s', async (hidden) => {
  expect((await pageText(`<p>앞</p>${hidden}<p>뒤</p>`)).text.split(/\s+/)).toEqual(['앞', '뒤']);
});

it('keeps what only looks hidden in its tag, and a page that scripts will show', async () => {
  const seen = [
    '<main style="visibility:hidden">하나',
    '<div class="is hidden now" style="overflow:hidden;width:100%">둘</div>',
    '<input type="hidden" hidden>셋',
    '<div style="opacity:0;font-size:0.9em;margin-left:-100px">넷</div>',
  ];
  expect((await pageText(seen.join(''))).text.split(/\s+/)).toEqual(['하나', '둘', '셋', '넷']);
});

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
