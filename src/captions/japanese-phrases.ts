/**
 * Japanese has no spaces. A phrase ends with a particle or an ending in hiragana, and the next one mostly begins with
 * another script: 会社を / 辞めて / 気づいた / お金の / 話. Stems such as 使い in 使い方 end no phrase.
 */
const PHRASE_START =
  /(?<=[、。！？…」』）]|[をはがにでとものへやてただるうくすずむんなばかさ]|から|たら|より|たり|[しなた]い)(?=[おご]?\p{Script=Han}|[\p{Script=Katakana}A-Za-z\d「『（])/u;

/** The phrases of a Japanese text, or the whole text where none ends. */
export const japanesePhrases = (text: string): string[] => text.split(PHRASE_START);
