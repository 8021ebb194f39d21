// Converts Korean text to the keys that type it, so that a search finds a word while its last syllable is still
// incomplete.

const FIRST_SYLLABLE = 0xac00;
const LAST_SYLLABLE = 0xd7a3;
const INITIALS = [...'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ'];
const VOWELS = 'ㅏ ㅐ ㅑ ㅒ ㅓ ㅔ ㅕ ㅖ ㅗ ㅗㅏ ㅗㅐ ㅗㅣ ㅛ ㅜ ㅜㅓ ㅜㅔ ㅜㅣ ㅠ ㅡ ㅡㅣ ㅣ'.split(' ');
const FINALS =
  ' ㄱ ㄲ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅆ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(
    ' ',
  );
/** The standard Korean keyboard layout. */
const KEYS = Object.fromEntries(
  [...'qwertyuiopasdfghjklzxcvbnm'].map((key, place) => [
    key,
    [...'ㅂㅈㄷㄱㅅㅛㅕㅑㅐㅔㅁㄴㅇㄹㅎㅗㅓㅏㅣㅋㅌㅊㅍㅠㅜㅡ'][place]!,
  ]),
);

const indexOf = (char: string) => {
  const code = char.charCodeAt(0);
  return code >= FIRST_SYLLABLE && code <= LAST_SYLLABLE ? code - FIRST_SYLLABLE : null;
};
const initialOf = (index: number) => INITIALS[Math.floor(index / 588)]!;

/** Splits syllables into letters: "난" and the beginning of "나누기" both become ㄴㅏㄴ. */
export function jamo(text: string): string {
  return [...text]
    .map((char) => {
      const index = indexOf(char);
      if (index === null) return char;
      return initialOf(index) + VOWELS[Math.floor((index % 588) / 28)]! + FINALS[index % 28]!;
    })
    .join('');
}

/** Converts text that was typed with the keyboard still set to Latin letters. */
export function jamoOfKeys(text: string): string {
  return [...text].map((char) => KEYS[char] ?? char).join('');
}

export const isInitials = (text: string) => /^[ㄱ-ㅎ]+$/.test(text);

export function initialsOf(text: string): string {
  return [...text]
    .map((char) => {
      const index = indexOf(char);
      return index === null ? char : initialOf(index);
    })
    .join('');
}
