/** Posts and accounts on the social platforms, as core and page both read them. */
import { SOCIAL_PLATFORM_KEYS, type SocialPlatform } from './limits.ts';

export const PLATFORM_NAMES: Readonly<Record<SocialPlatform, string>> = {
  youtube: 'YouTube',
  instagram: 'Instagram',
  tiktok: 'TikTok',
  facebook: 'Facebook',
  threads: 'Threads',
  bluesky: 'Bluesky',
};

export const isSocialPlatform = (value: unknown): value is SocialPlatform =>
  SOCIAL_PLATFORM_KEYS.includes(value as SocialPlatform);

export const PRIVACIES = ['public', 'unlisted', 'private'] as const;
export type Privacy = (typeof PRIVACIES)[number];
export const isPrivacy = (value: unknown): value is Privacy => PRIVACIES.includes(value as Privacy);

/** What the own server takes for one post. */
export const POST_LIMITS = { title: 100, description: 5000, tags: 15, tag: 30 } as const;
export const MAX_UPLOAD_BYTES = 512 * 1024 * 1024;

/** The server takes no time that is closer than this, and edits no job that is. */
export const SCHEDULE_LEAD_MS = 60_000;

export interface SocialAccount {
  id: string;
  platform: SocialPlatform;
  displayName?: string;
  expiresAt?: string | null;
}

/** One publish job of the own server. It passes through the core unchanged. */
export interface SocialJob {
  id: string;
  platform: SocialPlatform;
  accountId?: string;
  status: 'queued' | 'uploading' | 'done' | 'failed' | 'canceled';
  /** Up to three parts, joined by colons. */
  errorCode?: string | null;
  /** Older servers don't say. Ask `maybePostedJob`, never this flag. */
  maybePosted?: boolean;
  resultUrl?: string | null;
  /** The platform holds the video already, and shows it at `scheduledAt`. */
  preUploaded?: boolean;
  scheduledAt?: string | null;
  nextRunAt?: string | null;
  title?: string;
  description?: string;
  tags?: string[];
  createdAt?: string;
  updatedAt?: string;
}

export interface PostTexts {
  title: string;
  description: string;
  tags: string[];
}

export interface PublishPayload extends PostTexts {
  privacy: Privacy;
  /** The platform's own settings, which the server checks. */
  options?: Record<string, unknown>;
  /** Without it the post goes out at once. */
  scheduledAt?: string;
}

export interface PublishRequest extends PublishPayload {
  filePath: string;
  platform: SocialPlatform;
  accountId: string;
}

export interface PublishFailure {
  ok: false;
  /** Of the consent gate, or of a repeat. */
  reason?: string;
  /** Why the server refused a repeat. */
  code?: string;
  /** Absent when the upload failed: then the server has made nothing. */
  step?: 'publish';
  /** 0 when no answer came. */
  status?: number;
  aborted?: true;
  unreached?: true;
  /** The video may be posted although no job came back. Never send it again. */
  uncertain?: true;
  notStored?: true;
}

export type PublishAnswer = { ok: true; job: SocialJob } | PublishFailure;

/** The server holds the same lists. */
const MAYBE_POSTED_CODES = [
  'yt_id',
  'tt_init:net',
  'tt_publish_id',
  'upload',
  'internal',
  'sending',
  'stale',
];
const OLD_ROW_MAYBE_POSTED = /^(tt_call|fb_finish)(:|$)|_status(:|$)|^(ig|th|fb)_net$|^(ig|th)_publish$/;

/** Whether a job that failed may have put its video on the platform all the same. */
export function maybePostedJob({ errorCode, maybePosted }: Pick<SocialJob, 'errorCode' | 'maybePosted'>) {
  const code = typeof errorCode === 'string' ? errorCode : '';
  if (maybePosted === true || MAYBE_POSTED_CODES.includes(code) || code.startsWith('yt_put:')) return true;
  return typeof maybePosted !== 'boolean' && OLD_ROW_MAYBE_POSTED.test(code);
}
