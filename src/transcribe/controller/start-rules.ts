import { isMemberOf } from '#shared/project/project-types.ts';
import type { Variables } from '#shared/variables.ts';
import { TRANSCRIBE_LANGUAGES, type TranscribeLanguage } from '../types.ts';

const MAX_TITLE = 300;

/** Null for a value that is no language key; the caller then takes its default. */
export function normalizeLanguage(value: unknown): TranscribeLanguage | null {
  const key = typeof value === 'string' ? value.trim().toLowerCase() : null;
  return isMemberOf(TRANSCRIBE_LANGUAGES, key) ? key : null;
}

export function cleanTitle(value: unknown): string {
  return typeof value === 'string' ? value.trim().slice(0, MAX_TITLE) : '';
}

/** Whether speech may go to the server at all: a switch for those who keep everything on their machine. */
export function fastTranscribeOn(env: Variables): boolean {
  return !['whisper', 'local'].includes(env.QX_TRANSCRIBE_PROVIDER?.trim().toLowerCase() ?? '');
}

/** The server hears Korean only, so an open language becomes Korean where the server is at hand. */
export function cloudStartLanguage(
  language: TranscribeLanguage,
  provider: 'whisper' | undefined,
  serverAvailable: boolean,
): TranscribeLanguage {
  return language === 'auto' && provider !== 'whisper' && serverAvailable ? 'ko' : language;
}
