import { expect, test, vi } from 'vitest';
import type { OrderName } from '#server/requests.ts';
import { auth } from '#ui/account/auth-store.ts';
import { inbox, ownerOf, shownNotices } from './inbox-store.ts';
import { noticeMissedOrders } from './missed-orders.ts';

test('however much was missed, its user gets one notice, and nobody else does', async () => {
  const song: OrderName = { kind: 'song', text: '새벽' };
  const missed = vi.fn(async () => [song, { ...song, kind: 'design', text: '' }, song, song, song]);
  vi.stubGlobal('qxDesktop', { orders: { missed } });
  await noticeMissedOrders();
  expect(missed).not.toHaveBeenCalled();

  const email = 'minsu@stand-in.test';
  auth.set({ state: { signedIn: true, email } as never });
  await Promise.all([noticeMissedOrders(), noticeMissedOrders()]);
  const [notice, ...others] = shownNotices(inbox.get(), ownerOf(email));
  expect(notice!.text).toContain('찬양 「새벽」, 디자인, 찬양 「새벽」 외 2개가');
  expect([...others, ...shownNotices(inbox.get(), ownerOf('jiyoung@stand-in.test'))]).toEqual([]);
});
