// Finds names in a video's title and passes them to the speech engine. Otherwise a name that occurs often would be
// spelled differently in each chunk. Only words that are clearly names are used.
import {
  TITLE_MODEL_CONTEXT,
  TITLE_MODEL_LEAD,
  TITLE_PREDICATE_END,
  TITLE_SHORT_MODEL_NOT_NEXT,
  TITLE_SHORT_MODEL_PERIOD,
  TITLE_STOP_WORDS,
} from './title-words.ts';

const TITLE_MAX_CHARS = 300;
const TITLE_MAX_TERMS = 50;
const TERM_MAX_CHARS = 50;
/** The server accepts at most this many terms in one prompt. */
const KEYTERM_MAX = 100;
const KEYTERM_MAX_WORDS = 5;
const PROMPT_MAX = 2000;

// ── Reading a title ─────────────────────────────────────────────────────────────────────────────────────

const MEDIA_ENDING =
  /\.(?:mp4|mov|m4v|mkv|webm|avi|wmv|flv|3gp|mts|m2ts|mpg|mpeg|mp3|m4a|wav|aac|ogg|opus|flac)$/i;
const HANGUL_BLOCKS = /[\u1100-\u11ff\u3130-\u318f\uac00-\ud7af]/;
/**
 * Matches a dash between spaces, a full stop that isn't inside a number, other punctuation, and single Korean letters,
 * which are often written for laughter.
 */
const SEPARATOR = /(?<=\s)-(?=\s)|(?<!\d)\.|\.(?!\d)|[^\p{L}\p{M}\p{N}\s.&-]|[\u3131-\u318e]/u;

function normalizeTitle(title: string): string {
  const plain = [...title.slice(0, TITLE_MAX_CHARS).normalize('NFC')]
    // Full-width and styled letters become plain ones. Korean text is left alone, because its letters would merge with
    // their neighbours.
    .map((character) => (HANGUL_BLOCKS.test(character) ? character : character.normalize('NFKC')))
    .join('');
  return plain.replace(MEDIA_ENDING, '');
}

const partsOf = (title: string): string[][] =>
  title.split(SEPARATOR).map((part) =>
    part
      .split(/\s+/)
      .map((word) => word.replace(/^[.&-]+|[.&-]+$/g, ''))
      .filter((word) => word !== ''),
  );

// ── Which words are names ───────────────────────────────────────────────────────────────────────────────

const LATIN = '\\p{Script=Latin}';
const pattern = (source: string) => new RegExp(source.replaceAll('LATIN', LATIN), 'iu');

const EPISODE_MARKS = [
  /시즌/,
  pattern('(?<!LATIN)(?:seasons?|episodes?)(?!LATIN)'),
  pattern('(?<!LATIN)ep\\.?\\s*\\d'),
  /\d(?:화|회|회차|편|부|부작)(?![가-힣])/,
  pattern('(?<![LATIN\\d])s\\d+\\s*e\\d+(?![LATIN\\d])'),
];
const SEASON_NUMBER = pattern('(?<![LATIN\\d])s\\d+(?![LATIN\\d])');
const EPISODE_NUMBER = pattern('(?<![LATIN\\d])e\\d+(?![LATIN\\d])');

function titleEpisodic(title: string): boolean {
  return (
    EPISODE_MARKS.some((mark) => mark.test(title)) ||
    (SEASON_NUMBER.test(title) && EPISODE_NUMBER.test(title))
  );
}

/** Words that mark a working file, in whose name "S2" is a state and no model. */
const VERSION_WORD = pattern(
  'final|draft|(?<!LATIN)(?:ver|version|rev|revision|edit|edited)(?!LATIN)|버전|최종|수정|편집본|완성본|초안|사본',
);
const MODEL_NAME = /^[SEV][1-9]\d{0,2}$/;
const SHORT_MODEL = /^[A-Z][1-9]$/;

const titleModelOk = (title: string) =>
  !titleEpisodic(title) && !title.includes('_') && !VERSION_WORD.test(title);

const isIn = (words: ReadonlySet<string>, word: string | undefined) =>
  word !== undefined && words.has(word.toLowerCase());

/** Whether a letter with a digit, such as "S2", stands beside the name of a product. */
function titleShortModelContext(words: readonly string[], index: number): boolean {
  const next = words[index + 1];
  if (isIn(TITLE_SHORT_MODEL_PERIOD, words[index]) || isIn(TITLE_SHORT_MODEL_NOT_NEXT, next)) return false;
  return isIn(TITLE_MODEL_CONTEXT, words[index - 1]) || isIn(TITLE_MODEL_CONTEXT, next);
}

/** Whole words that aren't names, whatever characters they consist of. */
const NAMELESS = [
  // Numbers with a unit or a particle, such as ages, prices and lengths.
  /^(?:\d+[가-힣]{1,4})+$/,
  /^제\d+[가-힣]{1,2}$/,
  /^\d+(?:p|fps|k|hz|kbps|mbps|bit)$/i,
  /^(?:한|두|세|네|다섯|여섯|일곱|여덟|아홉|열|첫)(?:번째|번|가지|개|명|살|시간|분|주|달|해)$/,
  // Episodes and versions.
  /^(?:ep|e|part|pt|vol|no|s|season|episode|ch|chapter|v|ver)\.?\d+(?:\.\d+)*$/i,
  /^s\d+e\d+$/i,
  /^시즌\d*$/,
  /^(?:진짜|찐|최|진|완전)*최종(?:본|판)?\d*$/,
  /^(?:final)+\d*$/i,
  // Texts that cameras and programs write into names: file numbers, codecs and checksums.
  /^[a-z]{0,5}\d{4,}$/i,
  /^(?:[hx]26[2-6]|hevc|av1)$/i,
  /^(?=.*\d)[\da-f-]{8,}$/i,
];
const HANGUL = /\p{Script=Hangul}/gu;
const LETTER = /\p{L}/u;

interface AllowedModels {
  models: boolean;
  shortModels: boolean;
}

function titleWordUsable(word: string, { models, shortModels }: AllowedModels): boolean {
  if (models && (MODEL_NAME.test(word) || (shortModels && SHORT_MODEL.test(word)))) return true;
  if (/[^\p{Script=Hangul}\p{Script=Latin}\d.&-]/u.test(word) || !LETTER.test(word)) return false;
  const hangul = word.match(HANGUL)?.length ?? 0;
  const isLongEnough = hangul > 0 ? hangul >= 2 : word.length >= 3;
  return (
    isLongEnough &&
    !word.split('-').some((part) => isIn(TITLE_STOP_WORDS, part)) &&
    (word.match(/\d/g)?.length ?? 0) < 5 &&
    !NAMELESS.some((shape) => shape.test(word)) &&
    !(hangul > 0 && TITLE_PREDICATE_END.some((ending) => word.endsWith(ending)))
  );
}

// ── Terms ───────────────────────────────────────────────────────────────────────────────────────────────

const ANY_MODEL = /(?<![\p{L}\p{N}])(?:[SEV][1-9]\d{0,2}|[A-Z][1-9])(?![\p{L}\p{N}])/gu;

/** Returns the names in a title. The same title always gives the same result. */
export function titleKeyterms(title: string): string[] {
  const normalized = normalizeTitle(title);
  // A title that consists only of a model number says nothing about the video's subject.
  if (!LETTER.test(normalized.replace(ANY_MODEL, ''))) return [];
  const models = titleModelOk(normalized);
  const terms = partsOf(normalized).flatMap((words) => {
    const names = words.filter((word, index) =>
      titleWordUsable(word, {
        models: models && !isIn(TITLE_MODEL_LEAD, words[index - 1]),
        shortModels: titleShortModelContext(words, index),
      }),
    );
    const isPhrase = names.length === words.length && (words.length === 2 || words.length === 3);
    return isPhrase ? [words.join(' '), ...names] : names;
  });
  return [...new Set(terms)].filter((term) => term.length <= TERM_MAX_CHARS).slice(0, TITLE_MAX_TERMS);
}

/** Returns the terms that the server will use from a prompt, counted by its rules. */
export function serverKeyterms(prompt: string): string[] {
  const terms = prompt
    .split(',')
    .map((item) => item.trim().replace(/\s+/g, ' '))
    .filter(
      (term) =>
        term !== '' &&
        term.length <= TERM_MAX_CHARS &&
        term.split(' ').length <= KEYTERM_MAX_WORDS &&
        !/[<>{}[\]\\]/.test(term),
    );
  return [...new Set(terms)].slice(0, KEYTERM_MAX);
}

export const promptWithTitle = (prompt: string, title = ''): string =>
  promptWithTerms(prompt, titleKeyterms(title));

/** Adds terms to the user's own, up to the server's limit. */
export function promptWithTerms(prompt: string, terms: readonly string[]): string {
  const taken = new Set(serverKeyterms(prompt));
  let text = prompt;
  for (const term of terms) {
    if (taken.has(term)) continue;
    const longer = text.trim() ? `${text}, ${term}` : term;
    if (taken.size >= KEYTERM_MAX || longer.length > PROMPT_MAX) break;
    text = longer;
    taken.add(term);
  }
  return text;
}
