import type { ServerTranscriber } from '../types.ts';

const SERVER_LANGUAGES: readonly unknown[] = ['', 'ko', 'auto'];

/** Whether a request's speech would go to the server. Only then is the user asked for a consent. */
export function transcribeReady(
  cloud: ServerTranscriber | undefined,
  hasEarly: (videoPath: string) => boolean,
) {
  return async ({ videoPath, provider, language }: Record<string, unknown>): Promise<boolean> => {
    // A hearing that began by itself only goes on.
    if (typeof videoPath === 'string' && hasEarly(videoPath)) return false;
    if (!cloud || provider === 'whisper' || !SERVER_LANGUAGES.includes(language ?? '')) return false;
    return (await cloud.capabilities()) !== null;
  };
}

/** The transcriber as the controller gets it: without its owner's consent, speech is heard on this machine. */
export function adultOnlyCloud(
  cloud: ServerTranscriber,
  isConfirmed: () => Promise<boolean>,
): ServerTranscriber {
  return {
    ...cloud,
    async capabilities() {
      // The server first: a dead one is known after seconds, a dead account service only after a minute.
      const capabilities = await cloud.capabilities();
      return capabilities && (await isConfirmed()) ? capabilities : null;
    },
  };
}
