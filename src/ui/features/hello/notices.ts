// Shows at most one notice per session as a pop-up, plus critical ones. The others go to the inbox.
import type { HelloView, Notice } from '#server/requests.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { MAX_NOTICES, markGoneNotices, markRead, pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const LEVEL_RANKS = { critical: 0, warn: 1, info: 2 };

const inboxIdOf = ({ id }: Notice) => `notice:${id}`;
/** Copies of the notices in the inbox, because the server may no longer send them. */
const COPIES = 'server-notices';
const isCritical = ({ level }: Notice) => level === 'critical';

function pickNotices(notices: readonly Notice[], seen: readonly string[], onlyCritical: boolean) {
  const unseen = notices
    .filter(({ id }) => !seen.includes(id))
    .sort((one, other) => LEVEL_RANKS[one.level] - LEVEL_RANKS[other.level]);
  const [first, ...others] = unseen;
  if (!first || (onlyCritical && !isCritical(first))) return { show: null, inbox: unseen, queue: [] };
  return { show: first, inbox: others, queue: others.filter(isCritical) };
}

function keptCopies(): Notice[] {
  const kept = readKept(COPIES);
  return listOf(kept).flatMap((value) => {
    const { id, title, body, level } = asRecord(value) ?? {};
    return [id, title, body].every((text) => typeof text === 'string') && String(level) in LEVEL_RANKS
      ? ({ id, title, body, level } as Notice)
      : [];
  });
}

/** Stores the notices without their links, because links of expired notices must not open. */
function keepCopies(notices: readonly Notice[]): void {
  if (notices.length === 0) return;
  const older = keptCopies().filter(({ id }) => notices.every((notice) => notice.id !== id));
  const newer = notices.map(({ id, title, body, level }) => ({ id, title, body, level }));
  writeKept(COPIES, [...newer, ...older].slice(0, MAX_NOTICES));
}

export function createNoticeHost(markSeen: (id: string) => void) {
  const store = createStore({ shown: null as Notice | null });
  const shownThisRun: string[] = [];
  const closed: string[] = [];
  let queue: Notice[] = [];
  let live: readonly Notice[] = [];
  let isBlocked = false;

  function noticesToShow({ fresh, seen }: HelloView): Notice[] {
    if (!fresh || isBlocked) return [];
    const picked = pickNotices(live, [...seen, ...closed, ...shownThisRun], shownThisRun.length > 0);
    keepCopies(picked.inbox);
    const at = new Date().toISOString();
    pushNotices(
      picked.inbox.map((notice) => ({ id: inboxIdOf(notice), kind: 'notice', at, text: notice.title })),
    );
    const toShow = picked.show ? [picked.show, ...picked.queue] : [];
    shownThisRun.push(...toShow.map(({ id }) => id));
    return toShow;
  }

  function showNext(): void {
    queue = queue.filter(({ id }) => !closed.includes(id) && live.some((notice) => notice.id === id));
    store.set({ shown: (!isBlocked && queue.shift()) || null });
  }

  return {
    get: store.get,
    subscribe: store.subscribe,

    /** `blocked`: another message covers the screen. */
    take(view: HelloView, blocked: boolean): void {
      live = view.hello?.notices ?? [];
      isBlocked = blocked;
      if (view.fresh && view.hello && !view.hello.stale) markGoneNotices(live.map(inboxIdOf));
      queue.push(...noticesToShow(view));
      if (!store.get().shown) showNext();
    },

    open(id: string, title: string): void {
      const known = [...live, ...keptCopies()].find((notice) => notice.id === id);
      store.set({ shown: known ?? { id, title, body: '', level: 'info' } });
    },

    close(notice: Notice): void {
      closed.push(notice.id);
      showNext();
      markRead(inboxIdOf(notice));
      markSeen(notice.id);
    },
  };
}

export const noticeHost = createNoticeHost((id) => void qxDesktop!.shorts.appHello.seen(id).catch(() => {}));
