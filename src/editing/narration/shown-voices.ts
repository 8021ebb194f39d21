import { type TtsVoice, VOICE_TIERS } from '#shared/speech.ts';

const SHORT_LIST = 12;

/** Shortens a long list of voices to a few of each grade. The best grade comes first, and genders alternate. */
export function pickShownVoices(voices: readonly TtsVoice[], perGrade: number): TtsVoice[] {
  if (new Set(voices.map(({ tier }) => tier)).size < 2) return voices.slice(0, SHORT_LIST);
  return VOICE_TIERS.flatMap((grade) => {
    const graded = voices.filter(({ tier }) => tier === grade);
    const genders = [...new Set(graded.map(({ gender }) => gender))];
    const groups = genders.map((own) => graded.filter(({ gender }) => gender === own));
    const turns = graded.flatMap((_, turn) => groups.flatMap((group) => group[turn] ?? []));
    return turns.slice(0, perGrade);
  });
}
