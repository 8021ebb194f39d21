import { createCoalescer } from '#kit/coalescer.ts';
import type { OrderName } from '#server/requests.ts';
import { auth } from '#ui/account/auth-store.ts';
import { ownerOf, pushNotices } from './inbox-store.ts';
import { MISSED_ORDERS } from './ko-inbox.ts';

const MOST_NAMED = 3;

function missedText(names: readonly OrderName[]): string {
  const named = names
    .slice(0, MOST_NAMED)
    .map(({ kind, text }) => MISSED_ORDERS.kinds[kind] + (text && ` 「${text}」`));
  return MISSED_ORDERS.text(named.join(', '), names.length - named.length);
}

/** Tells the user what he has ordered and can't get any more, in one notice. */
export const noticeMissedOrders = createCoalescer(async () => {
  const { signedIn, email } = auth.get().state ?? {};
  if (!signedIn) return;
  const names = await qxDesktop!.orders.missed().catch(() => []);
  if (names.length === 0) return;
  const at = new Date().toISOString();
  const kind = 'orders-missed';
  pushNotices([{ id: `${kind}:${at}`, kind, at, text: missedText(names), owner: ownerOf(email) }]);
});
