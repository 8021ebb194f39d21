/** Starts transcribing a download as soon as its sound has arrived, which is long before its picture. */
import type { AskerEvent } from '#bridge/contract.ts';
import type { TranscribeController } from '#transcribe/transcribe-controller.ts';

const MAX_CHARS = { language: 16, prompt: 2000, title: 300 };

export interface DownloadedSound {
  audioPath: string;
  /** The length of the whole video in seconds. */
  duration: number | null;
  /** The download request as the page sent it, unchecked. */
  request: Readonly<Record<string, unknown>>;
  asker: AskerEvent;
}

export interface Hearing {
  /** Settles when the transcription has ended. The sound file must exist until then. */
  done: Promise<{ ok: boolean } | null>;
  /**
   * Connects the transcription to the finished video. `videoPath` is null when the video has another sound. Returns
   * whether the transcription now belongs to the video.
   */
  adopt(videoPath: string | null): boolean | Promise<boolean>;
  /** Cancels the transcription, because the download failed or was stopped. */
  drop(): void;
}

/** Starts transcribing a sound file. Null when no transcription is started. */
export type HearSound = (sound: DownloadedSound) => Promise<Hearing | null>;

export type EarlyRuns = Pick<TranscribeController, 'startEarly' | 'adoptEarly' | 'dropEarly'>;

/** Starts a transcription during the download. When the video's project asks for one later, it gets this one. */
export function hearEarly({ startEarly, adoptEarly, dropEarly }: EarlyRuns): HearSound {
  return async ({ audioPath, request }) => {
    const textOf = (field: keyof typeof MAX_CHARS) => {
      const value = request[field];
      return (typeof value === 'string' && value.trim().slice(0, MAX_CHARS[field])) || undefined;
    };
    const run = await startEarly({
      audioPath,
      prompt: textOf('prompt'),
      title: textOf('title'),
      language: textOf('language'),
    });
    if (!run) return null;
    const { ticket, done } = run;
    const drop = () => void dropEarly(ticket);
    return {
      done,
      drop,
      adopt(videoPath) {
        if (videoPath) return adoptEarly({ ticket, videoPath });
        drop();
        return false;
      },
    };
  };
}
