// The rules for automatic drafts that core and page share.

/** The most drafts of an account in a local day, for all channels together. */
export const AUTO_DAY_MAX = 3;
export const AUTO_CLIPS = 3;
export const AUTO_MIN_SECONDS = 60;
export const AUTO_MAX_SECONDS = 3 * 3600;
/** The most posts that an account may schedule from drafts in a local day. */
export const DAY_MAX = 3;

export const NOTIFY_READY = '자동 초안이 준비됐어요';
export const NOTIFY_FAILED = '자동 초안을 못 만들었어요';

/** Why no draft was made of a video. */
export const REASONS = [
  'cap',
  'late',
  'consent',
  'stopped',
  'download',
  'transcribe',
  'recommend',
  'save',
  'length',
  'live',
  'login',
  'failed',
] as const;
export type DraftReason = (typeof REASONS)[number];

export const isDraftReason = (value: unknown): value is DraftReason => REASONS.includes(value as DraftReason);
