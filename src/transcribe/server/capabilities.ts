/*
 * Keeps one lookup in memory, bound to the access token it was made with. Its promise goes to
 * everyone who asks until it is 10 seconds old, and each answer sets the flag that isCutOff reads.
 */
import type { OwnServer } from '#server/own-server.ts';
import { asRecord } from '#shared/record.ts';
import type { ServerTranscriber, TranscribeCapabilities } from '../types.ts';

export const TRANSCRIBE_PATH = '/api/transcribe';
const TIMEOUT_MS = 5000;
const REUSE_MS = 10_000;

/** Asks the server whether it transcribes for this user, and with which engine. Refusals are cached like answers. */
export function createCapabilities(
  ownServer: OwnServer,
): Required<Pick<ServerTranscriber, 'capabilities' | 'isCutOff'>> {
  let isCutOff = false;
  let last: { token: string; answer: Promise<TranscribeCapabilities | null>; endedAt: number } | null = null;

  const ask = async (token: string): Promise<TranscribeCapabilities | null> => {
    const answer = await ownServer.call({ path: TRANSCRIBE_PATH, bearer: { token }, timeoutMs: TIMEOUT_MS });
    // Other failures also give null below, but they leave this flag false.
    isCutOff = answer.kind === 'unanswered' || answer.kind === 'never-sent';
    if (answer.kind !== 'ok') return null;
    const { model, version, engine } = asRecord(answer.body) ?? {};
    if (typeof model !== 'string' || typeof version !== 'string') return null;
    return { model, version, ...(engine === 'scribe' && { engine }) };
  };

  const capabilities = async () => {
    const token = await ownServer.accessToken();
    if (!token) return null;
    if (last?.token !== token || performance.now() - last.endedAt >= REUSE_MS) {
      // An infinite end time makes the age negative while the call runs, so callers in the
      // meantime share it. The 10 seconds count from the answer, not from the question.
      const asked = { token, answer: ask(token), endedAt: Number.POSITIVE_INFINITY };
      void asked.answer.then(() => {
        asked.endedAt = performance.now();
      });
      last = asked;
    }
    return last.answer;
  };
  return { capabilities, isCutOff: () => isCutOff };
}
