import type { OkAnswer } from '#shared/answer.ts';
import type { TranslateLine, TranslateRequest, TranslationLanguage } from '#shared/translation.ts';

/** The languages that the server offers. A list is null when the server didn't report it. */
export interface OfferedLanguages {
  translate: TranslationLanguage[] | null;
  /** The languages for speech, Korean first. */
  tts: TranslationLanguage[] | null;
  ttsStyle?: true;
}

/** A failed answer has a reason only when the consent check refuses it or the disk is full. */
export type TranslateAnswer = OkAnswer<{ lines: TranslateLine[] }>;

export interface TranslateRequests {
  'qx:shorts:translate': (request: TranslateRequest) => TranslateAnswer;
  'qx:shorts:translate:languages': () => OfferedLanguages;
}
