/** Whose video a downloaded source is, for its credit. Only what is known is there. */
import { asRecord } from '#shared/record.ts';

export interface YouTubeOrigin {
  channelName?: string;
  originalTitle?: string;
  license?: 'cc-by' | 'standard';
}

const MAX_CHARS = 120;
/** These licences carry conditions of their own, so they don't count as plain attribution. */
const CC_VARIANT = /share[ -]?alike|non[ -]?commercial|no[ -]?deriv/;

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, MAX_CHARS) : '';
}

function isAttribution(license: string): boolean {
  const name = license.toLowerCase();
  return license === 'cc-by' || (name.includes('creative commons attribution') && !CC_VARIANT.test(name));
}

/**
 * `info` is what the site told of the video. `fresh`: it was read just now. The site names no licence for its standard
 * one, while a stored record without a licence is only old.
 */
export function youtubeOrigin(info: unknown, { fresh = false } = {}): YouTubeOrigin {
  const record = asRecord(info);
  const channelName = textOf(record?.channel) || textOf(record?.uploader);
  const originalTitle = textOf(record?.title);
  const license = typeof record?.license === 'string' ? record.license : '';
  const isStandard = license === 'standard' || (record !== null && fresh);
  return {
    ...(channelName && { channelName }),
    ...(originalTitle && { originalTitle }),
    ...(isAttribution(license) ? { license: 'cc-by' } : isStandard && { license: 'standard' }),
  };
}
