import { expect, test } from 'vitest';
import type { Clip, Layer, MotionLayer } from '#shared/project/project-types.ts';
import { hiddenParts } from './comment-cards.ts';
import { clipKeywords } from './comment-keywords.ts';
import { commentLayerCommands, commentPlace, commentTimes, regenerateComments } from './comment-layers.ts';
import { mixedCommentLines, toneCommentLines } from './comment-lines.ts';

/** Makes a clip with a caption every four seconds. */
function clipOf(seconds: number, title: string, said: string[] = [], layers: Layer[] = []): Clip {
  const captions = said.map((text, at) => ({
    captionId: `c${at}`,
    text,
    fromSeconds: at * 4,
    toSeconds: at * 4 + 2,
  }));
  const segments = [{ id: 'cut', sourceStart: 0, sourceEnd: seconds, captions }];
  return { id: 'clip', title, hook: '', design: { layers }, segments } as unknown as Clip;
}
const itemsOf = (...texts: string[]) => texts.map((text) => ({ nick: '@나', text, likes: '' }));
const newId = () => crypto.randomUUID();
const UPRIGHT = { width: 1080, height: 1920 };

test('keywords are the nouns of the title and those that are said twice', () => {
  const clip = clipOf(20, '[광고] 면접 잘 보는 법', [
    '고양이가 정말 좋아요',
    '우리 고양이 사료를 샀습니다',
    '그래서 바다에서 놀았는데',
    '카메라는 카메라가 좋아야죠',
  ]);
  expect(clipKeywords(clip, true)).toEqual(['면접', '고양이', '카메라']);
  expect(clipKeywords(clipOf(20, '클립 2', ['사료를 샀어요']), false)).toEqual(['사료']);
});

test.each([
  [
    '열 권보다 한 권',
    ['책을 세 권만을 골랐어요', '한 달에 두 권이나 읽는 분들께 권해요', '두 마리를 키워요'],
  ],
  ['처음 배우는 3주', ['서두를 필요 없어요', '혼자를 즐기세요', '해 보면 괜찮을 거예요']],
])('a counter, a word with its particle and a verb are no keywords: %s', (title, said) => {
  expect(clipKeywords(clipOf(20, title, said), false)).toEqual([]);
});

test('comments take the particle that fits their keyword, never repeat, and do without keywords', () => {
  const texts = (title: string) => toneCommentLines(clipOf(20, title), 'empathy', 10).map(({ text }) => text);
  expect(texts('면접')).toContain('역시 면접이 중요하네요');
  expect(texts('커피')).toContain('역시 커피가 중요하네요');
  for (const title of ['', '면접', '면접 커피']) {
    const mixed = mixedCommentLines(clipOf(20, title), 10).map(({ text }) => text);
    expect(new Set(mixed).size).toBe(10);
    expect(mixed.join()).not.toMatch(/[{}]|undefined|면접[^,]*,[^,]*면접/);
  }
});

test('a card comes up after the caption with its keyword, and cards never meet', () => {
  const times = commentTimes(
    clipOf(20, '면접', ['안녕', '면접을 봤어요']),
    itemsOf('면접 최고', '면접 짱', '와'),
  );
  expect(times.map((time) => [time?.from, time?.timed])).toEqual([
    [6, true],
    [9.3, false],
    [15.167, false],
  ]);
});

test.each([
  [60, 4],
  [60, 10],
  [20, 10],
  [7, 3],
])('in %i seconds, one of %i cards begins at the playhead, and all fit', (seconds, count) => {
  const clip = clipOf(seconds, '면접', ['안녕', '면접을 봤어요', '면접이 끝났어요']);
  const items = mixedCommentLines(clip, count);
  const usual = commentTimes(clip, items).filter(Boolean).length;
  for (const at of [0, 2, seconds / 2, seconds - 0.1]) {
    const times = commentTimes(clip, items, at).flatMap((time) => time ?? []);
    times.sort((one, other) => one.from - other.from);
    expect(times).toHaveLength(usual);
    // A card that has to make room for the others starts a little earlier.
    expect(times.some(({ from, to }) => from <= at && at < to + 0.3)).toBe(true);
    for (const [index, { from }] of times.entries()) {
      expect(from).toBeGreaterThanOrEqual(times[index - 1]?.to ?? 0);
    }
  }
  if (seconds === 60) expect(commentTimes(clip, items, 2).map((time) => time?.from)).toContain(2);
});

test('cards that have no time or no room are dropped', () => {
  const items = mixedCommentLines(clipOf(6, ''), 10);
  const others = Array.from({ length: 19 }, () => ({ kind: 'blur' }) as Layer);
  expect(commentLayerCommands(clipOf(6, ''), items, { newId }).dropped).toBe(7);
  expect(commentLayerCommands(clipOf(60, '', [], others), items.slice(0, 5), { newId }).dropped).toBe(4);
});

test('cards move just clear of the title', () => {
  const place = (y: number, h: number) => commentPlace([['@나', '댓글']], [{ x: 0, y, w: 1, h }], UPRIGHT);
  expect(place(0.6, 0.1)).toEqual({ x: 0.1, y: 0.2 });
  expect(place(0.1, 0.2)).toEqual({ x: 0.1, y: 0.3 });
});

test('a card hides the parts without text, and those that were hidden with their text', () => {
  expect(hiddenParts(['@나', '와'])).toEqual(['date', 'likes']);
  const before = { lines: ['@나', '와', '', '어제'], hide: ['date', 'likes'] as ('date' | 'likes')[] };
  expect(hiddenParts(['@나', '와', '3', '오늘'], before)).toEqual(['date']);
  const [made] = commentLayerCommands(clipOf(20, ''), itemsOf('와'), { newId }).commands;
  expect(made?.layer.hide).toEqual(['date', 'likes']);
});

test('making cards again changes only those that the user has neither changed nor moved', () => {
  const clip = clipOf(60, '면접');
  const { commands } = commentLayerCommands(clip, mixedCommentLines(clip, 6), { newId, theme: 'white' });
  const [rewritten, dragged, liked, ...untouched] = commands.map(({ layer }) => layer) as [
    MotionLayer,
    MotionLayer,
    MotionLayer,
    ...MotionLayer[],
  ];
  const own: MotionLayer = { ...rewritten, look: 'tiktok', x: 0.3, y: 0.5, lines: ['@나', '내가 쓴 말'] };
  const layers = [own, { ...dragged, y: 0.6 }, { ...liked, lines: [...liked.lines, '3'] }, ...untouched];
  const after = { ...clip, design: { ...clip.design, layers } };

  const again = regenerateComments(after, own.id, {});
  expect([again.count, again.kept]).toEqual([3, 2]);
  const texts = again.commands.map((command) => {
    expect(command).toMatchObject({ type: 'update-layer', patch: { look: 'tiktok', x: 0.3, y: 0.5 } });
    expect(command).not.toHaveProperty('patch.from');
    return 'patch' in command && 'lines' in command.patch && command.patch.lines?.[1];
  });
  expect(again.commands.map((command) => 'layerId' in command && command.layerId)).toEqual(
    untouched.map(({ id }) => id),
  );
  expect(new Set([...texts, ...layers.map(({ lines }) => lines[1])]).size).toBe(9);
});
