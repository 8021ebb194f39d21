import type { OkAnswer } from '#shared/answer.ts';
import type { TranslateLine, TranslateRequest, TranslationLanguage } from '#shared/translation.ts';

/** A list is null where the server did not say. */
export interface OfferedLanguages {
  translate: TranslationLanguage[] | null;
  /** The languages that are spoken, Korean first. */
  tts: TranslationLanguage[] | null;
  ttsStyle?: true;
}

/** Only the consent gate gives a reason. */
export type TranslateAnswer = OkAnswer<{ lines: TranslateLine[] }>;

export interface TranslateRequests {
  'qx:shorts:translate': (request: TranslateRequest) => TranslateAnswer;
  'qx:shorts:translate:languages': () => OfferedLanguages;
}
