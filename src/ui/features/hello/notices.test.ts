import { afterEach, expect, test, vi } from 'vitest';
import type { HelloView, Notice, UpdateState } from '#server/requests.ts';
import { cleanInboxNotice, inbox, shownNotices } from '#ui/features/inbox/inbox-store.ts';
import { createNoticeHost } from './notices.ts';
import { updateView } from './update-store.ts';

/** Each notice's id begins with its level. */
function viewOf(ids: string[], more: Partial<HelloView> = {}): HelloView {
  const notices = ids.map(
    (id) => ({ id, title: id, body: `about ${id}`, level: id.split('-')[0] }) as Notice,
  );
  const facts = {
    minVersion: null,
    mustUpdate: false,
    telemetry: false,
    inviteOnly: false,
    at: '',
    stale: false,
  };
  return { hello: { ...facts, notices }, seen: [], busy: false, version: '1.0.0', fresh: true, ...more };
}

function start() {
  const seen: string[] = [];
  const host = createNoticeHost((id) => seen.push(id));
  const closeAll = () => {
    for (let { shown } = host.get(); shown; { shown } = host.get()) host.close(shown);
    return seen.splice(0);
  };
  return { host, closeAll };
}

const rows = () =>
  shownNotices(inbox.get(), undefined)
    .map(({ text, read }) => (read ? `${text} read` : text))
    .sort();
afterEach(() => inbox.set({ notices: [], gone: [] }));

test('one notice pops up in a run, and every critical one; the others go to the inbox', () => {
  const { host, closeAll } = start();
  const ids = ['info', 'critical-seen', 'critical-1', 'warn', 'critical-2'];
  host.take(viewOf(ids, { fresh: false }), false);
  host.take(viewOf(ids), true);
  expect([closeAll(), rows()]).toEqual([[], []]);

  const take = () => host.take(viewOf(ids, { seen: ['critical-seen'] }), false);
  take();
  expect([closeAll(), rows()]).toEqual([
    ['critical-1', 'critical-2'],
    ['critical-2 read', 'info', 'warn'],
  ]);
  ids.push('warn-later');
  take();
  expect(closeAll()).toEqual([]);
  ids.push('critical-later');
  take();
  expect(closeAll()).toEqual(['critical-later']);
});

test('a withdrawn notice leaves the inbox and comes back with it, and a stale hello withdraws nothing', () => {
  const { host } = start();
  host.take(viewOf(['warn', 'info']), false);
  const empty = viewOf([]);
  host.take({ ...empty, hello: { ...empty.hello!, stale: true } }, false);
  expect(rows()).toEqual(['info']);
  host.take(empty, false);
  expect(rows()).toEqual([]);
  host.take(viewOf(['info']), false);
  expect(rows()).toEqual(['info']);
});

test('a row of the inbox still opens its notice when the server no longer tells it', () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
  start().host.take(viewOf(['warn', 'info']), false);
  const { host } = start();
  host.open('info', 'info');
  expect(host.get().shown).toEqual({ id: 'info', title: 'info', body: 'about info', level: 'info' });
  host.open('unknown', '소식');
  expect(host.get().shown).toMatchObject({ title: '소식' });
  vi.unstubAllGlobals();
});

test.each([
  { target: { screen: 'elsewhere' } },
  { target: { screen: 'project' } },
  { at: 'soon' },
  { owner: 'a@b.c' },
])('a stored notice with %j is dropped', (change) => {
  const notice = { id: 'draft-made:1', kind: 'draft-made', at: '2026-12-01T00:00:00Z', text: '초안' };
  expect([cleanInboxNotice({ ...notice, more: 1 }), cleanInboxNotice({ ...notice, ...change })]).toEqual([
    notice,
    null,
  ]);
});

test.each([
  [
    { phase: 'available', notes: ['a', ' ', 'b', 'c', 'd'] },
    { kind: 'available', notes: ['a', 'b', 'c'] },
  ],
  [
    { phase: 'downloaded', installBlocked: true },
    { kind: 'ready', blocked: true },
  ],
  [
    { phase: 'disabled', disabledReason: 'read-only-location' },
    { kind: 'readOnly', to: null },
  ],
  [{ phase: 'error', errorMessage: '안 돼요', errorAsked: false }, null],
  [{ phase: 'up-to-date' }, null],
])('the updater’s %j', (state, view) => {
  const versions = { supported: true, currentVersion: '1.0.0', latestVersion: '1.1.0' };
  expect(updateView({ ...versions, ...state } as UpdateState)).toEqual(
    view && { from: '1.0.0', to: '1.1.0', ...view },
  );
});
