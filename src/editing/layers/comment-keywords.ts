// Finds the nouns of a clip that generated comments can be about.
import { roleOf } from '#captions/korean-words.ts';
import { PARTICLES, splitParticle } from '#shared/particles.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { PICTURE_WORDS } from '../script/picture-words.ts';
import { COUNTING } from '../script/search-terms.ts';
import { STOP_WORDS } from './ko-comments.ts';

const MAX_KEYWORDS = 6;
const KEYWORD_CHARS = { least: 2, most: 8 };
const LATIN = /^([a-z]{2,})([가-힣]*)$/i;
/** Default names that the application gives to clips. */
const GIVEN_NAME = /^(?:새 ?)?(?:클립|쇼츠|장면|순위 영상|제목 없음)\s*\d*$/;
/** A verb that could be a noun with its particle: 배우는 and 새우는. */
const VERB = /우는$/;
/** Nouns never end in these letters, verbs before 을 do: 괜찮을, 했을, 내려놓을. */
const VERB_FINAL = /[\u11ac\u11ad\u11b4-\u11b6\u11bb\u11c2]$/;

const wordsOf = (text: string) => text.normalize('NFC').match(/[\p{L}\p{N}]+/gu) ?? [];

/** Finds the words that are the object of a sentence, as in 면접을. Only nouns can be, and no counted unit is one. */
function objectsOf(texts: readonly string[]): ReadonlySet<string> {
  const objects = new Set<string>();
  for (const words of texts.map(wordsOf)) {
    for (const [place, word] of words.entries()) {
      const before = words[place - 1] ?? '';
      const { stem } = splitParticle(word);
      if (/[을를]$/.test(word) && !COUNTING.test(before) && roleOf(word, before) === 'object')
        objects.add(stem);
    }
  }
  return objects;
}

function isKeyword(word: string): boolean {
  const { least, most } = KEYWORD_CHARS;
  return word.length >= least && word.length <= most && !STOP_WORDS.has(word.toLowerCase());
}

/** Returns the longest noun that the word is, or that it consists of together with a particle. */
function nounOf(word: string, objects: ReadonlySet<string>): string | undefined {
  if (!/^[가-힣]+$/.test(word) || VERB.test(word)) return undefined;
  const stems = ['', ...PARTICLES].flatMap((particle) =>
    word.endsWith(particle) ? word.slice(0, word.length - particle.length) : [],
  );
  return stems
    .filter((stem) => isKeyword(stem) && (PICTURE_WORDS.has(stem) || objects.has(stem)))
    .filter((stem) => !VERB_FINAL.test(stem.normalize('NFD')))
    .sort((one, other) => other.length - one.length)[0];
}

/** Returns the best keywords first. With `strict`, a word from the captions must be said at least twice. */
export function clipKeywords(clip: Clip, strict: boolean): string[] {
  const { title } = clip.design;
  const heads = [title?.line1, title?.line2, clip.title, clip.hook].flatMap((text) =>
    text && !GIVEN_NAME.test(text.normalize('NFC').trim()) ? text.replace(/\[.*?\]|\(.*?\)/g, ' ') : [],
  );
  const said = clip.segments.flatMap(({ teaser, captions }) =>
    captions.flatMap(({ text, excluded, hidden }) => (teaser || excluded || hidden ? [] : text)),
  );
  const objects = objectsOf([...heads, ...said]);

  const met = new Map<string, { head: boolean; count: number }>();
  const meet = (text: string, head: boolean) => {
    for (const [place, word] of wordsOf(text).entries()) {
      const [, latin] = LATIN.exec(word) ?? [];
      // Korean borrows nouns. In an English sentence, only a capital letter tells a name.
      const isName = /[가-힣]/.test(text) || (!strict && !head && place > 0 && /^[A-Z]/.test(word));
      const keyword = latin ? isName && isKeyword(latin) && latin : nounOf(word, objects);
      if (!keyword) continue;
      const facts = met.get(keyword) ?? { head, count: 0 };
      met.set(keyword, facts);
      if (!head) facts.count += 1;
    }
  };
  for (const text of heads) meet(text, true);
  for (const text of said) meet(text, false);
  return [...met]
    .filter(([, { head, count }]) => head || !strict || count >= 2)
    .sort(([, one], [, other]) => Number(other.head) - Number(one.head) || other.count - one.count)
    .slice(0, MAX_KEYWORDS)
    .map(([word]) => word);
}

/** Returns the reliable keywords, or weaker ones when there are none. */
export function commentKeywords(clip: Clip): string[] {
  const sure = clipKeywords(clip, true);
  return sure.length > 0 ? sure : clipKeywords(clip, false);
}
