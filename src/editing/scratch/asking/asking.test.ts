/*
 * Checks how collected material becomes a request, and how the answers to it are tidied. Most
 * cases start from `EMPTY_INPUT`, change a few fields and either build a request through `asked`
 * or call the input helpers directly. The later ones feed in malformed or blank server replies,
 * and follow a link from being added to being removed.
 */
import { expect, test } from 'vitest';
import type { LinkMaterial } from '#shared/scratch/read-types.ts';
import { templateOf } from '../ko-templates.ts';
import { photo, planOf, video } from '../testing.ts';
import {
  EMPTY_INPUT,
  hasTooManyPages,
  inputSummary,
  mergePages,
  missingNeeds,
  productOfLink,
  withLink,
  withoutLink,
} from './input.ts';
import { cleanQuestions, planRequest } from './plan-request.ts';
import { planAsks, saidInText } from './wishes.ts';

/**
 * Always asks for the summary template with 30 seconds, so any other length in a result comes from
 * the text.
 */
const asked = (input: Partial<typeof EMPTY_INPUT>) =>
  planRequest('summary', 30, { ...EMPTY_INPUT, ...input });

test('a request carries what is in use, within its limits, and no path', () => {
  const linked = [photo('a', { from: 'link', space: true }), photo('off', { use: false })];
  expect(
    asked({ photos: linked, text: ' ', link: { url: 'u', text: ' ' }, product: { name: ' ' } }).input,
  ).toEqual({
    photos: [{ base64: 'a', space: true }],
  });
  // Eleven photos are in use here, one above the limit of ten, and there are six videos, of which
  // five are sent.
  const many = asked({
    photos: [...linked, ...[...'bcdefghijk'].map((name) => photo(name, { product: name === 'b' }))],
    videos: [...'uvwxyz'].map((name) => video(name, 4)),
  }).input;
  expect(many.photos).toHaveLength(10);
  expect(many.photos![1]).toEqual({ base64: 'b', product: true, own: true });
  // Frames stop after sixteen in total, so the fifth video keeps its clips but sends no frames.
  expect(many.videos!.map(({ clips }) => clips.filter(({ frame }) => frame).length)).toEqual([4, 4, 4, 4, 0]);
  expect(JSON.stringify(many)).not.toContain('/');
});

// A length counts only as a wish for the video: 60 seconds in a microwave is part of the subject,
// so the default of 30 stays. A bare product name in Latin letters doesn't switch the language to
// English.
test.each([
  ['50초로 만들어 줘', 45, 'ko'],
  ['전자레인지에 60초 동안 데우는 법', 30, 'ko'],
  ['1분 20초에 나온 iPhone 15 Pro Max 이야기', 30, 'ko'],
  ['Why cats sleep all day', 30, 'en'],
  ['AirPods Pro', 30, 'ko'],
  ['猫がよく眠る理由', 30, 'ja'],
])('"%s" asks for %i seconds in %s', (text, seconds, language) => {
  expect(asked({ text })).toMatchObject({ seconds, language });
});

test('bulletin pages count as text, go without their paths, and must fit into one request', () => {
  const withPages = (...sizes: number[]) => ({
    ...EMPTY_INPUT,
    pages: sizes.map((size, at) => ({ path: `/${at}.jpg`, base64: 'A'.repeat(size) })),
  });
  expect(missingNeeds(templateOf('summary')!, withPages(2))).toEqual([]);
  expect(asked(withPages(2)).input).toEqual({ pages: [{ base64: 'AA' }] });
  // The limit is 3,932,160 characters. Three pages make 3.9 million and fit; four pages, or one
  // page beside the PDF, make 4 million and don't.
  const inputs = [
    withPages(1.3e6, 1.3e6, 1.3e6),
    withPages(1e6, 1e6, 1e6, 1e6),
    { ...withPages(1.3e6), doc: { name: 'a.pdf', pdf: 'A'.repeat(2.7e6) } },
  ];
  expect(inputs.map(hasTooManyPages)).toEqual([false, true, true]);
});

test('a bulletin that was corrected in the same file takes the place of its earlier page', () => {
  const page = (path: string, base64: string) => ({ path, base64 });
  const held = [page('/1.jpg', '11시'), page('/2.jpg', '찬송')];
  // The corrected page moves to the end, since held pages with the same path are dropped before
  // the new ones are added.
  expect(mergePages(held, [page('/1.jpg', '15시')]).map(({ base64 }) => base64)).toEqual(['찬송', '15시']);
});

test('wishes are told from subjects, and answered with the server’s reason or our own', () => {
  expect(saidInText('만화 추천과 자막 파일 이야기')).toEqual({});
  const request = asked({ text: '90초, 자막 없이 클레이 애니메이션으로' });
  expect(planAsks([], planOf(3), request)).toEqual([
    { kind: 'seconds', said: '90초', kept: false, why: '가장 긴 길이는 60초예요' },
    { kind: 'captions', said: '자막 없이', kept: true },
    {
      kind: 'look',
      said: '클레이 애니메이션',
      kept: false,
      why: '쓰임이 실사 그림이라 클레이로 못 바꿨어요',
    },
  ]);
  // Blank and null entries are skipped, and a line break in a reason becomes a space. With a clay
  // plan the look is granted, so it needs no reason.
  const reasons = [{ kind: 'seconds', why: ' ' }, null, { kind: 'seconds', why: '글이\n짧아요' }];
  expect(planAsks(reasons, planOf(3, 'clay'), request).map(({ why }) => why)).toEqual([
    '글이 짧아요',
    undefined,
    undefined,
  ]);
});

test('question cards need two distinct options, and a pick among them', () => {
  // Only the third card survives: trimming leaves A and B, and the pick of 5, being out of range,
  // falls back to 0.
  const cards = [7, { q: '하나', options: ['A', 'A'] }, { q: '둘', options: ['A', ' A', 'B', ''], pick: 5 }];
  expect(cleanQuestions(cards)).toEqual([{ q: '둘', options: ['A', 'B'], pick: 0 }]);
});

test('a link brings photos and a price and takes them away again, but never what the user gave', () => {
  const shop = {
    ok: true,
    url: 'https://shop.test',
    title: '텀블러',
    text: '차가워요',
    facts: { price: 9900 },
    photos: [{ path: 'shop.jpg', base64: 'shop', width: 1, height: 1, index: 0, pick: false }],
    videos: [],
    via: 'fetch',
  } satisfies LinkMaterial;
  const own = { ...EMPTY_INPUT, photos: [photo('own')], product: { name: '내 컵' } };
  const linked = withLink(own, shop);
  expect(linked.product).toEqual({ name: '내 컵', price: 9900 });
  // The shop's photo came with `pick: false`, so it is held but not counted.
  expect(inputSummary(linked)).toBe('글 4자 · 사진 1장');
  // The price equals what the link told and goes; the name differs from the link's title and
  // stays.
  expect(withoutLink(linked, productOfLink(shop))).toEqual(own);
  const unused = { ...own, photos: [{ ...photo('banner'), use: false }] };
  expect([EMPTY_INPUT, unused, own].map((input) => missingNeeds(templateOf('product')!, input))).toEqual([
    ['상품 사진'],
    ['상품 사진'],
    [],
  ]);
});
