import { isMemberOf } from '#shared/project/project-types.ts';
import type { Variables } from '#shared/variables.ts';
import { TRANSCRIBE_LANGUAGES, type TranscribeLanguage } from '../types.ts';

const MAX_TITLE = 300;

/** Returns null for an unknown language key. The caller then uses its default. */
export function normalizeLanguage(value: unknown): TranscribeLanguage | null {
  const key = typeof value === 'string' ? value.trim().toLowerCase() : null;
  return isMemberOf(TRANSCRIBE_LANGUAGES, key) ? key : null;
}

export function cleanTitle(value: unknown): string {
  return typeof value === 'string' ? value.trim().slice(0, MAX_TITLE) : '';
}

/** Whether speech may be sent to the server. Users can switch this off to keep everything on their machine. */
export function fastTranscribeOn(env: Variables): boolean {
  return !['whisper', 'local'].includes(env.QX_TRANSCRIBE_PROVIDER?.trim().toLowerCase() ?? '');
}

/** The server only transcribes Korean, so "auto" becomes Korean when the server is available. */
export function cloudStartLanguage(
  language: TranscribeLanguage,
  provider: 'whisper' | undefined,
  serverAvailable: boolean,
): TranscribeLanguage {
  return language === 'auto' && provider !== 'whisper' && serverAvailable ? 'ko' : language;
}
