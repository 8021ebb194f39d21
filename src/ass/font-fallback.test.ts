import { expect, test } from 'vitest';
import { setOwnFontCoverage } from '#media/font-coverage.ts';
import { withFallbackFonts } from './font-fallback.ts';

const STYLES = [
  'Style: Default,Jua,60',
  'Style: Plain,Pretendard,60',
  'Style: Own,My Font,60',
  'Style: Spaced,Jua,60,0,0,0,0,0,0,0,0,100,100,-1.5,0',
];

function written(text: string, style = 'Default') {
  const head = `Dialogue: 0,0:00:00.00,0:00:01.00,${style},,0,0,0,,`;
  const missing: string[] = [];
  const [event] = withFallbackFonts(STYLES, [head + text], (letter) => missing.push(letter));
  return { text: event!.slice(head.length), missing };
}

test.each([
  ['covered text', String.raw`{\fad(1,2)}안녕, a\Nb\h${'\u200f\u00a0'}`, null],
  ['a drawing', String.raw`{\p1}m 0 0 · l 1 1{\p0}가`, null],
  ['a sign', '구독 · 똠', String.raw`구독 {\fnPretendard}·{\fnJua} {\fnPretendard}똠{\fnJua}`],
  ['Chinese characters', '辛辛라면', String.raw`{\fnNoto Sans KR}辛辛{\fnJua}라면`],
  ['a joined emoji', '👨‍👩‍👧!', '{\\fnNoto Emoji}\u180e👨‍👩‍👧{\\fnJua}!'],
  [
    'joined emoji between spaced letters',
    String.raw`{\fsp2}🇰🇷🔥{\fsp}👍🏽{\rSpaced}👍🏽 🔥`,
    String.raw`{\fsp2}{\fnNoto Emoji\fsp0}${'\u180e'}🇰🇷🔥{\fnJua\fsp2}{\fsp}{\fnNoto Emoji}${'\u180e'}👍🏽{\fnJua}{\rSpaced}{\fnNoto Emoji\fsp0}${'\u180e'}👍🏽{\fnJua\fsp-1.5} {\fnNoto Emoji}🔥{\fnJua}`,
  ],
  [
    'fonts that tags set',
    String.raw`{\pos(1,2)\fnGothic A1}·🔥{\rPlain}·🔥{\r}·`,
    String.raw`{\pos(1,2)\fnGothic A1}·{\fnNoto Emoji}🔥{\fnGothic A1}{\rPlain}·{\fnNoto Emoji}🔥{\fnPretendard}{\r}{\fnPretendard}·{\fnJua}`,
  ],
  [
    'a gap keeps 30이에요 from reading as 300, and goes on with the spacing in force',
    String.raw`30이에요 10일, {\fs40}5{\b1}에\N{\rSpaced}5이{\rPlain}5이`,
    String.raw`3{\fsp6}0{\fsp0}이에요 10일, {\fs40}{\fsp4}5{\fsp0}{\b1}에\N{\rSpaced}{\fsp4.5}5{\fsp-1.5}이{\rPlain}5이`,
  ],
])('%s', (_, text, expected) => {
  expect(written(text)).toEqual({ text: expected ?? text, missing: [] });
});

test('a letter that no font has is reported, and a font of the user is trusted with all but emoji', () => {
  expect(written('가م')).toEqual({ text: '가م', missing: ['م'] });
  expect(written('م辛🔥', 'Own')).toEqual({
    text: String.raw`م辛{\fnNoto Emoji}🔥{\fnMy Font}`,
    missing: [],
  });
});

test('a fetched font draws the letters of its script', () => {
  const simplified = {
    file: 'sc.ttf',
    has: (codePoint: number) => '我们'.includes(String.fromCodePoint(codePoint)),
  };
  setOwnFontCoverage(new Map([['Noto Sans SC', simplified]]));
  try {
    expect(written('我们')).toEqual({ text: String.raw`{\fnNoto Sans SC}我们{\fnJua}`, missing: [] });
    expect(written('我')).toEqual({ text: String.raw`{\fnNoto Sans KR}我{\fnJua}`, missing: [] });
  } finally {
    setOwnFontCoverage(null);
  }
});
