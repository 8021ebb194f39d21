import type { ServerTranscriber } from '../types.ts';

const SERVER_LANGUAGES: readonly unknown[] = ['', 'ko', 'auto'];

/** Whether the speech of a request would go to the server. The user is only asked for consent in that case. */
export function transcribeReady(
  cloud: ServerTranscriber | undefined,
  hasEarly: (videoPath: string) => boolean,
) {
  return async ({ videoPath, provider, language }: Record<string, unknown>): Promise<boolean> => {
    // A run that began during the download just continues and needs no new consent.
    if (typeof videoPath === 'string' && hasEarly(videoPath)) return false;
    if (!cloud || provider === 'whisper' || !SERVER_LANGUAGES.includes(language ?? '')) return false;
    return (await cloud.capabilities()) !== null;
  };
}

/**
 * Limits the server's transcriber to users who gave their consent. Without it, speech is transcribed on this machine.
 */
export function adultOnlyCloud(
  cloud: ServerTranscriber,
  isConfirmed: () => Promise<boolean>,
): ServerTranscriber {
  return {
    ...cloud,
    async capabilities() {
      // The server is asked first, because its failure shows after seconds, while a dead account service takes a
      // minute.
      const capabilities = await cloud.capabilities();
      return capabilities && (await isConfirmed()) ? capabilities : null;
    },
  };
}
