import type { OkAnswer } from '#shared/answer.ts';
import type { ShareComment, ShareFeatures, ShareLink } from './share-records.ts';

export type LinkAnswer = OkAnswer<{ share: ShareLink }>;

export interface LinkChange {
  /** Activates a stopped or expired link again. */
  restore?: true;
  allowDownload?: boolean;
  allowComments?: boolean;
  /** Null removes the password. */
  password?: string | null;
}

export interface NewLink {
  days: number;
  password?: string;
  allowDownload: boolean;
  allowComments: boolean;
}

export interface ShareRequests {
  'qx:shorts:share:features': () => { share: ShareFeatures | null };
  'qx:shorts:share:create': (payload: NewLink & { libraryId: string }) => LinkAnswer;
  'qx:shorts:share:cancel': () => { ok: boolean };
  'qx:shorts:share:list': () => OkAnswer<{ shares: ShareLink[] }>;
  'qx:shorts:share:update': (payload: LinkChange & { id: string }) => LinkAnswer;
  'qx:shorts:share:stop': (payload: { id: string }) => LinkAnswer;
  'qx:shorts:share:comments': (payload: { id: string }) => OkAnswer<{ comments: ShareComment[] }>;
  'qx:shorts:share:delete-comment': (payload: { id: string; commentId: string }) => OkAnswer;
  'qx:shorts:share:read': (payload: { id: string }) => OkAnswer;
}

export interface SharePushes {
  'qx:shorts:share:progress': { libraryId: string; percent: number };
}
