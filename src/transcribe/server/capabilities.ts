import { withAppHeaders } from '#server/app-headers.ts';
import { asRecord } from '#shared/record.ts';
import type { ServerTranscriber, TranscribeCapabilities } from '../types.ts';

const TIMEOUT_MS = 5000;
const REUSE_MS = 10_000;

export interface ServerAccess {
  /** Of the server's transcription. Empty where there is no server. */
  url: string;
  /** Null while nobody is signed in. */
  getAccessToken: () => Promise<string | null>;
  fetchImpl: typeof fetch;
}

/** Asks the server whether it transcribes for this user, and with what. Refusals are remembered like answers. */
export function createCapabilities({
  url,
  getAccessToken,
  fetchImpl,
}: ServerAccess): ServerTranscriber['capabilities'] {
  let last: { token: string; answer: Promise<TranscribeCapabilities | null>; endedAt: number } | null = null;

  const ask = async (token: string): Promise<TranscribeCapabilities | null> => {
    const headers = { authorization: `Bearer ${token}` };
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    const response = await fetchImpl(url, withAppHeaders({ headers, signal }));
    const { model, version, engine } = asRecord(await response.json()) ?? {};
    if (!response.ok || typeof model !== 'string' || typeof version !== 'string') return null;
    return { model, version, ...(engine === 'scribe' && { engine }) };
  };

  return async () => {
    const token = url && (await getAccessToken().catch(() => null));
    if (!token) return null;
    if (last?.token !== token || performance.now() - last.endedAt >= REUSE_MS) {
      const asked = { token, answer: ask(token).catch(() => null), endedAt: Number.POSITIVE_INFINITY };
      void asked.answer.then(() => {
        asked.endedAt = performance.now();
      });
      last = asked;
    }
    return last.answer;
  };
}
