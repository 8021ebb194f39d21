import type { ContactFacts } from '#diagnostics/requests.ts';
import { createCoalescer } from '#kit/coalescer.ts';
import { listOf } from '#shared/record.ts';
import { auth } from '#ui/account/auth-store.ts';
import { markRead, ownerOf, pushNotices } from '#ui/features/inbox/inbox-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { type InquiryItem, inquiryItemOf } from './inquiries.ts';
import { DIAG_COPY, FEEDBACK_REASONS } from './ko-feedback.ts';

/** After this time the user is working, and a new reply appears only in the inbox. */
const TOAST_DEADLINE_MS = 2 * 60_000;
const ANNOUNCED_KEY = 'inquiries-announced';
const MAX_ANNOUNCED = 100;

export const feedback = createStore({
  /** Null until a load has succeeded. */
  items: null as InquiryItem[] | null,
  /** False when the server doesn't store inquiries. */
  available: true,
  failed: false,
  toast: null as InquiryItem | null,
  form: false,
  threadId: null as string | null,
});

export const openFeedback = () => feedback.set({ form: true, threadId: null });
export const openInquiry = (threadId: string) => feedback.set({ threadId, form: false });

export const readContact = (): Promise<ContactFacts> => qxDesktop!.shorts.feedback.contact();
export const failureText = (reason: string | undefined) =>
  FEEDBACK_REASONS[reason ?? ''] ?? FEEDBACK_REASONS.failed!;

export async function copyDiagnostics(): Promise<Outcome> {
  const answer = await qxDesktop!.shorts.diag.copy().catch(() => null);
  return answer?.ok ? { text: DIAG_COPY.copied(answer.lines) } : { text: DIAG_COPY.failed, failed: true };
}

let isToastOffered = false;

function pickToast(unread: readonly InquiryItem[]): InquiryItem | null {
  if (isToastOffered || performance.now() > TOAST_DEADLINE_MS) return null;
  const kept = readKept(ANNOUNCED_KEY);
  const announced = listOf(kept);
  const item = unread.find(({ id }) => !announced.includes(id));
  if (!item) return null;
  isToastOffered = true;
  writeKept(ANNOUNCED_KEY, [...announced, item.id].slice(-MAX_ANNOUNCED));
  return item;
}

const noticeIdOf = ({ id }: InquiryItem) => `inquiry-reply:${id}`;

async function load(): Promise<void> {
  const email = auth.get().state?.email;
  const answer = await qxDesktop!.shorts.feedback.mine().catch(() => null);
  // Another user has signed in, so these inquiries are ignored.
  if (email !== auth.get().state?.email) return load();
  if (!answer?.ok) {
    feedback.set(
      answer?.reason === 'not-ready' ? { available: false, items: null, toast: null } : { failed: true },
    );
    return;
  }
  const items = answer.items.flatMap((item) => inquiryItemOf(item) ?? []);
  const unread = items.filter((item) => item.unread);
  const [at, owner] = [new Date().toISOString(), ownerOf(email)];
  // The server knows what was read, so a second reply marks the inquiry as unread again.
  pushNotices(
    unread.map((item) => ({ id: noticeIdOf(item), kind: 'inquiry-reply', at, text: item.title, owner })),
    { renew: true },
  );
  for (const item of items) if (!item.unread) markRead(noticeIdOf(item));
  const toast = pickToast(unread) ?? unread.find(({ id }) => id === feedback.get().toast?.id) ?? null;
  feedback.set({ items, available: true, failed: false, toast });
}

/** Never throws. Simultaneous calls share one request. */
export const loadFeedbackInbox = createCoalescer(load);
