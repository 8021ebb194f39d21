import { expect, test } from 'vitest';
import { readPayload } from '#shared/render/read-payload.ts';
import { attachedVideoSeconds, resolveIntroCover } from './cover-rules.ts';
import { drawnEnding, drawnTitle } from './title-payload.ts';

const title = (fields: object, rotate?: 90) =>
  drawnTitle(readPayload({ title: { mode: 'fixed', line1: '제목', ...fields } }).title, rotate);
const endingOf = (sent: object, isMarkAllowed: (path: string) => boolean) =>
  drawnEnding(readPayload({ ending: sent }).ending, isMarkAllowed);

test.each([
  ['no mode', { mode: 'none' }],
  ['nothing to draw', { line1: '\n ', line2: ' ' }],
  ['an empty first line, which an older name does not replace', { line1: '', text: '옛 제목' }],
])('a title with %s is none', (_why, fields) => {
  expect(title(fields)).toBeNull();
});

test('sizes: a chosen percentage counts for every line without a size of its own', () => {
  const sizes = { scale: '150', line1Size: 'large', line3: '셋째', line3Size: 130 };
  expect(title(sizes)).toMatchObject({ size: 150, line1Size: 'large', line2Size: 150, line3Size: 'normal' });
  expect(title({ scale: 300 })?.size).toBe(200);
  expect(title({ size: 'small' })).toMatchObject({ size: 'small', line1Size: 'small' });
});

test('keeps what was chosen, in the order of the plan file, and leaves no trace of the rest', () => {
  expect(
    Object.keys(title({ outline3: {}, boxOn: 'line3', tagColor: 'purple', shadowBlur: 0, fit: 1 })!),
  ).toEqual(Object.keys(title({})!));
  const chosen = title(
    { boxOn: 'line3', line3: '셋째', line2Color: '#abc', tagColor: '#ABC', bold: true },
    90,
  )!;
  expect(Object.keys(chosen).slice(-6)).toEqual([
    'bold',
    'tagColor',
    'line3',
    'line3Color',
    'line3Size',
    'boxOn',
  ]);
  expect(chosen).toMatchObject({ line3Color: '#abc', tagColor: '#ABC' });
  expect(title({ sourceAspectRatio: 16 / 9 }, 90)?.sourceAspectRatio).toBeCloseTo(9 / 16);
});

test('an ending keeps its mark only when the file may be drawn', () => {
  const ending = { mode: 'brand-info', contact: '02-123', markPath: '/marks/a.png', markPlacement: 'right' };
  const plain = { mode: 'brand-info', brandName: '', message: '', contact: '02-123', accentColor: 'yellow' };
  expect(endingOf(ending, () => false)).toEqual(plain);
  expect(endingOf(ending, (path) => path === '/marks/a.png')).toEqual({
    ...plain,
    markPath: '/marks/a.png',
    markPlacement: 'above',
  });
  expect(endingOf({ mode: 'brand-info', message: ' ' }, () => true)).toBeNull();
});

test('what stands before the body', () => {
  const cover = (mode: string, introCover?: boolean) =>
    resolveIntroCover(readPayload({ title: { mode, line1: '제목' }, introCover })).introCoverEnabled;
  expect([cover('fixed'), cover('fixed', true), cover('intro', false), cover('none', true)]).toEqual([
    false,
    true,
    true,
    false,
  ]);
  const lengths = [25, 3.5, null].map((durationSeconds) =>
    attachedVideoSeconds({ durationSeconds, width: 640 }),
  );
  expect([...lengths, attachedVideoSeconds({ durationSeconds: 5, width: null })]).toEqual([10, 3.5, 0, 0]);
});
