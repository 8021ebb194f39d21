// Short notices about events that the user may have missed: one per id, newest first, stored on this computer.
import { isOneOf } from '#diagnostics/feedback/formats.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import { asRecord, isFilledUpTo, listOf } from '#shared/record.ts';
import { isSocialPlatform } from '#shared/social.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const INBOX_KINDS = [
  'notice',
  'inquiry-reply',
  'render-done',
  'render-fail',
  'upload-done',
  'upload-fail',
  'upload-scheduled',
  'connection-lost',
  'connection-expiring',
  'connection-revoke-left',
  'draft-made',
  'draft-failed',
  'orders-missed',
] as const;
const SCREENS = ['project', 'schedule', 'connections', 'account'] as const;
const OWNER = /^u[0-9a-f]{8}$/;
export const MAX_NOTICES = 100;
const KEY = 'inbox';

export interface InboxNotice {
  /** The kind, a colon and the event's own keys, so that the same event always has the same id. */
  id: string;
  kind: (typeof INBOX_KINDS)[number];
  at: string;
  text: string;
  read?: true;
  /** From `ownerOf`. The notice is shown only while that user is signed in. */
  owner?: string;
  platform?: SocialPlatform;
  target?: { screen: (typeof SCREENS)[number]; id?: string };
}

function targetOf(value: unknown): InboxNotice['target'] | null {
  const { screen, id } = asRecord(value) ?? {};
  if (!isOneOf(SCREENS, screen)) return null;
  if (isFilledUpTo(id, 200)) return { screen, id };
  return screen === 'project' ? null : { screen };
}

export function cleanInboxNotice(value: unknown): InboxNotice | null {
  const { id, kind, at, text, read, owner, platform, target: told } = asRecord(value) ?? {};
  if (!isFilledUpTo(id, 200) || !isOneOf(INBOX_KINDS, kind) || !isFilledUpTo(text, 300)) return null;
  if (!isFilledUpTo(at, 40) || Number.isNaN(Date.parse(at)) || (read !== undefined && read !== true))
    return null;
  if (owner !== undefined && !(typeof owner === 'string' && OWNER.test(owner))) return null;
  if (platform !== undefined && !isSocialPlatform(platform)) return null;
  const target = told === undefined ? undefined : targetOf(told);
  return target === null ? null : { id, kind, at, text, read, owner, platform, target };
}

/** Identifies a user without storing their address. */
export function ownerOf(email: string | null | undefined): string | undefined {
  if (!email) return undefined;
  const hash = Array.from(email).reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) >>> 0, 0);
  return `u${hash.toString(16).padStart(8, '0')}`;
}

const cleaned = (values: unknown) => listOf(values).flatMap((each) => cleanInboxNotice(each) ?? []);

function load() {
  const { notices, gone } = asRecord(readKept(KEY)) ?? {};
  return {
    notices: cleaned(notices),
    /** Ids of withdrawn notices. Their read state is kept, in case they return. */
    gone: Array.isArray(gone) ? gone.map(String) : [],
  };
}

export const inbox = createStore(load());

function change(next: Partial<ReturnType<typeof load>>): void {
  inbox.set(next);
  writeKept(KEY, inbox.get());
}

/** Existing notices aren't changed. With `renew`, notices that were already read become unread again. */
export function pushNotices(pushed: readonly InboxNotice[], { renew = false } = {}): void {
  const byId = new Map(inbox.get().notices.map((notice) => [notice.id, notice]));
  for (const notice of cleaned(pushed)) {
    const known = byId.get(notice.id);
    if (!known || (renew && known.read)) byId.set(notice.id, notice);
  }
  const newestFirst = [...byId.values()].sort((one, other) => Date.parse(other.at) - Date.parse(one.at));
  change({ notices: newestFirst.slice(0, MAX_NOTICES) });
}

/** Replaces notices whose event has changed. Null takes a notice away. */
export function correctNotices(correct: (notice: InboxNotice) => InboxNotice | null): void {
  const { notices } = inbox.get();
  const corrected = notices.flatMap((notice) => correct(notice) ?? []);
  const isSame = corrected.length === notices.length && corrected.every((each, at) => each === notices[at]);
  if (!isSame) change({ notices: corrected });
}

export function markRead(id: string): void {
  change({
    notices: inbox.get().notices.map((notice) => (notice.id === id ? { ...notice, read: true } : notice)),
  });
}

/** Removes the links to a deleted project from its notices, but keeps the notices. */
export function forgetProject(projectId: string): void {
  const isOfProject = ({ target }: InboxNotice) => target?.screen === 'project' && target.id === projectId;
  change({
    notices: inbox
      .get()
      .notices.map((notice) => (isOfProject(notice) ? { ...notice, target: undefined } : notice)),
  });
}

/** Withdraws all server notices except these. */
export function markGoneNotices(liveIds: readonly string[]): void {
  const copies = inbox.get().notices.filter(({ kind }) => kind === 'notice');
  change({ gone: copies.map(({ id }) => id).filter((id) => !liveIds.includes(id)) });
}

export const shownNotices = ({ notices, gone }: ReturnType<typeof load>, owner: string | undefined) =>
  notices.filter((notice) => !gone.includes(notice.id) && (notice.owner ?? owner) === owner);
