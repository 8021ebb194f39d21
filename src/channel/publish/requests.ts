import type { SeenMark } from '#exports/library/requests.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import type { PostTexts, PublishAnswer, PublishRequest, SocialAccount, SocialJob } from '#shared/social.ts';

export interface AccountList {
  accounts: SocialAccount[];
  /** The platforms that take connections; older servers don't say, and take all. */
  available?: string[];
  /** What the whole application may still upload today. */
  dailyLeft?: { youtube: number };
  /** Held back in preparation. */
  onHold?: string[];
  /** Connected on a held platform: they can only be disconnected. */
  heldAccounts?: SocialAccount[];
  confirmedOpen?: string[];
}

export interface FacebookPage {
  id: string;
  name: string;
  /** A data address. */
  picture: string | null;
}

export interface FacebookPost {
  id: string;
  message: string;
  createdTime: string;
  picture: string | null;
  permalink: string;
}

export interface FacebookAsk {
  accountId: string;
  action: 'list' | 'select' | 'posts';
  pageId?: string;
}

/** Each action answers its own fields. */
export type FacebookAnswer = OkAnswer<{
  pages?: FacebookPage[];
  currentPageId?: string;
  accountId?: string;
  page?: FacebookPage;
  posts?: FacebookPost[];
}>;

interface LedgerViewRow {
  jobId: string;
  accountId: string;
  platform: string;
  at: string;
  retryOf: string | null;
  fileOk: boolean;
  byHand?: true;
  text: PostTexts;
}

export interface LedgerView {
  entries: LedgerViewRow[];
  /** Jobs whose repeat went out without an answer. */
  unsure: string[];
  /** A post is known to this run only: the disk didn't take its row. */
  isUnsaved?: boolean;
}

type JobChange =
  ({ editId: string } & PostTexts) | { rescheduleId: string; scheduledAt: string } | { cancelId: string };

/** Only the list has `jobs`. A change that comes too late is refused with status 409. */
export type JobsAnswer = { ok: true; jobs?: SocialJob[] } | { ok: false; status?: number };

export type Revoked = 'revoked' | 'unsupported' | 'failed';

export interface SocialRequests {
  'qx:shorts:social:accounts': () => OkAnswer<AccountList>;
  'qx:shorts:social:connect': (payload: { platform: SocialPlatform; handle?: string }) => OkAnswer;
  'qx:shorts:social:disconnect': (payload: { accountId: string }) => OkAnswer<{ revoked?: Revoked }>;
  'qx:shorts:social:deletion-guide': (payload: { platform: SocialPlatform }) => OkAnswer;
  'qx:shorts:social:jobs': (payload?: JobChange) => JobsAnswer;
  'qx:shorts:social:features': () => { ok: true; features: string[]; unknown?: true };
  'qx:shorts:social:creator-info': (payload: { accountId: string }) => OkAnswer<{ info: unknown }>;
  'qx:shorts:social:facebook-pages': (payload: FacebookAsk) => FacebookAnswer;
  'qx:shorts:social:publish': (payload: PublishRequest) => PublishAnswer;
  /** By the paths as the page wrote them. */
  'qx:shorts:social:seen': (payload: {
    filePaths: string[];
  }) => OkAnswer<{ marks: Record<string, SeenMark[]> }>;
  'qx:shorts:social:ledger': () => OkAnswer<LedgerView>;
  'qx:shorts:social:retry': (payload: { jobId: string; filePath?: string }) => PublishAnswer;
  /** For an upload by hand: from then on the job is not repeated. */
  'qx:shorts:social:reveal': (payload: { jobId: string }) => OkAnswer;
}
