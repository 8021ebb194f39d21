export const RELEASE_CHANNELS = ['stable', 'beta'] as const;

/** The address of the update feed. Beta versions have their own folder beside the stable one. */
export const applyReleaseChannel = (feedUrl: string, releaseChannel: string) =>
  releaseChannel === 'beta' && feedUrl ? `${feedUrl.replace(/\/$/, '')}-beta` : feedUrl;
