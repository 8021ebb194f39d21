const FIRST = 0xac00;
const VOWELS = 21;
const FINALS = 28;

/** Unicode's indexes of a syllable's letters. A `final` of 0 means that there is no final consonant. */
interface Syllable {
  initial: number;
  vowel: number;
  final: number;
}

export function splitSyllable(letter = ''): Syllable | null {
  if (!/^[가-힣]$/.test(letter)) return null;
  const at = letter.charCodeAt(0) - FIRST;
  return {
    initial: Math.floor(at / (VOWELS * FINALS)),
    vowel: Math.floor(at / FINALS) % VOWELS,
    final: at % FINALS,
  };
}

export const joinSyllable = ({ initial, vowel, final }: Syllable) =>
  String.fromCharCode(FIRST + (initial * VOWELS + vowel) * FINALS + final);

export const FINAL = {
  ㄱ: 1,
  ㄴ: 4,
  ㄶ: 6,
  ㄷ: 7,
  ㄹ: 8,
  ㅁ: 16,
  ㅂ: 17,
  ㅄ: 18,
  ㅅ: 19,
  ㅆ: 20,
  ㅎ: 27,
} as const;
export const VOWEL = { ㅏ: 0, ㅑ: 2, ㅓ: 4, ㅕ: 6, ㅗ: 8, ㅣ: 20 } as const;
