import { expect, test } from 'vitest';
import { clientAgainstStandIn } from '../../../test/fixtures/ai-client.ts';
import type { Reply } from '../../../test/fixtures/stand-in/family.ts';
import { pickStories } from './pick-stories.ts';

test('stories for which the server is still looking are waited for', async () => {
  const { client, standIn } = await clientAgainstStandIn();
  const replies: Reply[] = ['drop', { status: 202, json: {} }, { status: 202, json: {} }];
  standIn.churchDrama.before = () => replies.shift();
  const sermon = { sentences: [{ text: '아버지가 달려왔어요', start: 0, end: 30 }] };
  const press = () => pickStories(client, { sermon }, { firstMs: 1, longestMs: 1, attempts: 4 });
  expect(await press()).toEqual({ ok: false, reason: 'unavailable' });
  expect(await press()).toMatchObject({ ok: true, picks: [{ start: 0, end: 30 }] });
});

test.each([
  [
    'a corrected sentence',
    ['아버지가 달려왔어요', '잔치를 열었어요', '모두 기뻐했어요'],
    { start: 0, end: 80 },
    1,
  ],
  [
    'a trimmed clip',
    ['아버지가 달려왔어요', '잔치를 벌였어요', '모두 기뻐했어요'],
    { start: 10, end: 80 },
    1,
  ],
  ['another part', ['아버지가 달려왔어요', '잔치를 벌였어요', '모두 기뻐했어요'], { start: 70, end: 90 }, 2],
  ['another sermon', ['길을 떠났어요', '잔치를 벌였어요', '목자가 찾았어요'], { start: 0, end: 80 }, 2],
])('stories whose answer was lost also come for %s, if they still fit', async (_name, texts, only, paid) => {
  const { client, standIn } = await clientAgainstStandIn();
  const bodyOf = (lines: string[]) => ({
    sentences: lines.map((text, at) => ({ text, start: 30 * at, end: 30 * at + 30 })),
  });
  const lose = async (_asked: unknown, answer: () => Promise<Reply>): Promise<Reply> => {
    await answer();
    return 'drop';
  };
  standIn.fail('POST /api/ai-create', lose, 1);
  const lost = bodyOf(['아버지가 달려왔어요', '잔치를 벌였어요', '모두 기뻐했어요']);
  expect(await pickStories(client, { sermon: lost, only: { start: 0, end: 80 } })).toMatchObject({
    ok: false,
  });
  expect(await pickStories(client, { sermon: bodyOf(texts), only })).toMatchObject({ ok: true, only });
  expect(standIn.churchDrama.ledger).toHaveLength(paid);
});
