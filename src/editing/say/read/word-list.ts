// Makes patterns from lists of words, so that the vocabulary of typed requests can be read and changed word by word.

const PART = /<(\d+)>/g;
/** Conditions on the text around a word aren't part of its length, and `[여이]` is a single letter. */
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
  const entries = String.raw({ raw }, ...parts.map((_, at) => `<${at}>`))
    .split(/,\s+|\n/)
    .map((entry) => plainGroups(entry.trim()))
    .filter(Boolean)
    .sort((one, other) => lengthOf(other) - lengthOf(one));
  const isEnglish = (entry: string) => /[a-z]/i.test(entry.replace(/\\./g, '')) && !/[가-힣]/.test(entry);
  const korean = entries.filter((entry) => !isEnglish(entry)).map((entry) => entry.replaceAll(' ', '\\s*'));
  const english = entries.filter(isEnglish).join('|');
  const source = [...korean, ...(english ? [`(?<![a-z])(?:${english})(?![a-z])`] : [])].join('|');
  return new RegExp(
    source.replace(PART, (_, at) => `(?:${parts[at]!.source})`),
    'gi',
  );
}

/** Matches patterns one after the other, as they stand in the template. Here a space is a space. */
export const phrase = ({ raw }: TemplateStringsArray, ...parts: RegExp[]) =>
  new RegExp(String.raw({ raw: raw.map(plainGroups) }, ...parts.map(({ source }) => `(?:${source})`)), 'gi');

/** Matches what any of the patterns matches. */
export const anyOf = (...patterns: RegExp[]) =>
  new RegExp(patterns.map(({ source }) => source).join('|'), 'gi');
