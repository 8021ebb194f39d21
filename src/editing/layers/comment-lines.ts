// Viewer comments that are made from a clip's own words. The same clip always gets the same ones.
import { seedFrom } from '#layers/effects/seeded-random.ts';
import { splitParticle } from '#shared/particles.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { COMMENT_LINES, COMMENT_TONES, type CommentTone, NICKNAMES, STOP_WORDS } from './ko-comments.ts';

export interface CommentItem {
  nick: string;
  text: string;
  likes: string;
}

const MAX_KEYWORDS = 6;
const MAX_COMMENT_CHARS = 32;
/** Number of lines of each tone from which a mixed set is chosen. */
const MIXED_FROM = 9;

// ── Keywords ────────────────────────────────────────────────────────────────────────────────────────────

const WORD = /^(?:[가-힣]+|[a-z]{2,}[가-힣]*)$/i;
/** Endings of Korean verbs and adjectives. */
const PREDICATE =
  /(?:니다|[어아해세예에네죠까게고데래나군]요|죠|[았었했겠였있없]\S*|[하되않같]는|[하한된는]다|[하되]면|해서|하게|하고|하기)$/;
/** These endings also occur in nouns of two syllables, such as 바다, 라면 and 순서, so they only count in longer words. */
const LONG_PREDICATE = /(?:[다요까면서게며]|는데|지만|려고|[하되]지|[지리우기드이]는|[적스러]인|[하되했]던)$/;
/** A noun of one syllable with its particle, or a verb of one syllable with its ending. */
const SHORT_STEM = /^.(?:[을를은는]|에서|에게|으로|처럼|까지|부터)$/;
/** Default names that the application gives to clips. */
const GIVEN_NAME = /^(?:새 ?)?(?:클립|쇼츠|장면|순위 영상|제목 없음)\s*\d*$/;

interface Candidate {
  word: string;
  /** True when a particle was taken off, which makes the word likely to be a noun. */
  cased: boolean;
}

const isPredicate = (word: string) => PREDICATE.test(word) || (word.length >= 3 && LONG_PREDICATE.test(word));

function keywordCandidate(given: string): Candidate | null {
  if (!WORD.test(given) || isPredicate(given) || SHORT_STEM.test(given) || STOP_WORDS.has(given)) return null;
  const { stem, particle } = splitParticle(given);
  const cased = particle !== '' && stem.length >= 2;
  const word = cased ? stem : given;
  const isRefused = STOP_WORDS.has(word.toLowerCase()) || isPredicate(word);
  return isRefused || word.length < 2 || word.length > 8 ? null : { word, cased };
}

/** Inside a sentence, a word with a capital letter is a name. */
function looseCandidate(given: string, startsSentence: boolean): Candidate | null {
  const candidate = keywordCandidate(given);
  return candidate && { ...candidate, cased: candidate.cased || (!startsSentence && /^[A-Z]/.test(given)) };
}

const wordsOf = (text: string) => text.normalize('NFC').match(/[\p{L}\p{N}]+/gu) ?? [];

/** Returns the best keywords first. With `strict`, a word from the captions must be said at least twice. */
export function clipKeywords(clip: Clip, strict: boolean): string[] {
  const met = new Map<string, { head: boolean; cased: boolean; count: number }>();
  const meet = (text: string, head: boolean) => {
    for (const [place, given] of wordsOf(text).entries()) {
      const candidate = strict ? keywordCandidate(given) : looseCandidate(given, place === 0);
      if (!candidate) continue;
      const facts = met.get(candidate.word) ?? { head, cased: false, count: 0 };
      met.set(candidate.word, facts);
      if (head) continue;
      facts.count += 1;
      facts.cased ||= candidate.cased;
    }
  };
  const { title } = clip.design;
  for (const text of [title?.line1, title?.line2, clip.title, clip.hook]) {
    if (text && !GIVEN_NAME.test(text.normalize('NFC').trim()))
      meet(text.replace(/\[.*?\]|\(.*?\)/g, ' '), true);
  }
  for (const { teaser, captions } of clip.segments) {
    for (const { text, excluded, hidden } of captions) if (!teaser && !excluded && !hidden) meet(text, false);
  }
  // 고양이 and 카메라는 lose a syllable of their noun as if it were a particle. 고양이가 and 카메라가 show the whole noun.
  for (const [word, short] of strict ? met : []) {
    const long = met.get(`${word}이`) ?? met.get(`${word}라`);
    if (!long) continue;
    long.head ||= short.head;
    long.cased ||= short.cased;
    long.count += short.count;
    met.delete(word);
  }
  return [...met]
    .filter(([, { head, cased, count }]) => head || (cased && (!strict || count >= 2)))
    .sort(([, one], [, other]) => Number(other.head) - Number(one.head) || other.count - one.count)
    .slice(0, MAX_KEYWORDS)
    .map(([word]) => word);
}

/** Returns the reliable keywords, or weaker ones when there are none. */
export function commentKeywords(clip: Clip): string[] {
  const sure = clipKeywords(clip, true);
  return sure.length > 0 ? sure : clipKeywords(clip, false);
}

// ── Lines ───────────────────────────────────────────────────────────────────────────────────────────────

const SLOT = /\{(?:(.)\/(.))?\}/;
const isPlain = (line: string) => !SLOT.test(line);
const PLAIN_LINES = COMMENT_TONES.flatMap((tone) => COMMENT_LINES[tone].filter(isPlain));

/** Latin words in l, m, n and ng end in a consonant when Koreans read them. */
const hasFinalConsonant = (word: string) => /(?:[\u11a8-\u11c2lmn]|ng)$/i.test(word.normalize('NFD'));

const filled = (line: string, keyword: string) =>
  line.replace(SLOT, (_, closed = '', open = '') => keyword + (hasFinalConsonant(keyword) ? closed : open));

const rotated = <Item>(items: readonly Item[], seed: number) =>
  items.map((_, place) => items[(seed + place) % items.length]!);

const seedOf = (clip: Clip, name: string) => Math.abs(seedFrom(`${clip.id}\0${name}`));

const itemsOf = (texts: readonly string[], seed: number): CommentItem[] =>
  texts.map((text, place) => ({ nick: NICKNAMES[(seed + place) % NICKNAMES.length]!, text, likes: '' }));

/** Returns comment texts of one tone, each with the keyword in it. */
function toneLines(clip: Clip, tone: CommentTone, count: number, keywords: readonly string[]) {
  const chosen = new Map<string, string | undefined>();
  const take = (text: string, keyword?: string) => {
    if (chosen.size < count && text.length <= MAX_COMMENT_CHARS) chosen.set(text, keyword);
  };
  const lines = rotated(COMMENT_LINES[tone], seedOf(clip, tone));
  for (let pass = 0; pass < Math.max(1, keywords.length); pass += 1) {
    for (const [place, line] of lines.entries()) {
      const keyword = keywords[(pass + place) % keywords.length];
      if (isPlain(line)) take(line);
      else if (keyword) take(filled(line, keyword), keyword);
    }
  }
  for (const line of PLAIN_LINES) take(line);
  return [...chosen].map(([text, keyword]) => ({ text, keyword }));
}

export function toneCommentLines(clip: Clip, tone: CommentTone, count: number): CommentItem[] {
  const texts = toneLines(clip, tone, count, commentKeywords(clip)).map(({ text }) => text);
  return itemsOf(texts, seedOf(clip, tone));
}

/** Returns comments whose tones alternate. No keyword comes twice in a row. */
export function mixedCommentLines(clip: Clip, count: number): CommentItem[] {
  const seed = seedOf(clip, 'mix');
  const keywords = commentKeywords(clip);
  const [first, ...others] = COMMENT_TONES;
  const pools = [first, ...rotated(others, seed)].map((tone) => toneLines(clip, tone, MIXED_FROM, keywords));
  const chosen: { text: string; keyword?: string }[] = [];
  const isNew = (text: string) => chosen.every((line) => line.text !== text);
  let turn = 0;
  const keywordLine = () => {
    for (const [step, pool] of rotated(pools, turn).entries()) {
      const line = pool.find(
        ({ text, keyword }) => keyword && keyword !== chosen.at(-1)?.keyword && isNew(text),
      );
      if (!line) continue;
      turn += step + 1;
      return line;
    }
    return null;
  };
  const plainLine = () => {
    const text = rotated(PLAIN_LINES, seed).find(isNew);
    return text ? { text } : null;
  };
  for (let place = 0; place < count; place += 1) {
    const isPlainFirst = keywords.length === 1 ? place % 2 === 1 : place % 3 === 2;
    const line = isPlainFirst ? (plainLine() ?? keywordLine()) : (keywordLine() ?? plainLine());
    if (!line) break;
    chosen.push(line);
  }
  return itemsOf(
    chosen.map(({ text }) => text),
    seed,
  );
}

export function isGeneratedComment(clip: Clip, text: string): boolean {
  const keywords = commentKeywords(clip);
  return Object.values(COMMENT_LINES)
    .flat()
    .some((line) => line === text || keywords.some((keyword) => filled(line, keyword) === text));
}
