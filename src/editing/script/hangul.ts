// Korean text as the keys it is typed with, so that a search finds a word while its last syllable is still growing.

const FIRST_SYLLABLE = 0xac00;
const LAST_SYLLABLE = 0xd7a3;
const INITIALS = [...'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ'];
const VOWELS = 'ㅏ ㅐ ㅑ ㅒ ㅓ ㅔ ㅕ ㅖ ㅗ ㅗㅏ ㅗㅐ ㅗㅣ ㅛ ㅜ ㅜㅓ ㅜㅔ ㅜㅣ ㅠ ㅡ ㅡㅣ ㅣ'.split(' ');
const FINALS =
  ' ㄱ ㄲ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅆ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(
    ' ',
  );
/** Both hands of the standard keyboard. */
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

/** "난" and the beginning of "나누기" come out alike: ㄴㅏㄴ. */
export function jamo(text: string): string {
  return [...text]
    .map((char) => {
      const index = indexOf(char);
      if (index === null) return char;
      return initialOf(index) + VOWELS[Math.floor((index % 588) / 28)]! + FINALS[index % 28]!;
    })
    .join('');
}

/** What was meant by text that was typed with the keyboard still on Latin letters. */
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
