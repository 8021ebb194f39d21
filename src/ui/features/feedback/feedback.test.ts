import { afterEach, expect, test, vi } from 'vitest';
import { activity, films } from '#ui/editor/project/activity.ts';
import { inbox, markRead } from '#ui/features/inbox/inbox-store.ts';
import { feedback, loadFeedbackInbox } from './feedback-store.ts';
import { parseFeedbackInquiry, threadRows } from './inquiries.ts';
import { countFilmsForRating, rating } from './rating.ts';
import { createSendTracker } from './send-tracker.ts';

const dayOf = (day: number) => new Date(2026, 11, day, 12).toISOString();
const inquiryOf = (digit: number, more = {}) => ({
  id: '00000000-0000-0000-0000-000000000000'.replaceAll('0', `${digit}`),
  kind: 'idea',
  body: `글 ${digit}\n둘째 줄`,
  status: 'answered',
  createdAt: dayOf(1),
  ...more,
});

function pageWith(bridge: object): void {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key), setItem: kept.set.bind(kept) });
  vi.stubGlobal('performance', { now: () => 0 });
  vi.stubGlobal('qxDesktop', { shorts: { feedback: bridge } });
}
afterEach(() => {
  vi.unstubAllGlobals();
  inbox.set({ notices: [], gone: [] });
});

test('a thread leaves out the messages that don’t fit, and names each day once', () => {
  const message = { id: 1, author: 'staff', body: '답', at: dayOf(2) };
  const messages = [{}, { id: 1.5 }, { author: 'bot' }, { body: ' ' }, { id: 2 }].map((change) => ({
    ...message,
    ...change,
  }));
  const inquiry = parseFeedbackInquiry(inquiryOf(1, { messages, hasDiag: 'true' }))!;
  expect(inquiry.hasDiag).toBe(false);
  const rows = threadRows(inquiry, new Date(dayOf(2))).map((row) =>
    row.kind === 'day' ? row.text : row.key,
  );
  expect(rows).toEqual(['2026년 12월 1일', 'm-first', '오늘', 'm-1', 'm-2']);
});

test('unread replies become rows of the inbox and one toast, and a failed load keeps the list', async () => {
  const unknown = inquiryOf(3, { status: 'waiting' });
  const items = [inquiryOf(1, { unread: true }), inquiryOf(2, { unread: true }), unknown, { id: 'x' }];
  const mine = vi.fn(async (): Promise<object> => ({ ok: true, items }));
  pageWith({ mine });
  const unread = () =>
    inbox
      .get()
      .notices.filter(({ read }) => !read)
      .map(({ text }) => text);
  await Promise.all([loadFeedbackInbox(), loadFeedbackInbox()]);
  expect([mine.mock.calls.length, unread(), feedback.get().toast?.title]).toEqual([
    1,
    ['글 1', '글 2'],
    '글 1',
  ]);

  // The user had read the row before the staff wrote again.
  markRead(inbox.get().notices[0]!.id);
  feedback.set({ toast: null });
  await loadFeedbackInbox();
  expect([unread().length, feedback.get().toast]).toEqual([2, null]);

  mine
    .mockResolvedValueOnce({ ok: false, reason: 'unavailable' })
    .mockResolvedValueOnce({ ok: false, reason: 'not-ready' });
  await loadFeedbackInbox();
  expect(feedback.get()).toMatchObject({ failed: true, items: { length: 3 } });
  await loadFeedbackInbox();
  expect(feedback.get()).toMatchObject({ available: false, items: null });
});

test('a draft is emptied only by the success of that very text', async () => {
  const tracker = createSendTracker();
  tracker.keep({ kind: 'idea', text: '고친 글' });
  await tracker.track(Promise.resolve({ ok: true }), '처음 글');
  await tracker.track(Promise.reject(new Error('gone')), '고친 글');
  expect([tracker.draft().text, tracker.takeNote()]).toEqual(['고친 글', { ok: false, reason: 'failed' }]);
  await tracker.track(Promise.resolve({ ok: false, reason: 'busy' }), '고친 글');
  expect(tracker.takeNote()).toBeNull();
  await tracker.track(Promise.resolve({ ok: true }), '고친 글');
  expect(tracker.draft()).toEqual({ kind: 'idea', text: '' });
});

test('the rating is asked for once, from the third film on, after a batch, where the server takes it', async () => {
  const contact = { send: true };
  pageWith({ contact: async () => contact });
  countFilmsForRating();
  const finishFilm = () => films.set({ made: films.get().made + 1 });
  const steps: [step: () => unknown, send: boolean, asked: number | null][] = [
    [finishFilm, true, null],
    [finishFilm, true, null],
    [finishFilm, false, null],
    [() => activity.set({ isInBatch: true }), true, null],
    [finishFilm, true, null],
    [finishFilm, true, null],
    [() => activity.set({ isInBatch: false }), true, 5],
    [finishFilm, true, null],
  ];
  for (const [step, send, asked] of steps) {
    contact.send = send;
    step();
    await new Promise(setImmediate);
    expect(rating.get().made).toBe(asked);
    rating.set({ made: null });
  }
});
