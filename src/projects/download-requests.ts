import type { FailCode } from '#shared/fail-codes.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import type { Quality } from './downloads/formats.ts';
import type { QxVideoFile } from './sources/video-file.ts';

interface FailedDownload {
  ok: false;
  reason: string;
  /** Absent when the user stopped it. */
  code?: FailCode;
}

/** What is known of a link before anything is downloaded. */
export type PeekAnswer =
  /** The video is in the source library already. */
  | { ok: true; cached: true; title: string; channel: string }
  | {
      ok: true;
      cached: false;
      title: string;
      channel: string;
      durationSeconds: number | null;
      /** A data address. */
      thumbnail: string | null;
    }
  | FailedDownload;

export type DownloadAnswer = { file: QxVideoFile } | FailedDownload;

export interface DownloadRequests {
  'qx:shorts:youtube:peek': (payload: { url: string }) => PeekAnswer;
  /** `language` and `prompt` are for the speech that is written down while the video still downloads. */
  'qx:shorts:download-youtube-video': (payload: {
    url: string;
    language?: string;
    prompt?: string;
    title?: string;
    section?: TranscribeSection;
    /** Only the church edition gets more than 720 lines. */
    quality?: Quality;
    /** The church edition downloads the whole video, and transcribes its sermon as this project's job. */
    church?: { projectId: string; transcribeSection?: TranscribeSection; entries?: readonly object[] };
  }) => DownloadAnswer;
  'qx:shorts:download-drive-video': (payload: { url: string }) => DownloadAnswer;
}
