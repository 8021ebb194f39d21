import type { FailedAnswer } from '#shared/answer.ts';
import type { ConsentFlags, ConsentKind, ConsentMeta } from './consent/consent-meta.ts';

// ── The account ─────────────────────────────────────────────────────────────────────────────────────────

export interface VaultState {
  signedIn: boolean;
  email: string | null;
  /** A sign-in is stored, but the system won't unseal it. */
  unreadable?: true;
}

/** All that the page learns of a sign-in: never a token, an expiry or an account id. */
export interface PublicAuthState extends VaultState {
  /** This build has a sign-in service. */
  loginConfigured: boolean;
  /** This build has an own server. */
  recommendConfigured: boolean;
  /** Somebody agreed to the current terms on this device, so the sign-in form leaves their lines out. */
  termsAgreedHere: boolean;
}

export type LoginProvider = 'google' | 'kakao' | 'email';

/** Whether a social platform's access could be withdrawn. */
export interface RevokedAccess {
  platform: string;
  result: string;
}

/** Without a flag nothing was deleted. */
export interface DeletionFailure {
  ok: false;
  /** It stopped part way; another request goes on with it. */
  partial?: true;
  /** It may have begun. */
  unsure?: true;
  /** The server no longer deletes accounts. */
  off?: true;
}

export type UsageKind =
  'recommend' | 'translate' | 'tts' | 'copy' | 'longform' | 'channel' | 'channel-plan' | 'design';
export type UsageUnit = 'count' | 'chars' | 'seconds';

/** One call of an AI feature that succeeded. */
export interface UsageRow {
  at: string;
  kind: UsageKind;
  amount: number;
  unit: UsageUnit;
}

// ── The hello ───────────────────────────────────────────────────────────────────────────────────────────

export interface Notice {
  id: string;
  title: string;
  body: string;
  level: 'info' | 'warn' | 'critical';
  /** Both or neither. */
  linkLabel?: string;
  linkUrl?: string;
}

export interface HelloResult {
  minVersion: string | null;
  mustUpdate: boolean;
  /** The server allows error and usage reports. */
  telemetry: boolean;
  inviteOnly: boolean;
  notices: Notice[];
}

/** The last answer as it counts now. A stale one demands, allows and tells nothing. */
export interface EffectiveHello extends HelloResult {
  at: string;
  stale: boolean;
}

export interface HelloView {
  hello: EffectiveHello | null;
  /** Ids of notices, oldest first. */
  seen: string[];
  /** A restart would cut running work. */
  busy: boolean;
  version: string;
  /** This run's first hello has ended, with an answer or without. Gates and notices wait for that. */
  fresh: boolean;
}

export type AppAction = { do: 'notice-link'; id: string } | { do: 'download' | 'update' | 'quit' };

/** Only "update" tells more than `ok`. */
export interface AppActionAnswer {
  ok: boolean;
  /** The application can replace itself; else the page offers the download page. */
  auto?: boolean;
  phase?: UpdatePhase;
  /** The restart waits for running work. */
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
  /** At most three plain lines. */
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
  /** The user asked for what failed. The page shows no other error. */
  errorAsked: boolean;
  activityReason: ActivityReason;
}

export interface InstallState extends UpdateState {
  installStarted: boolean;
}

export interface ServerRequests {
  'qx:shorts:auth:get-state': () => PublicAuthState;
  /** Answers when the sign-in has ended, after five minutes at the latest. Its only reason is "not-configured". */
  'qx:shorts:auth:login': (payload: {
    provider: LoginProvider;
    email?: string;
    consent?: { terms: boolean; adult?: boolean };
  }) => { ok: true; state: PublicAuthState } | FailedAnswer;
  /** "local" leaves the account's other devices signed in. */
  'qx:shorts:auth:logout': (payload?: { scope?: 'local' }) => VaultState;

  /** `meta` is null for a guest and, with `unknown`, for an account that can't be read. */
  'qx:shorts:consent:get': () => { ok: true; meta: ConsentMeta | null; unknown?: true };
  /** What could not be written to the account still counts for this run. */
  'qx:shorts:consent:set': (payload: ConsentFlags) => { ok: boolean; meta: ConsentMeta | null };
  'qx:shorts:consent:answer': (payload: { id: string; yes: boolean }) => boolean;

  /** `invited` is only there while the server takes invited users alone. */
  'qx:shorts:account:get': () => { ok: true; account: { invited?: boolean } } | { ok: false };
  'qx:shorts:account:delete': (
    payload: { probe: true } | { confirm: 'delete' },
  ) =>
    | { ok: true; supported: boolean }
    | { ok: true; state: PublicAuthState; revoked?: RevokedAccess[] }
    | DeletionFailure;
  /** `month` is such as "2026-03", in UTC. Newest first. */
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
  /** A request waits for the answer, two minutes at most. */
  'qx:shorts:consent:ask': { id: string; kind: ConsentKind };
  'qx:shorts:app:hello:changed': HelloView;
  'qx:shorts:update:state': UpdateState;
}
