// Makes patterns from lists of words, so that the vocabulary of typed requests can be read and changed word by word.

const PART = /<(\d+)>/g;
/**
 * Returns the length of the text that an entry matches. Conditions on the surrounding text don't count, and `[여이]` is a
 * single letter.
 */
const lengthOf = (entry: string) =>
  entry.replace(/\(\?<?[=!](?:[^()]|\([^()]*\))*\)/g, '').replace(/\[[^\]]+\]/g, '.').length;
const plainGroups = (source: string) => source.replace(/(?<!\\)\((?!\?)/g, '(?:');

/**
 * Matches any word of a list whose entries are separated by commas or new lines:
 *
 *     words`잘라 내, 자르(는|던), 컷, cut( out| off)?, trim`
 *
 * Entries are regular expressions, in which brackets don't capture. In an entry with Korean letters a space matches any
 * white space or none, because people leave it out. An entry with only English letters matches whole words. Longer
 * entries are tried first, so their order in the list doesn't matter.
 */
export function words({ raw }: TemplateStringsArray, ...parts: RegExp[]): RegExp {
  const list = String.raw({ raw }, ...parts.map((_, at) => `<${at}>`)).split(/,\s+|\n/);
  const { source } = anyEntry(list.map((entry) => entry.trim()).filter(Boolean));
  return new RegExp(
    source.replace(PART, (_, at) => `(?:${parts[at]!.source})`),
    'gi',
  );
}

function anyEntry(list: string[]): RegExp {
  const entries = list.map(plainGroups).sort((one, other) => lengthOf(other) - lengthOf(one));
  const isEnglish = (entry: string) => /[a-z]/i.test(entry.replace(/\\./g, '')) && !/[가-힣]/.test(entry);
  const korean = entries.filter((entry) => !isEnglish(entry)).map((entry) => entry.replaceAll(' ', '\\s*'));
  const english = entries.filter(isEnglish).join('|');
  return new RegExp([...korean, ...(english ? [`(?<![a-z])(?:${english})(?![a-z])`] : [])].join('|'), 'gi');
}

/** Matches patterns in the order of the template. Unlike in `words`, a space matches only a space. */
export const phrase = ({ raw }: TemplateStringsArray, ...parts: RegExp[]) =>
  new RegExp(String.raw({ raw: raw.map(plainGroups) }, ...parts.map(({ source }) => `(?:${source})`)), 'gi');

/** Matches what any of the patterns matches. */
export const anyOf = (...patterns: RegExp[]) =>
  new RegExp(patterns.map(({ source }) => source).join('|'), 'gi');

const FINALS = { ㄴ: 4, ㄹ: 8, ㅁ: 16, ㅆ: 20 };
/** Adds a final consonant to the last syllable, which must have none: 키우 and ㄹ become 키울. */
const closed = (text: string, final: keyof typeof FINALS) =>
  text.slice(0, -1) + String.fromCharCode(text.charCodeAt(text.length - 1) + FINALS[final]);

/**
 * Matches the forms in which requests use a verb. Each entry has its stem and the form before 줘: 키우 키워 stands for 키우고,
 * 키워 줘, 키울게, 키움, 키운 다음 and 키웠으면.
 */
export function verbs({ raw }: TemplateStringsArray): RegExp {
  const forms = raw[0]!.split(', ').flatMap((entry) => {
    const [stem = '', spoken = ''] = entry.split(' ');
    // A single syllable such as 끔 also ends other words: 조끔.
    const noun = stem.length > 1 ? closed(stem, 'ㅁ') : `(?<![가-힣])${closed(stem, 'ㅁ')}`;
    const others = [`${closed(stem, 'ㄴ')} (다음|담|뒤|후)`, `${closed(spoken, 'ㅆ')}(으면|음 [좋하해함합])`];
    return [stem, spoken, closed(stem, 'ㄹ'), noun, ...others];
  });
  return anyEntry(forms);
}

/** All syllables without a final consonant, from 가 to 히. */
const OPEN = Array.from({ length: 399 }, (_, at) => String.fromCharCode('가'.charCodeAt(0) + at * 28));
const endingIn = (final: keyof typeof FINALS) =>
  new RegExp(`[${OPEN.map((syllable) => closed(syllable, final)).join('')}]`);
/** Matches any syllable that ends in ㅆ, as in 했다, 왔어 and 켰는데. */
export const PAST = endingIn('ㅆ');
/** Matches any syllable that ends in ㄹ, as in 할 거야 and 키울게. */
export const FUTURE = endingIn('ㄹ');
/** Matches any syllable that ends in ㄴ, as in 나온 장면 and 남은 데. */
export const SUCH = endingIn('ㄴ');
