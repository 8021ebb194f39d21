import { isMemberOf } from '#shared/project/project-types.ts';
import { TRANSCRIBE_LANGUAGES, type TranscribeLanguage } from '#transcribe/types.ts';

const KEY = 'speech-language';

export function readSpeechLanguage(storage: Pick<Storage, 'getItem'>): TranscribeLanguage {
  try {
    const stored = storage.getItem(KEY);
    return isMemberOf(TRANSCRIBE_LANGUAGES, stored) ? stored : 'ko';
  } catch {
    return 'ko';
  }
}

export function rememberSpeechLanguage(
  storage: Pick<Storage, 'setItem'>,
  language: TranscribeLanguage,
): void {
  try {
    storage.setItem(KEY, language);
  } catch {
    // If storing fails, the user chooses again next time.
  }
}
