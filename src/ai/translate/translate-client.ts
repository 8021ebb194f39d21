import { failed } from '#shared/answer.ts';
import { asRecord, listOf } from '#shared/record.ts';
import {
  isTranslateRequest,
  TRANSLATION_LANGUAGES,
  type TranslateLine,
  type TranslationLanguage,
} from '#shared/translation.ts';
import type { AiServer } from '../ai-server.ts';
import type { OfferedLanguages, TranslateAnswer } from './requests.ts';

const TIMEOUT_MS = 65_000;
const LANGUAGES_KEEP = { keepMs: 300_000, failKeepMs: 30_000 };
const SPEECH_LANGUAGES = [...new Set<TranslationLanguage>(['ko', ...TRANSLATION_LANGUAGES])];

const knownOf = (told: unknown, known: readonly TranslationLanguage[]) =>
  Array.isArray(told) ? known.filter((language) => told.includes(language)) : null;

const bare = ({ id, text }: TranslateLine) => ({ id, text });

/** Returns the usable lines of an answer. A translation may be longer than what can be sent. */
function answeredLines(body: unknown, sent: readonly TranslateLine[]): TranslateLine[] {
  const lines = asRecord(body)?.lines;
  const ids = new Set<unknown>(sent.map(({ id }) => id));
  return listOf(lines).flatMap((line) => {
    const { id, text } = asRecord(line) ?? {};
    return typeof id === 'string' && ids.has(id) && typeof text === 'string' && text ? { id, text } : [];
  });
}

export type TranslateClient = ReturnType<typeof createTranslateClient>;

export function createTranslateClient(server: AiServer) {
  return {
    /** Translates lines. The answer may lack some of them. */
    async translate(request: unknown): Promise<TranslateAnswer> {
      if (!isTranslateRequest(request)) return { ok: false };
      const { language } = request;
      const lines = request.lines.map(bare);
      const call = {
        path: '/api/translate',
        json: { language, lines },
        bearer: 'required',
        timeoutMs: TIMEOUT_MS,
      } as const;
      let answer = await server.call(call);
      // The server is still translating. This waits for the same answer and orders no other one.
      if (answer.kind === 'unanswered' && answer.timedOut)
        answer = await server.call({ ...call, onlyOpen: true });
      if (answer.kind === 'no-space') return failed('space');
      const answered = answer.kind === 'ok' ? answeredLines(answer.body, lines) : [];
      return answered.length > 0 ? { ok: true, lines: answered } : { ok: false };
    },

    async languages(): Promise<OfferedLanguages> {
      const health = await server.health(LANGUAGES_KEEP);
      return {
        translate: knownOf(health?.translate, TRANSLATION_LANGUAGES),
        tts: knownOf(health?.ttsLanguages, SPEECH_LANGUAGES),
        ...(health?.ttsStyle === true && { ttsStyle: true }),
      };
    },
  };
}
