// What core and page agree on about automatic drafts.

/** Drafts for an account in a local day, over all its channels. */
export const AUTO_DAY_MAX = 3;
export const AUTO_CLIPS = 3;
export const AUTO_MIN_SECONDS = 60;
export const AUTO_MAX_SECONDS = 3 * 3600;
/** Posts that an account may schedule from drafts in a local day. */
export const DAY_MAX = 3;

export const NOTIFY_READY = '자동 초안이 준비됐어요';
export const NOTIFY_FAILED = '자동 초안을 못 만들었어요';

/** Why a video was not drafted. */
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
