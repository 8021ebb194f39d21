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
import { sayTheSame } from '../copy/said-before.ts';
import type { OfferedLanguages, TranslateAnswer } from './requests.ts';

const TIMEOUT_MS = 65_000;
const LANGUAGES_KEEP = { keepMs: 300_000, failKeepMs: 30_000 };
const SPEECH_LANGUAGES = [...new Set<TranslationLanguage>(['ko', ...TRANSLATION_LANGUAGES])];

const knownOf = (told: unknown, known: readonly TranslationLanguage[]) =>
  Array.isArray(told) ? known.filter((language) => told.includes(language)) : null;

/** Earlier versions stored only the lines that were sent. */
interface TranslatePlace extends TranslateRequest {
  /** Everything that was to be translated, in its order. Some of it was known already. */
  around?: readonly string[];
}

const bare = ({ id, text }: TranslateLine) => ({ id, text });
const textsOf = (lines: readonly TranslateLine[]) => lines.map(({ text }) => text);
const isLike =
  ({ language, lines }: TranslateRequest) =>
  (earlier: unknown) => {
    const { language: other, lines: sent } = earlier as TranslateRequest;
    return other === language && sent.some(({ text }) => lines.some((line) => line.text === text));
  };

/** Returns the lines of an earlier request that these leave to others. They may belong to another clip. */
const leftBy = (lines: readonly TranslateLine[]) => (earlier: unknown) => {
  const place = earlier as TranslatePlace;
  const left = place.lines.filter(({ text }) => !lines.some((line) => line.text === text));
  return left.length > 0 ? { ...place, lines: left } : null;
};

/** Whether both texts have this line beside another one that they share. */
const isBesideSame = (line: string, one: readonly string[], other: readonly string[]) =>
  one.some((each, at) => {
    const isSame = (step: number) => (again: string, place: number) =>
      again === line && one[at + step] !== undefined && one[at + step] === other[place + step];
    return each === line && (other.some(isSame(-1)) || other.some(isSame(1)));
  });

const wordsOf = (lines: readonly string[]) => lines.join(' ').split(/\s+/);

/**
 * A line of this length means the same in every video. A shorter one, such as "네", can be translated in many ways, so it is
 * the same only beside the same line, or when nearly all else is the same, too, as in a corrected film.
 */
const CLEAR_CHARS = 15;

/** Returns the translated lines of an earlier request that these say again. */
const saidAgainIn =
  ({ language, lines, around = textsOf(lines) }: TranslatePlace) =>
  (earlier: unknown, answer: unknown) => {
    const { language: other, lines: sent, around: then = textsOf(sent) } = earlier as TranslatePlace;
    if (other !== language) return null;
    const wanted = new Set(textsOf(lines));
    const translated = new Set(answeredLines(answer, sent).map(({ id }) => id));
    const shared = sent.filter(({ id, text }) => translated.has(id) && wanted.has(text));
    if (shared.length === 0) return null;
    const isAllSame = sayTheSame(wordsOf(around), wordsOf(then));
    const isSaid = ({ text }: TranslateLine) =>
      isAllSame || text.length >= CLEAR_CHARS || isBesideSame(text, around, then);
    const said = shared.filter(isSaid);
    return said.length > 0 ? { language, lines: said } : null;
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
   * they lack is ordered, or the same answers would be read for ever. `all` are the texts of the first request.
   */
  async function translate(
    request: unknown,
    used: readonly unknown[] = [],
    all?: readonly string[],
  ): Promise<TranslateAnswer> {
    if (!isTranslateRequest(request)) return { ok: false };
    const { language, wantsOthers } = request;
    const lines = request.lines.map(bare);
    const isLikeThis = isLike({ language, lines });
    const place = { language, lines, around: all ?? textsOf(lines) };
    const call = {
      path: '/api/translate',
      json: { language, lines },
      bearer: 'required',
      timeoutMs: TIMEOUT_MS,
      place,
      leftAt: leftBy(lines),
      isSamePlace: (other: unknown) => isLikeThis(other) && !used.some((each) => same(each, other)),
      saidIn: wantsOthers ? undefined : saidAgainIn(place),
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
    const left = { language, wantsOthers, lines: changed };
    const rest = await translate(left, [...used, earlierPlace], place.around);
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
