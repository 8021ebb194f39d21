/** The choices that TikTok requires from the user before a post. None of them has a default. */
import { asRecord } from '#shared/record.ts';

const TIKTOK_PRIVACIES = [
  'PUBLIC_TO_EVERYONE',
  'MUTUAL_FOLLOW_FRIENDS',
  'FOLLOWER_OF_CREATOR',
  'SELF_ONLY',
] as const;
const MAX_NAME = 60;

export type TikTokPrivacy = (typeof TIKTOK_PRIVACIES)[number];

export interface CreatorInfo {
  nickname: string;
  username: string;
  privacyOptions: TikTokPrivacy[];
  commentDisabled: boolean;
  duetDisabled: boolean;
  stitchDisabled: boolean;
  canPost: boolean;
  reviewed: boolean;
  maxSeconds: number | null;
}

export type CreatorState = { kind: 'ok'; info: CreatorInfo } | { kind: 'loading' | 'failed' | 'reconnect' };

export type TikTokOptions = {
  tiktokPrivacy?: TikTokPrivacy;
  allowComment?: boolean;
  allowDuet?: boolean;
  allowStitch?: boolean;
  brandOrganic?: boolean;
  brandedContent?: boolean;
  /** Sends the video to the account's inbox as a draft instead of publishing it. */
  tiktokInbox?: boolean;
};

export type TikTokBlock = `tiktok-${'loading' | 'privacy' | 'branded-unreviewed' | 'disclosure'}`;

export function cleanCreatorInfo(value: unknown): CreatorInfo | null {
  const told = asRecord(value) ?? {};
  const { privacyOptions: offered, maxSeconds } = told;
  const privacyOptions = TIKTOK_PRIVACIES.filter(
    (level) => Array.isArray(offered) && offered.includes(level),
  );
  if (privacyOptions.length === 0) return null;
  const nameOf = (name: unknown) => (typeof name === 'string' ? name.trim().slice(0, MAX_NAME) : '');
  return {
    nickname: nameOf(told.nickname),
    username: nameOf(told.username),
    privacyOptions,
    commentDisabled: told.commentDisabled === true,
    duetDisabled: told.duetDisabled === true,
    stitchDisabled: told.stitchDisabled === true,
    canPost: told.canPost === true,
    reviewed: told.reviewed === true,
    maxSeconds:
      Number.isFinite(maxSeconds) && Number(maxSeconds) >= 1 ? Math.floor(Number(maxSeconds)) : null,
  };
}

interface Review {
  /** Whether the required choices are shown. */
  audit: boolean;
  state: CreatorState | null;
  options: TikTokOptions;
  /** Whether the user declares commercial content. */
  disclose: boolean;
}

export function tiktokAuditBlock({ audit, state, options, disclose }: Review): TikTokBlock | null {
  if (!audit || options.tiktokInbox) return null;
  if (!state || state.kind === 'loading') return 'tiktok-loading';
  if (state.kind !== 'ok') return 'tiktok-privacy';
  if (!state.info.reviewed && options.brandedContent) return 'tiktok-branded-unreviewed';
  if (!state.info.privacyOptions.some((level) => level === options.tiktokPrivacy)) return 'tiktok-privacy';
  return disclose && !options.brandOrganic && !options.brandedContent ? 'tiktok-disclosure' : null;
}

/** The user's choices without those that the account doesn't allow. */
export function allowedOptions(options: TikTokOptions, info: CreatorInfo): TikTokOptions {
  const allowed = { ...options };
  if (!info.privacyOptions.some((level) => level === options.tiktokPrivacy)) delete allowed.tiktokPrivacy;
  if (info.commentDisabled) delete allowed.allowComment;
  if (info.duetDisabled) delete allowed.allowDuet;
  if (info.stitchDisabled) delete allowed.allowStitch;
  return allowed;
}
