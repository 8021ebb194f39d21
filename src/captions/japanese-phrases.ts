/**
 * Japanese has no spaces. A phrase ends with a mark, a particle or an ending in hiragana, and the next one mostly begins
 * with another script: 会社を / 辞めて / 気づいた / お金の / 話. Stems such as 使い in 使い方 end no phrase.
 */
const PHRASE_START =
  /(?<=[、。！？…」』），；：])(?![、。！？…」』），；：])|(?<=[をはがにでとものへやてただるうくすずむんなばかさ]|から|たら|より|たり|[しなた]い)(?=[おご]?\p{Script=Han}|[\p{Script=Katakana}A-Za-z\d「『（])/u;

/** The phrases of a Japanese text, or the whole text where none ends. */
export const japanesePhrases = (text: string): string[] => text.split(PHRASE_START);

const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
export const isUnspaced = (text: string): boolean => UNSPACED.test(text);

let segmenter: Intl.Segmenter | undefined;

/** The words of a text in a language without spaces. Marks stay with the word that they belong to. */
export function unspacedWords(text: string): string[] {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' });
  const words: string[] = [];
  for (const { segment, isWordLike } of segmenter.segment(text)) {
    const last = words.at(-1);
    const isPart =
      last !== undefined &&
      (/[\p{Ps}\p{Pi}]$/u.test(last) || !(isWordLike || /^[\p{Ps}\p{Pi}]/u.test(segment)));
    if (isPart) words[words.length - 1] += segment;
    else words.push(segment);
  }
  return words;
}
