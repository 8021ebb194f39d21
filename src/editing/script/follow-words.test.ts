import { expect, test } from 'vitest';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Layer, type Project, TITLE_LINES } from '#shared/project/project-types.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { OUTDATED } from '../ko-editing.ts';
import { captionEditCommandsFor } from './caption-inline.ts';
import { followWords, outdatedNote, titleFor } from './follow-words.ts';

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
    { type: 'set-title', ...at, title: { line1: '39,000원이 29,900원?' } },
    { type: 'set-outro', ...at, outro: { enabled: true, message: '29,900원에 만나요' } },
    { type: 'toggle-emphasis', ...at, keywordId: 'price', text: '29,900원', color: 'yellow' },
  );
  const cardAfter = (text: string, project = shop) => cardsOf(typed(project, text))[0];
  const cheaper = typed(shop, '정가 39,000원, 이번 주만 2만 5,900원이에요.');
  expect([cardsOf(cheaper), titlesOf(cheaper)]).toEqual([
    [['2만 5,900원', '39,000원']],
    ['39,000원이 2만 5,900원?'],
  ]);
  // The new sale price is the old usual one.
  const dearer = typed(shop, '정가 49,000원, 이번 주만 39,000원이에요.');
  expect([cardsOf(dearer), titlesOf(dearer)]).toEqual([[['39,000원', '49,000원']], ['49,000원이 39,000원?']]);
  expect(cheaper.clips[0]!.design).toMatchObject({
    emphasis: [{ text: '2만 5,900원' }],
    outro: { message: '2만 5,900원에 만나요' },
  });
  const chapters = [{ title: '3월 5일까지 29,900원', start: 0, end: 5 }];
  const plan = { sourceSeconds: 10, keptSeconds: 5, chapters };
  const long = { ...shop, clips: shop.clips.map((clip) => ({ ...clip, plan })) };
  const offer = typed(long, '3월 5일까지 29,900원이에요.');
  expect(typed(offer, '3월 7일까지 25,900원이에요.').clips).toMatchObject([
    { plan: { chapters: [{ title: '3월 7일까지 25,900원' }] } },
  ]);
  // In a line of other words, the price may be for something else.
  for (const other of [
    '이번 주만 할인해요.',
    '정가는 39,000원, 오늘만 25,900원!',
    // The same prices in another order, and one for something else.
    '이번 주만 29,900원, 정가 39,000원이에요.',
    '정가 39,000원, 배송비는 3,000원이에요.',
    '정가 39,000원, 지금 사면 5,000원 할인돼요.',
    '정가 39,000원, 두 개에 49,900원이에요.',
  ])
    expect(cardAfter(other)).toEqual(lines);
  expect(cardAfter('정가 39,000원, 둘이면 49,900원이에요.', typed(shop, '지금 29,900원!', 1))).toEqual(lines);

  // Of two equal prices, only one has changed.
  const cafe = edited(typed(sampleProject, '커피 5,000원, 빵 5,000원이에요.'), {
    type: 'set-title',
    ...at,
    title: { line1: '빵 5,000원' },
  });
  expect(titlesOf(typed(cafe, '커피 4,500원, 빵 5,000원이에요.'))).toEqual(['빵 5,000원']);

  const heard = edited(
    sampleProject,
    { type: 'set-word-text', index: 1, text: '29,900원에' },
    layer({ id: 'card', kind: 'motion', template: 'price-tag', theme: 'white', lines: ['29,900원'] }),
    copied,
  );
  expect(cardsOf(typed(heard, '오늘은 25,900원에 왔어요'))).toEqual([['25,900원'], ['25,900원']]);
  const segments = [{ id: 'later', sourceStart: 5, sourceEnd: 10 }];
  const silent = edited(
    heard,
    { type: 'add-clip', clipId: 'silent', title: '', segments },
    { type: 'add-layer', clipId: 'silent', layer: heard.clips[0]!.design.layers![0]! },
  );
  expect(cardsOf(typed(silent, '오늘은 25,900원에 왔어요'))[2]).toEqual(['25,900원']);
});

test('a title stays as it was written when a date, a word or a spelling is corrected, and an old date is told', () => {
  for (const [line, title, correctedLine, outdated] of [
    ['수업은 3월 5일에 시작해요', '3월 5일 마감', '수업은 3월 7일에 시작해요', '3월 5일 마감'],
    ['다음 달 12일부터 받아요', '2월 12일 접수', '다음 달 21일부터 받아요', '2월 12일 접수'],
    ['예산은 312억 원이에요', '예산 312억 투입', '예산은 321억 원이에요', '예산 312억 투입'],
    ['수업은 화요일 오전에 있어요', '화요일 개강', '수업은 수요일 오후에 있어요', '화요일 개강'],
    ['우유 반 컵을 부어요', '우유 반 컵', '우유 한 컵을 부어요', '우유 반 컵'],
    ['물 반 원액 반, 3천 원이에요', '물 반 원액 반', '물 반 원액 반, 4천 원이에요'],
    ['한번만 저어요', '한번 더', '한 번만 저어요'],
    ['오늘은 바다에 왔어요', '오늘은 바다에', '오늘은 산에 왔어요'],
  ] as const) {
    const film = edited(typed(sampleProject, line), { type: 'set-title', ...at, title: { line1: title } });
    const now = typed(film, correctedLine);
    expect(titlesOf(now)).toEqual([title]);
    const retitled = edited(now, { type: 'set-title', ...at, title: { line1: '개강!' } });
    const notes = [film, now, retitled].map(({ clips }) => outdatedNote(clips[0]!));
    expect(notes).toEqual([undefined, outdated && OUTDATED(outdated), undefined]);
  }
});

test('the title of a film that isn’t made yet follows its lines, unless another one says the old words', () => {
  const [start, moved] = ['수업은 3월 5일에 시작해요', '수업은 4월 7일에 시작해요'];
  for (const [title, now, ...lines] of [
    ['3월 5일 개강!', '4월 7일 개강!', [start, moved], ['3월 20일까지 접수해요']],
    ['3월 5일 마감', '3월 5일 마감', [start, moved], ['접수도 3월 5일 마감이에요']],
    ['3월 5일 마감', '3월 5일 마감', [start, moved], ['접수는 3월 5일까지예요', '접수는 3월 9일까지예요']],
    ['예배는 10시', '예배는 10시 30분', ['예배는 10시에 시작해요', '예배는 10시 30분에 시작해요']],
    ['비결이 있어요', '비결이 있어요', ['재고가 아직 있어요', '재고가 아직 없어요']],
    ['3개에 만 원', '3개에 만 원', ['3개월 동안 해요', '4개월 동안 해요']],
    ['10분 찌개', '15분 찌개', ['찌개를 10분 끓여요', '찌개를 15분 끓여요']],
    ['한 시간 반 찌개', '2시간 찌개', ['1시간 반이면 돼요', '2시간이면 돼요']],
    ['물 두 컵', '물 세 컵', ['물 두 컵 반드시 드세요', '물 세 컵 반드시 드세요']],
    ['꽃다발 2~3만 원', '꽃다발 2~3만 원', ['꽃다발은 3만 원이에요', '꽃다발은 4만 원이에요']],
    ['투룸 1000/80', '투룸 2,000/70', ['보증금 1,000에 월세 80이에요', '보증금 2,000에 월세 70이에요']],
    ['꽃다발 2만~3만 원', '꽃다발 3만~4만 원', ['꽃다발은 2만~3만 원이에요', '꽃다발은 3만~4만 원이에요']],
  ] as const) {
    const told = lines.map(([before, text = before]) => ({ before, text }));
    expect(titleFor(title, told)).toBe(now);
  }
});

test('a clip that is made from a proposed scene later has the corrected figures in its title', () => {
  const transcript = transcriptOf('물레 수업은 3만 5천 원이에요', '3월 5일에 시작해요');
  const heard = edited(sampleProject, { type: 'set-transcript', transcript });
  const scene = {
    id: 'scene',
    title: '3월 5일 개강',
    hook: '수업은 3만 5천 원',
    reason: '',
    emphasisKeywords: [],
  };
  const candidates = [{ ...scene, startSeconds: 0, endSeconds: heard.source!.durationSeconds }];
  const session = { id: 'session', transcriptKey: transcriptKeyOf(transcript), candidates, clipIds: {} };
  const proposed = edited(heard, { type: 'set-recommendations', session });
  const corrected = typed(typed(proposed, '물레 수업은 4만 원이에요'), '3월 12일에 시작해요', 1);
  expect(corrected.recommendations!.candidates).toMatchObject([
    { title: '3월 12일 개강', hook: '수업은 4만 원' },
  ]);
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
