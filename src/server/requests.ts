import type { FailedAnswer } from '#shared/answer.ts';
import type { ConsentFlags, ConsentKind, ConsentMeta } from './consent/consent-meta.ts';

// ── The account ─────────────────────────────────────────────────────────────────────────────────────────

export interface VaultState {
  signedIn: boolean;
  email: string | null;
  /** A session is stored, but the system can't decrypt it. */
  unreadable?: true;
}

/** What the page may know about the session: never a token, its expiry or the account's id. */
export interface PublicAuthState extends VaultState {
  /** This version has an authentication service. */
  loginConfigured: boolean;
  /** This version has a server that can propose clips. */
  recommendConfigured: boolean;
  /** The current terms were accepted on this device, so the sign-in form doesn't show them again. */
  termsAgreedHere: boolean;
}

export type LoginProvider = 'google' | 'kakao' | 'email';

/** Whether the access to a social platform could be revoked. */
export interface RevokedAccess {
  platform: string;
  result: string;
}

/** Why deleting an account failed. If no field is set, nothing was deleted. */
export interface DeletionFailure {
  ok: false;
  /** Only a part was deleted. Another request continues. */
  partial?: true;
  /** The deletion may have begun. */
  unsure?: true;
  /** The server no longer deletes accounts. */
  off?: true;
}

export type UsageKind =
  'recommend' | 'translate' | 'tts' | 'copy' | 'longform' | 'channel' | 'channel-plan' | 'design';
export type UsageUnit = 'count' | 'chars' | 'seconds';

/** One successful request to an AI feature. */
export interface UsageRow {
  at: string;
  kind: UsageKind;
  amount: number;
  unit: UsageUnit;
}

/** What the user can order of the server. The pieces of a longer work aren't among them. */
export type OrderKind =
  | Exclude<UsageKind, 'tts'>
  | 'image'
  | 'video'
  | 'music'
  | 'sfx'
  | 'song'
  | 'song-lyrics'
  | 'lyric-times'
  | 'script'
  | 'questions'
  | 'feels'
  | 'voice'
  | 'dub'
  | 'drama'
  | 'thumbnail'
  | 'comments'
  | 'say';

/** Names an order for its user. `text` is the beginning of what he has written, or of what it is about. */
export interface OrderName {
  kind: OrderKind;
  text: string;
}

// ── The hello ───────────────────────────────────────────────────────────────────────────────────────────

export interface Notice {
  id: string;
  title: string;
  body: string;
  level: 'info' | 'warn' | 'critical';
  /** The text of a link. It is set together with `linkUrl`, or both are absent. */
  linkLabel?: string;
  linkUrl?: string;
}

export interface HelloResult {
  minVersion: string | null;
  mustUpdate: boolean;
  /** The server allows reports about errors and usage. */
  telemetry: boolean;
  inviteOnly: boolean;
  notices: Notice[];
}

/** The last answer with its current effect. An outdated one requires and allows nothing, and has no notices. */
export interface EffectiveHello extends HelloResult {
  at: string;
  stale: boolean;
}

export interface HelloView {
  hello: EffectiveHello | null;
  /** The ids of seen notices, oldest first. */
  seen: string[];
  /** A restart would interrupt running work. */
  busy: boolean;
  version: string;
  /**
   * The first request of this run has ended, with or without an answer. Notices and required updates are shown only
   * after that.
   */
  fresh: boolean;
}

export type AppAction = { do: 'notice-link'; id: string } | { do: 'download' | 'update' | 'quit' };

/** The result of an action. Only "update" sets more than `ok`. */
export interface AppActionAnswer {
  ok: boolean;
  /** The application can update itself. Otherwise the page offers the download page. */
  auto?: boolean;
  phase?: UpdatePhase;
  /** The restart is waiting for running work. */
  blocked?: boolean;
}

// ── Updates ─────────────────────────────────────────────────────────────────────────────────────────────

export type UpdatePhase =
  'idle' | 'disabled' | 'checking' | 'available' | 'up-to-date' | 'downloading' | 'downloaded' | 'error';

export type ActivityReason =
  'idle' | 'analysis' | 'media-download' | 'audio-extraction' | 'preview-render' | 'final-render' | 'saving';

export interface UpdateState {
  supported: boolean;
  phase: UpdatePhase;
  disabledReason: 'read-only-location' | null;
  installRoot: string;
  currentVersion: string;
  latestVersion: string | null;
  /** The release notes, at most three plain lines. */
  notes: string[];
  channel: string;
  releaseChannel: 'stable' | 'beta';
  checkedAt: string | null;
  downloadPercent: number;
  transferredBytes: number;
  totalBytes: number;
  bytesPerSecond: number;
  errorCode: string | null;
  errorMessage: string | null;
  installBlocked: boolean;
  /** The user started the action that failed. The page shows only such errors. */
  errorAsked: boolean;
  activityReason: ActivityReason;
}

export interface InstallState extends UpdateState {
  installStarted: boolean;
}

export interface ServerRequests {
  'qx:shorts:auth:get-state': () => PublicAuthState;
  /**
   * Signs in. Resolves when the sign-in has ended, after five minutes at the latest. The only reason for a failure is
   * "not-configured".
   */
  'qx:shorts:auth:login': (payload: {
    provider: LoginProvider;
    email?: string;
    consent?: { terms: boolean; adult?: boolean };
  }) => { ok: true; state: PublicAuthState } | FailedAnswer;
  /** Signs out. With "local" the account's other devices stay signed in. */
  'qx:shorts:auth:logout': (payload?: { scope?: 'local' }) => VaultState;

  /**
   * The user's confirmations. `meta` is null for a guest, and also for an account that can't be read; `unknown` is set
   * then.
   */
  'qx:shorts:consent:get': () => { ok: true; meta: ConsentMeta | null; unknown?: true };
  /** Stores confirmations. If they can't be written to the account, they still count for this run. */
  'qx:shorts:consent:set': (payload: ConsentFlags) => { ok: boolean; meta: ConsentMeta | null };
  'qx:shorts:consent:answer': (payload: { id: string; yes: boolean }) => boolean;

  /** The account. `invited` is set only while the server accepts only invited users. */
  'qx:shorts:account:get': () => { ok: true; account: { invited?: boolean } } | { ok: false };
  'qx:shorts:account:delete': (
    payload: { probe: true } | { confirm: 'delete' },
  ) =>
    | { ok: true; supported: boolean }
    | { ok: true; state: PublicAuthState; revoked?: RevokedAccess[] }
    | DeletionFailure;
  /** The log of AI requests for a month such as "2026-03" on the user's calendar, newest first. */
  'qx:shorts:usage-log:list': (payload: { month: string }) => UsageRow[];

  'qx:shorts:app:hello': () => HelloView;
  'qx:shorts:notice:seen': (payload: { id: string }) => { ok: boolean };
  'qx:shorts:app:act': (payload: AppAction) => AppActionAnswer;

  'qx:shorts:update:get-state': () => UpdateState | null;
  'qx:shorts:update:check': () => UpdateState | null;
  'qx:shorts:update:download': () => UpdateState | null;
  'qx:shorts:update:set-activity': (activity: {
    busy: boolean;
    reason: ActivityReason;
  }) => UpdateState | null;
  'qx:shorts:update:install': () => InstallState | null;
}

export interface ServerPushes {
  /** Asks the user for consent. The request waits for the answer, for two minutes at most. */
  'qx:shorts:consent:ask': { id: string; kind: ConsentKind };
  'qx:shorts:app:hello:changed': HelloView;
  'qx:shorts:update:state': UpdateState;
}
