/** Posts and accounts on the social platforms, shared by core and page. */

import { SOCIAL_PLATFORM_KEYS, type SocialPlatform } from './limits.ts';
import { textOf } from './record.ts';

export const PLATFORM_NAMES: Readonly<Record<SocialPlatform, string>> = {
  youtube: '유튜브',
  instagram: '인스타그램',
  tiktok: '틱톡',
  facebook: '페이스북',
  threads: '스레드',
  bluesky: '블루스카이',
};

export const isSocialPlatform = (value: unknown): value is SocialPlatform =>
  SOCIAL_PLATFORM_KEYS.includes(value as SocialPlatform);

export const PRIVACIES = ['public', 'unlisted', 'private'] as const;
export type Privacy = (typeof PRIVACIES)[number];
export const isPrivacy = (value: unknown): value is Privacy => PRIVACIES.includes(value as Privacy);

/** The server's limits for one post. */
export const POST_LIMITS = { title: 100, description: 5000, tags: 15, tag: 30 } as const;
export const MAX_UPLOAD_BYTES = 512 * 1024 * 1024;

/** The server accepts no publishing time closer than this, and no changes to a post that is due sooner. */
export const SCHEDULE_LEAD_MS = 60_000;

export interface SocialAccount {
  id: string;
  platform: SocialPlatform;
  displayName?: string;
  expiresAt?: string | null;
}

/** One publishing job of the server. The core passes it on unchanged. */
export interface SocialJob {
  id: string;
  platform: SocialPlatform;
  accountId?: string;
  status: 'queued' | 'uploading' | 'done' | 'failed' | 'canceled';
  /** An error code of up to three parts, joined by colons. */
  errorCode?: string | null;
  /** Absent on older servers. Use `maybePostedJob` instead of reading this field. */
  maybePosted?: boolean;
  resultUrl?: string | null;
  /** The platform already has the video, and publishes it at `scheduledAt`. */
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

export const postTextsOf = ({ title, description, tags }: Partial<PostTexts>) => ({
  title,
  description,
  tags,
});

export interface PublishPayload extends PostTexts {
  privacy: Privacy;
  /** Settings for the platform, which the server checks. */
  options?: Record<string, unknown>;
  /** The publishing time. Without it the video is published at once. */
  scheduledAt?: string;
}

export interface PublishRequest extends PublishPayload {
  filePath: string;
  platform: SocialPlatform;
  accountId: string;
}

export interface PublishFailure {
  ok: false;
  /** Why the consent gate or a repeated request refused the post. */
  reason?: string;
  /** The server's code for refusing a repeated request. */
  code?: string;
  /** Absent when the upload failed. In that case the server has created no job. */
  step?: 'publish';
  /** The HTTP status; 0 when no answer came. */
  status?: number;
  aborted?: true;
  unreached?: true;
  /** The video may have been published although no job came back. It must not be sent again. */
  uncertain?: true;
  notStored?: true;
}

export type PublishAnswer = { ok: true; job: SocialJob } | PublishFailure;

/** Error codes after which a video may still have been published. The server has the same list. */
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

/** Whether a failed job may have published its video all the same. */
export function maybePostedJob({ errorCode, maybePosted }: Pick<SocialJob, 'errorCode' | 'maybePosted'>) {
  const code = textOf(errorCode);
  if (maybePosted === true || MAYBE_POSTED_CODES.includes(code) || code.startsWith('yt_put:')) return true;
  return typeof maybePosted !== 'boolean' && OLD_ROW_MAYBE_POSTED.test(code);
}
