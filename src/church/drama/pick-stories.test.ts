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
