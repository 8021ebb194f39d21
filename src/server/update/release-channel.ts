export const RELEASE_CHANNELS = ['stable', 'beta'] as const;

/** Beta builds read a folder of their own, beside the stable one. */
export const applyReleaseChannel = (feedUrl: string, releaseChannel: string) =>
  releaseChannel === 'beta' && feedUrl ? `${feedUrl.replace(/\/$/, '')}-beta` : feedUrl;
