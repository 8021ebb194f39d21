import type { OkAnswer } from '#shared/answer.ts';

export type MyStat =
  | { jobId: string; state: 'ok'; views: number; likes: number | null; publishedAt: string | null }
  | { jobId: string; state: 'gone' | 'unknown' };

export interface MyStatsView {
  /** False when the stored figures can't be read. */
  ok: boolean;
  signedIn: boolean;
  fetchedAt: string | null;
  /** The server returned older figures. */
  stale: boolean;
  /** The figures by job id. */
  items: Record<string, MyStat>;
  /** The posts on YouTube, newest first. */
  rows: { jobId: string; title: string; at: string }[];
  /** The number of older posts that aren't listed. */
  more: number;
  ledgerBroken?: true;
}

export type RefreshAnswer = OkAnswer<{ empty?: true; recent?: true; fetchedAt?: string; stale?: boolean }>;

export interface MyStatsRequests {
  'qx:shorts:my-stats:get': () => MyStatsView;
  'qx:shorts:my-stats:refresh': () => RefreshAnswer;
}
