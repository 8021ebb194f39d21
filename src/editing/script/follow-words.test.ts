import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Layer, type Project, TITLE_LINES } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { captionEditCommandsFor } from './caption-inline.ts';
import { followWords } from './follow-words.ts';

const at = { clipId: 'clip' };

/** Types a text into one of the first clip's caption lines. */
function typed(project: Project, text: string, line = 0): Project {
  const caption = project.clips[0]!.segments.flatMap((cut) => cut.captions)[line]!;
  const changed = edited(project, ...captionEditCommandsFor(project, 'clip', caption, text));
  return followWords(project, changed).reduce(applyCommand, changed);
}
const layer = (fields: object): EditCommand => ({
  type: 'add-layer',
  ...at,
  layer: { from: 0, to: 3, x: 0.5, y: 0.5, ...fields } as Layer,
});
const copied: EditCommand = { type: 'duplicate-clip', ...at, newClipId: 'copy', title: '' };
const titlesOf = ({ clips }: Project) =>
  clips.map(({ design: { title } }) => TITLE_LINES.flatMap((line) => title?.[line] ?? []).join('|'));
const cardsOf = ({ clips }: Project) =>
  clips.map(({ design }) => design.layers?.flatMap((each) => (each.kind === 'motion' ? each.lines : [])));

test('a corrected price is corrected on its card and in other texts, in every clip that says it', () => {
  const lines = ['29,900원', '39,000원'];
  const shop = edited(
    typed(sampleProject, '정가 39,000원, 이번 주만 29,900원이에요.'),
    layer({ id: 'card', kind: 'motion', template: 'price-tag', theme: 'white', lines }),
    { type: 'set-title', ...at, title: { line1: '텀블러가 29,900원?' } },
  );
  for (const [line1, now] of [
    ['정가 29,900원 텀블러', '정가 29,900원 텀블러'],
    ['타사 29,900원, 여기는?', '타사 29,900원, 여기는?'],
    ['학원가 29,900원 텀블러', '학원가 25,900원 텀블러'],
  ] as const) {
    const labelled = edited(shop, { type: 'set-title', ...at, title: { line1 } });
    expect(titlesOf(typed(labelled, '정가 39,000원, 이번 주만 25,900원이에요.'))).toEqual([now]);
  }
  const cardAfter = (text: string, project = shop) => cardsOf(typed(project, text))[0];
  const cheaper = typed(shop, '정가 39,000원, 이번 주만 2만 5,900원이에요.');
  expect([cardsOf(cheaper), titlesOf(cheaper)]).toEqual([
    [['2만5,900원', '39,000원']],
    ['텀블러가 2만 5,900원?'],
  ]);
  expect(cardAfter('정가는 39,000원, 오늘만 25,900원!')).toEqual(['25,900원', '39,000원']);
  for (const other of [
    '이번 주만 할인해요.',
    // The same prices in another order, and one for something else.
    '이번 주만 29,900원, 정가 39,000원이에요.',
    '정가 39,000원, 배송비는 3,000원이에요.',
    '정가 39,000원, 지금 사면 5,000원 할인돼요.',
    '정가 39,000원, 두 개에 49,900원이에요.',
  ])
    expect(cardAfter(other)).toEqual(lines);
  expect(cardAfter('정가 39,000원, 둘이면 49,900원이에요.', typed(shop, '지금 29,900원!', 1))).toEqual(lines);

  const heard = edited(
    sampleProject,
    { type: 'set-word-text', index: 1, text: '29,900원에' },
    layer({ id: 'card', kind: 'motion', template: 'price-tag', theme: 'white', lines: ['29,900원'] }),
    copied,
  );
  expect(cardsOf(typed(heard, '오늘은 25,900원에 왔어요'))).toEqual([['25,900원'], ['25,900원']]);
});

test('a title or text that quotes the corrected line is corrected, too, in every clip that has the line', () => {
  const titled = (line1: string, line2: string) =>
    edited(sampleProject, { type: 'set-title', ...at, title: { line1, line2 } }, copied);
  const quoting = edited(
    titled('“오늘은 바다에', '왔어요!”'),
    layer({ id: 'text', kind: 'text', text: '오늘 바다' }),
  );
  const corrected = typed(quoting, '오늘은 산에 왔어요');
  expect(titlesOf(corrected)).toEqual(['“오늘은 산에|왔어요!”', '“오늘은 산에|왔어요!”']);
  expect(corrected.clips[0]!.design.layers).toMatchObject([{ text: '오늘 산' }]);
  for (const rewritten of ['오늘은 드디어 바다에 왔어요', '바다에 오늘은 왔어요', '우리 내일 만나요'])
    expect(titlesOf(typed(quoting, rewritten))).toContain('“오늘은 바다에|왔어요!”');
  expect(titlesOf(typed(titled('바다에 간', '하루'), '오늘은 산에 왔어요'))).toContain('바다에 간|하루');

  // One misspelled word can be two, and is wrong in other words as well. A time can get minutes.
  for (const [line, title, correctedLine, correctedTitle] of [
    ['그러면 안되요 여러분', '그러면 안되요!', '그러면 안 돼요 여러분', '그러면 안 돼요!'],
    ['옷을 문지르면 안되요', '절대 안되요', '옷을 문지르면 안 돼요', '절대 안 돼요'],
    ['김치찌게를 끓여요', '김치찌게', '김치찌개를 끓여요', '김치찌개'],
    ['재고가 아직 있어요', '비결이 있어요', '재고가 아직 없어요', '비결이 있어요'],
    ['월요일은 쉬어요', '월요일 특가', '일요일은 쉬어요', '월요일 특가'],
    ['누구나 할수 있어요', '할수록 쉬워요', '누구나 할 수 있어요', '할수록 쉬워요'],
    ['예배는 10시에 시작해요', '예배는 10시', '예배는 10시 30분에 시작해요', '예배는 10시 30분'],
    ['1월 8일 저녁에 모여요', '1월 8일에 만나요!', '1월 15일 저녁에 모여요', '1월 15일에 만나요!'],
    ['찌개를 10분 끓여요', '10분 찌개', '찌개를 15분 끓여요', '10분 찌개'],
  ] as const) {
    const film = edited(typed(sampleProject, line), { type: 'set-title', ...at, title: { line1: title } });
    expect(titlesOf(typed(film, correctedLine))).toEqual([correctedTitle]);
  }
});

test('a highlighted word keeps its colour when it is corrected', () => {
  const wordsAfter = (word: string, text: string) => {
    const keyword = {
      type: 'toggle-emphasis',
      ...at,
      keywordId: 'word',
      text: word,
      color: 'yellow',
    } as const;
    return typed(edited(sampleProject, keyword), text).clips[0]!.design.emphasis?.map((each) => each.text);
  };
  expect([
    wordsAfter('바다', '오늘은 산에 왔어요'),
    wordsAfter('바다에 왔어요', '오늘은 바다에 갔어요'),
    wordsAfter('바다', '오늘은 바다로 왔어요'),
    wordsAfter('바다', '우리 내일 만나요'),
  ]).toEqual([['산'], ['바다에 갔어요'], ['바다'], ['바다']]);
});

test('thousands of lines can be corrected at once', () => {
  const [clip] = sampleProject.clips;
  const [cut] = clip!.segments;
  let reads = 0;
  const filmSaying = (words: string): Project => {
    const captions = Array.from({ length: 500 }, (_, line) => ({
      ...cut!.captions[0]!,
      captionId: `line-${line}`,
      get text() {
        reads += 1;
        return `${words} ${line}번째로 봤어요`;
      },
    }));
    const emphasis = [{ id: 'word', text: '바다', color: '#ffffff' } as const];
    const design = { ...clip!.design, emphasis };
    return { ...sampleProject, clips: [{ ...clip!, design, segments: [{ ...cut!, captions }] }] };
  };
  expect(followWords(filmSaying('그 바다'), filmSaying('이 바다'))).toEqual([]);
  expect(reads).toBeLessThan(20 * 500);
});
