import type { PostedFilm, SeenMark } from '#exports/library/requests.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import type { PostTexts, PublishAnswer, PublishRequest, SocialAccount, SocialJob } from '#shared/social.ts';

export interface AccountList {
  accounts: SocialAccount[];
  /** The platforms that accept new connections. Absent on older servers, where all do. */
  available?: string[];
  /** How many videos the whole application may still upload today. */
  dailyLeft?: { youtube: number };
  /** The platforms that aren't available yet. */
  onHold?: string[];
  /** Connected accounts of platforms that aren't available. They can only be disconnected. */
  heldAccounts?: SocialAccount[];
  confirmedOpen?: string[];
}

export interface FacebookPage {
  id: string;
  name: string;
  /** The picture as a data address. */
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

/** The result of an action. Each action sets its own fields. */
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
  repeats: string[];
  fileOk: boolean;
  byHand?: true;
  text: PostTexts;
  /** Absent when the film isn't in the list of finished films, or belongs to no clip. */
  film?: PostedFilm;
}

export interface LedgerView {
  entries: LedgerViewRow[];
  /** The jobs whose repeated upload got no answer. */
  unsure: string[];
  /** Some posts are known only to this run, because they couldn't be written to the disk. */
  isUnsaved?: boolean;
}

type JobChange =
  ({ editId: string } & PostTexts) | { rescheduleId: string; scheduledAt: string } | { cancelId: string };

/** Only the request for the list returns `jobs`. A change that comes too late is refused with the status 409. */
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
  /** Ends the running uploads. What the server has already been asked to post is posted. */
  'qx:shorts:social:stop': () => { ok: true };
  /** Where files were already published, by the paths that the page sent. */
  'qx:shorts:social:seen': (payload: {
    filePaths: string[];
  }) => OkAnswer<{ marks: Record<string, SeenMark[]> }>;
  'qx:shorts:social:ledger': () => OkAnswer<LedgerView>;
  'qx:shorts:social:retry': (payload: { jobId: string; filePath?: string }) => PublishAnswer;
  /** Shows the file for an upload by hand. The job can't be repeated after that. */
  'qx:shorts:social:reveal': (payload: { jobId: string }) => OkAnswer;
}
