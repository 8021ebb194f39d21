/** The author and licence of a downloaded video, for its credit. Unknown fields are absent. */
import { asRecord } from '#shared/record.ts';

export interface YouTubeOrigin {
  channelName?: string;
  originalTitle?: string;
  license?: 'cc-by' | 'standard';
}

const MAX_CHARS = 120;
/** Licences with additional conditions don't count as plain attribution. */
const CC_VARIANT = /share[ -]?alike|non[ -]?commercial|no[ -]?deriv/;

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, MAX_CHARS) : '';
}

function isAttribution(license: string): boolean {
  const name = license.toLowerCase();
  return license === 'cc-by' || (name.includes('creative commons attribution') && !CC_VARIANT.test(name));
}

/**
 * Reads author and licence from the site's facts. `fresh` means that they were read just now. Sites name no licence for
 * their standard one, so a missing licence is only certain in fresh facts.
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
