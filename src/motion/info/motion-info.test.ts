import { describe, expect, test } from 'vitest';
import { idList } from '../catalogue.ts';
import type { MotionSpec } from '../kit/motion-kit.ts';
import { motionSize } from '../motion-size.ts';
import { infoWidth } from '../style/index.ts';
import { drawn, FRAMES } from '../testing/cases.ts';
import { timedEvents } from '../testing/events.ts';
import { INFO_ROWS } from './ko-rows.ts';

function eventsOf(template: string, lines: string[] = [], more: MotionSpec = {}) {
  return timedEvents({ template, lines, from: 0, to: 6, x: 0.08, y: 0.3, ...more });
}
const textsOf = (...args: Parameters<typeof eventsOf>) => eventsOf(...args).filter(({ text }) => text);
const wordsOf = (...args: Parameters<typeof eventsOf>) => textsOf(...args).map(({ text }) => text);

/**
 * Milliseconds after which stills are taken. The entrance must have ended by then, so that no still shows a half-drawn
 * card.
 */
const ENTRY_ENDS = {
  380: 'nt-tail',
  400: 'footnote',
  420: 'source',
  460: 'nt-two-line lt-pill',
  520: 'lt-color desktop-notice',
  540: 'like live-badge phone-notice',
  550: 'name-tag',
  560: 'nt-glass',
  620: 'name-bar nt-underline location date bell',
  640: 'nt-corner rec-frame',
  650: 'hashtag-row',
  680: 'lt-neon question warning',
  700: 'music-card',
  720: 'link-card',
  740: 'lt-side step term quote',
  760: 'nt-tab breaking yt-bar',
  780: 'lt-dark',
  800: 'tip specs-list',
  820: 'lt-stack',
  840: 'lt-clean lt-bold lt-kicker community-post',
  860: 'summary-3 toc',
  870: 'nt-hand',
  880: 'key-points',
  920: 'lt-mask',
  960: 'post-card',
  980: 'qna-card',
  1060: 'checklist',
  1340: 'subscribe',
  1460: 'follow profile-card',
  1620: 'chat',
  1730: 'memo-card',
  1860: 'search-type',
};

test('each sample tells when it has entered', () => {
  const settled = INFO_ROWS.map(({ id }) => {
    const { settle } = drawn({ template: id, from: 0, to: 6, x: 0.3, y: 0.3 }, FRAMES['16:9']);
    return [id, Math.round(settle * 1000)];
  });
  const expected = Object.entries(ENTRY_ENDS).flatMap(([ms, ids]) =>
    idList(ids).map((id) => [id, Number(ms)]),
  );
  expect(Object.fromEntries(settled)).toEqual(Object.fromEntries(expected));
});

describe('a step that the next replaces does not fade, and the last does', () => {
  test.each([
    ['subscribe', 3],
    ['follow', 3],
    ['profile-card', 3],
    ['search-type', 3],
    ['search-type', 0.6],
    ['memo-card', 3],
    ['memo-card', 0.5],
    ['rec-frame', 3.5],
  ])('%s over %s s', (template, to) => {
    const events = eventsOf(template, [], { to });
    const steps = events.filter(({ end, head }) => end < to && !/\\move|\\fscx20/.test(head));
    expect(steps.length).toBeGreaterThan(1);
    for (const step of steps) {
      expect(step.fades).toBe(false);
      expect(events.map(({ start }) => start)).toContain(step.end);
    }
    expect(events.filter(({ end, fades }) => end === to && !fades)).toEqual([]);
  });
});

test.each([
  ['date', ['10월 8일 (수)'], ['08', '10월 8일 (수)']],
  ['date', ['10월 8일 오후 2시'], ['08', '10월 8일 오후 2시']],
  ['date', ['12.25 19:30'], ['25', '12.25 19:30']],
  ['date', ['January 1, 2027'], ['01', 'January 1, 2027']],
  ['date', ['내일'], ['내일']],
  ['step', ['준비 운동', '걷기'], ['준비', '준비 운동', '걷기']],
  [
    'term',
    ['転職', '会社を辞めて気づいたお金の本当の話を皆さんにお伝えします'],
    ['転職', '会社を辞めて気づいたお金の本当の話を皆さん', 'にお伝えします'],
  ],
  ['toc', ['순서', '가', '나'], ['순서', '2', '01', '가', '02', '나']],
  ['summary-3', ['끝', '가', '나', '다', '라'], ['끝', '3', '1', '가', '2', '나', '3', '다']],
  ['quote', ['가', '나', '누구'], ['“', '가', '나', '누구']],
  ['subscribe', ['응원'], ['응원', '응원중']],
  ['subscribe', ['구독하기'], ['구독하기', '구독중']],
  ['subscribe', ['Subscribe'], ['Subscribe', 'Subscribe']],
  ['hashtag-row', ['##밥', '국'], ['#', '밥', '#', '국']],
  ['post-card', ['@나', '글', '❤️ 12 💬 3'], ['나', '@나', '· 2시간', '글', '12   3']],
  ['phone-notice', ['mail', '우리 팀 2：회의'], ['MAIL', '지금', '우리 팀 2', '회의']],
  [
    'phone-notice',
    ['앱', '열세글자가넘는아주긴이름은: 글'],
    ['앱', '지금', '열세글자가넘는아주긴이름은: 글'],
  ],
])('%s reads %j', (template, lines, words) => {
  expect(wordsOf(template, lines)).toEqual(words);
});

test.each([
  ['0:30 / 1:00', 50, 60],
  ['지금', 40, 42],
  ['0:00 / 1:00:00', 2, 2],
  ['9:00 / 1:00', 100, 100],
  ['1e308:0 / 1e308:0', 40, 42],
])('the video bar of %s fills to %i and creeps to %i per cent', (time, first, last) => {
  const played = `\\t(100,600,0.5,\\fscx${first})\\t(600,6000,\\fscx${last})`;
  expect(eventsOf('yt-bar', [time]).some(({ head }) => head.includes(played))).toBe(true);
});

test('a read mark stays until the other side answers', () => {
  const marks = textsOf('chat', ['나: 가', '나', '친구: 다', '나: 라']).filter(({ text }) => text === '1');
  expect(marks.map(({ start, end }) => [start, end])).toEqual([
    [0.2, 1.4],
    [0.8, 1.4],
    [2, 6],
  ]);
});

test("a chat is laid out alike whatever the clip's caption font measures", () => {
  const layer = { template: 'chat', lines: ['가나다 라마바 '.repeat(8)], from: 0, to: 3, x: 0.08, y: 0.2 };
  const narrow = (text: string, px: number) => 0.5 * px * text.length;
  expect(drawn(layer, FRAMES['9:16'], narrow).events).toEqual(drawn(layer).events);
});

test('on a wide frame, a list is only as wide as its rows', () => {
  const widthOf = (row: string) =>
    motionSize({ template: 'key-points', lines: ['핵심 정리', row] }, { width: 1920, height: 1080 }).width;
  expect(widthOf('첫째')).toBeLessThan(0.25);
  expect(widthOf('3만 원 이상 사시면 배송비가 무료이고 교환도 무료예요')).toBeGreaterThan(0.5);
});

test('a long quote and its speaker stay inside the card, the rows at one size', () => {
  const long = '가나다라마바사 아자차카타파하 '.repeat(3).slice(0, 40);
  const events = eventsOf('quote', [long, '끝', long]);
  const [, ...texts] = events.filter(({ text }) => text);
  const right = events[0]!.x + events[0]!.drawing!.w;
  expect(texts.length).toBe(4);
  expect(new Set(texts.slice(0, -1).map(({ size }) => size)).size).toBe(1);
  for (const { x, text, size } of texts) expect(x + infoWidth(text, size)).toBeLessThan(right);
});
