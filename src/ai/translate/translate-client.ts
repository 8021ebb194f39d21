import {
  isTranslateRequest,
  isTranslateResponse,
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

export type TranslateClient = ReturnType<typeof createTranslateClient>;

export function createTranslateClient(server: AiServer) {
  return {
    /** Translates lines. One invalid line in the answer makes all of it invalid. */
    async translate(request: unknown): Promise<TranslateAnswer> {
      if (!isTranslateRequest(request)) return { ok: false };
      const { language, lines } = request;
      const answer = await server.call({
        path: '/api/translate',
        json: { language, lines: lines.map(bare) },
        bearer: 'required',
        timeoutMs: TIMEOUT_MS,
      });
      if (answer.kind !== 'ok' || !isTranslateResponse(answer.body)) return { ok: false };
      const sent = new Set(lines.map(({ id }) => id));
      return { ok: true, lines: answer.body.lines.filter(({ id }) => sent.has(id)).map(bare) };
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
