/*
 * Checks that each answer of the core leads to the right Korean sentence. The tests look for a
 * telling part of the text, and compare the whole line only for the month's use.
 */
import { expect, test } from 'vitest';
import { deletionLine, sourceTrashLine, usageLine } from './account-lines.ts';

/**
 * A successful cleaning in which nothing happened; each row below changes only the fields that
 * matter to it.
 */
const CLEANED = { ok: true as const, removed: [], kept: [], freedBytes: 0, unsure: false, reason: null };

test.each([
  [{ ok: false as const, reason: 'trash-failed', recoveryPath: '/kept' }, '보관 위치: /kept'],
  [{ ...CLEANED, removed: ['a'], freedBytes: 2048, unsure: true }, '1개(2KB)'],
  [{ ...CLEANED, unsure: true, reason: 'unreadable:projects/a.json' }, '읽을 수 없는'],
  [{ ...CLEANED, unsure: true, reason: 'busy', kept: ['a'] }, '지금은 정리할 수 없어요'],
  [{ ...CLEANED, kept: ['a', 'b'] }, '2개는 남겼어요'],
])('cleaning the copies: %j', (result, words) => {
  expect(sourceTrashLine(result)?.text).toContain(words);
});

test('only a plain refusal says that it wasn’t deleted, and a connection that is left is named', () => {
  // In order: a plain refusal, a deletion that stopped midway, and one whose result is unknown.
  const failures = [{}, { partial: true }, { unsure: true }] as const;
  const saysItFailed = failures.map((flags) =>
    deletionLine({ ok: false, ...flags }).text.includes('삭제하지 못했어요'),
  );
  expect(saysItFailed).toEqual([true, false, false]);
  const revoked = [
    { platform: 'youtube', result: 'revoked' },
    { platform: 'tiktok', result: 'failed' },
  ];
  expect(deletionLine({ ok: true, state: null as never, revoked }).text).toContain('삭제했어요. tiktok의');
});

test('the month’s use is summed by kind', () => {
  // The two 'tts' rows add up to 1,500 and keep the place of the first one, ahead of 'recommend'.
  const rows = [
    ['tts', 900, 'chars'],
    ['recommend', 1, 'count'],
    ['tts', 600, 'chars'],
  ] as const;
  expect(usageLine(rows.map(([kind, amount, unit]) => ({ at: '', kind, amount, unit })))).toBe(
    '목소리 1,500자 · 장면 추천 1번',
  );
});
