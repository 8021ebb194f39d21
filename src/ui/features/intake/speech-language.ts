import { listOf, oneOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { TRANSCRIBE_LANGUAGES, type TranscribeLanguage } from '#transcribe/types.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const KEY = 'speech-language';
const VIDEOS_KEY = 'video-languages';
const MOST_VIDEOS = 300;

interface VideoLanguage {
  fingerprint: string;
  language: TranscribeLanguage;
}

const cleanVideos = listOf(
  recordOf<VideoLanguage>(
    { fingerprint: text(1), language: oneOf(TRANSCRIBE_LANGUAGES) },
    { required: ['fingerprint', 'language'] },
  ),
);
const readVideos = () => cleanVideos(readKept(VIDEOS_KEY)) ?? [];

export function readSpeechLanguage(): TranscribeLanguage {
  const stored = localStorage.getItem(KEY);
  return isMemberOf(TRANSCRIBE_LANGUAGES, stored) ? stored : 'ko';
}

export const rememberSpeechLanguage = (language: TranscribeLanguage) => localStorage.setItem(KEY, language);

/** Returns the language in which a video was heard before, whatever was chosen for others since then. */
export function languageOfVideo(fingerprint: string | undefined): TranscribeLanguage {
  const known = readVideos().find((video) => video.fingerprint === fingerprint);
  return known?.language ?? readSpeechLanguage();
}

export function noteVideoLanguage(fingerprint: string, language: TranscribeLanguage): void {
  const others = readVideos().filter((video) => video.fingerprint !== fingerprint);
  writeKept(VIDEOS_KEY, [{ fingerprint, language }, ...others].slice(0, MOST_VIDEOS));
}
