import { failed } from '#shared/answer.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import {
  isTranslateRequest,
  TRANSLATION_LANGUAGES,
  type TranslateLine,
  type TranslateRequest,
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
const isLike =
  ({ language, lines }: TranslateRequest) =>
  (earlier: unknown) => {
    const { language: other, lines: sent } = earlier as TranslateRequest;
    return other === language && sent.some(({ text }) => lines.some((line) => line.text === text));
  };

/** Returns the lines of an earlier request that these leave to others. They may belong to another clip. */
const leftBy = (lines: readonly TranslateLine[]) => (earlier: unknown) => {
  const { language, lines: sent } = earlier as TranslateRequest;
  const left = sent.filter(({ text }) => !lines.some((line) => line.text === text));
  return left.length > 0 ? { language, lines: left } : null;
};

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
  /**
   * Translates lines. The answer may lack some of them. `used` are the earlier requests whose answers have been read. What
   * they lack is ordered, or the same answers would be read for ever.
   */
  async function translate(request: unknown, used: readonly unknown[] = []): Promise<TranslateAnswer> {
    if (!isTranslateRequest(request)) return { ok: false };
    const { language } = request;
    const lines = request.lines.map(bare);
    const isLikeThis = isLike({ language, lines });
    const call = {
      path: '/api/translate',
      json: { language, lines },
      bearer: 'required',
      timeoutMs: TIMEOUT_MS,
      place: { language, lines },
      leftAt: leftBy(lines),
      isSamePlace: (place: unknown) => isLikeThis(place) && !used.some((each) => same(each, place)),
    } as const;
    let answer = await server.call(call);
    // The server is still translating. This waits for the same answer and orders no other one.
    if (answer.kind === 'unanswered' && answer.timedOut)
      answer = await server.call({ ...call, onlyOpen: true });
    if (answer.kind === 'no-space') return failed('space');
    if (answer.kind !== 'ok') return { ok: false };
    const { earlierPlace } = answer;
    if (!earlierPlace) {
      const answered = answeredLines(answer.body, lines);
      return answered.length > 0 ? { ok: true, lines: answered } : { ok: false };
    }

    // Only the lines that were changed since are new.
    const sent = (earlierPlace as TranslateRequest).lines;
    const known = new Map(
      answeredLines(answer.body, sent).map(({ id, text }) => [
        sent.find((line) => line.id === id)!.text,
        text,
      ]),
    );
    const found = lines.flatMap(({ id, text }) => (known.has(text) ? { id, text: known.get(text)! } : []));
    const changed = lines.filter(({ text }) => !known.has(text));
    const rest = await translate({ language, lines: changed }, [...used, earlierPlace]);
    return found.length > 0 ? { ok: true, lines: [...found, ...(rest.ok ? rest.lines : [])] } : rest;
  }

  return {
    translate: (request: unknown) => translate(request),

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
