import type { FailCode } from '#shared/fail-codes.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import type { Quality } from './downloads/formats.ts';
import type { QxVideoFile } from './sources/video-file.ts';

interface FailedDownload {
  ok: false;
  reason: string;
  /** Why the download failed. Absent when the user stopped it. */
  code?: FailCode;
}

/** The facts about a link that are known before the download. */
export type PeekAnswer =
  /** The video is already in the source library. */
  | { ok: true; cached: true; title: string; channel: string }
  | {
      ok: true;
      cached: false;
      title: string;
      channel: string;
      durationSeconds: number | null;
      /** The thumbnail as a data address. */
      thumbnail: string | null;
    }
  | FailedDownload;

export type DownloadAnswer = { file: QxVideoFile } | FailedDownload;

export interface DownloadRequests {
  'qx:shorts:youtube:peek': (payload: { url: string }) => PeekAnswer;
  /** Downloads a YouTube video. `language` and `prompt` are for the transcription, which starts during the download. */
  'qx:shorts:download-youtube-video': (payload: {
    url: string;
    language?: string;
    prompt?: string;
    title?: string;
    section?: TranscribeSection;
    /** The quality. Only the church edition gets more than 720 lines. */
    quality?: Quality;
    /** The church edition downloads the whole video, and transcribes its sermon as a job of this project. */
    church?: { projectId: string; transcribeSection?: TranscribeSection; entries?: readonly object[] };
  }) => DownloadAnswer;
  'qx:shorts:download-drive-video': (payload: { url: string }) => DownloadAnswer;
}
