import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Layer, TextLayer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { numberPhrases } from './number-phrases.ts';
import { fittedRankY, parseRankItems, rankRoom } from './rank-items.ts';
import { reviewLayerShifts, reviewPointLayer } from './review-layers.ts';
import { searchTextStyles, unifyTextFonts } from './text-styles.ts';

const clipId = 'clip';
const cut = (id: string, sourceStart: number, sourceEnd: number) => ({ id, sourceStart, sourceEnd });
const bare = { ...sampleProject, clips: [] };
const start = edited(bare, {
  type: 'add-clip',
  clipId,
  title: '',
  segments: [cut('a', 0, 4), cut('b', 6, 10)],
});
const clipAfter = (...commands: EditCommand[]): Clip => edited(start, ...commands).clips[0]!;
const add = (layer: Layer): EditCommand => ({ type: 'add-layer', clipId, layer });
const text = (id: string, own?: Partial<TextLayer>): TextLayer => ({
  id,
  kind: 'text',
  text: id,
  from: 0,
  to: 1,
  x: 0,
  y: 0,
  ...own,
});

test('one font for all changes only the texts that differ, and a family wins over a preset', () => {
  const clip = clipAfter(
    add(text('pen', { fontPreset: 'nanum-pen' })),
    add(text('pen too', { fontPreset: 'nanum-pen' })),
    add(text('own', { fontPreset: 'black-han', fontFamily: 'Mine' })),
  );
  const fonts = (id: string) =>
    unifyTextFonts(clip, id).map(
      (command) => command.type === 'update-layer' && [command.layerId, command.patch],
    );
  expect(fonts('pen')).toEqual([['own', { fontPreset: 'nanum-pen' }]]);
  expect(fonts('own')[0]).toEqual(['pen', { fontPreset: 'nanum-pen', fontFamily: 'Mine' }]);
});

test('styles are found by their beginning, their middle and their initial consonants', () => {
  const styles = ['큰 한글', '노랑', '한글 제목'].map((name) => ({ id: name, name }));
  expect(searchTextStyles(styles, 'ㅎㄱ')).toEqual(['한글 제목', '큰 한글']);
  expect(searchTextStyles(styles, '한 글')).toEqual(['한글 제목', '큰 한글']);
  expect(searchTextStyles(styles, ' ')).toEqual(['큰 한글', '노랑', '한글 제목']);
});

test('rank items take a value only behind a colon, and a board is moved up until it fits', () => {
  expect(parseRankItems('사과: 1,200\n\n 배:3 \n폰 15\n12:30')).toEqual([
    { label: '사과', value: 1200 },
    { label: '배', value: 3 },
    { label: '폰 15' },
    { label: '12:30' },
  ]);
  expect([fittedRankY(0.2, 7, '9:16'), fittedRankY(0.2, 5, '16:9')]).toEqual([0.2, 0.123]);
  expect(rankRoom(6, '16:9')).toBeLessThan(0);
});

test('a review lays a text where its moment plays, and it follows a cut before it', () => {
  const layerAt = (at: number) =>
    reviewPointLayer({ kind: 'chapter', at, text: '둘째' }, start.clips[0]!, () => 'id');
  expect([layerAt(5), layerAt(9.9)]).toEqual([null, null]);
  const teaser = { ...start.clips[0]!.segments[1]!, id: 'teaser', coldOpen: true, teaser: true } as const;
  const opened = { ...start.clips[0]!, segments: [teaser, ...start.clips[0]!.segments] };
  const later = reviewPointLayer({ kind: 'chapter', at: 6, text: '둘째' }, opened, () => 'id');
  expect(later, 'a teaser only repeats the moment').toMatchObject({ layer: { from: 8 } });
  const made: EditCommand[] = [
    layerAt(6)!,
    add(text('mine', { from: 4, to: 5 })),
    { type: 'set-review-skip', clipId, skip: ['chapter:5.00-9.00'] },
  ];
  const after = clipAfter(...made, {
    type: 'trim-segment',
    clipId,
    segmentId: 'a',
    sourceStart: 1.5,
    sourceEnd: 4,
  });
  expect(reviewLayerShifts(clipAfter(...made), after)).toMatchObject([
    { layerId: 'id', patch: { from: 2.5, to: 5.5 } },
  ]);
});

test.each([
  ['3 만 원 이에요', ['3 만 원']],
  ['2024 에 30퍼센트가 3만원을', ['30%', '3만원']],
  [
    '3만 9천 원이 1억 2000만원씩 10만 3년 3만9천원',
    ['3만 9천 원', '1억 2000만원', '10만', '3년', '3만9천원'],
  ],
  ['2024년 12월 25일 7시 30분에', ['2024년 12월 25일', '7시 30분']],
  ['3분의 1로 3대 1의 경쟁, 3천만 원대 차', ['3천만 원대']],
  ['$5 million, 10k and 4th', ['$5 million', '10k']],
  // What isn't read as a whole isn't proposed.
  ['저녁 7시 반에 만 7천 원, 이천 5백 원, 3월 7일까지입니다 8만 원이고 2만 9,900원인데', []],
])('amounts in "%s"', (said, phrases) => {
  const words = said.split(' ').map((word, at) => ({ text: word, start: at, end: at + 1 }));
  expect(numberPhrases(words).map((phrase) => phrase.text)).toEqual(phrases);
});

test('the brand row keeps its corner when the frame or the name changes', () => {
  const name = add(text('가나다', { brandRow: { part: 'name', spot: 'top-right' } }));
  const mark = add({
    id: 'mark',
    from: 0,
    to: 1,
    x: 0,
    y: 0,
    kind: 'image',
    path: '/a.png',
    w: 1,
    brandRow: { part: 'mark', spot: 'top-right' },
  });
  const layers = (...more: EditCommand[]) => clipAfter(name, mark, ...more).design.layers;
  // Pixels: the name is 95 wide, the mark 68 and the gap 12. The row ends 40 before the frame's edge.
  expect(layers()).toMatchObject([
    { x: 0.875, y: 0.0248, size: 44 },
    { x: 0.8009, y: 0.0208, w: 0.063 },
  ]);
  expect(layers({ type: 'set-design', clipId, design: { aspect: '16:9' } })).toMatchObject([
    { size: 36 },
    { y: 0.05 },
  ]);
  expect(
    layers({ type: 'update-layer', clipId, layerId: '가나다', patch: { text: '가'.repeat(20) } }),
  ).toMatchObject([{ size: 36 }, { w: 0.0519 }]);
});
