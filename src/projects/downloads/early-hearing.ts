/** The sound of a download is there long before its picture, so its speech can be written down meanwhile. */
import type { AskerEvent } from '#bridge/contract.ts';
import type { TranscribeController } from '#transcribe/transcribe-controller.ts';

const MAX_CHARS = { language: 16, prompt: 2000, title: 300 };

export interface DownloadedSound {
  audioPath: string;
  /** Of the whole video, in seconds. */
  duration: number | null;
  /** The download's request as the page sent it: nothing in it has been checked. */
  request: Readonly<Record<string, unknown>>;
  asker: AskerEvent;
}

export interface Hearing {
  /** The sound's file stays until this has settled. */
  done: Promise<{ ok: boolean } | null>;
  /** The video is in the library; null when it was made of another sound. Answers whether the hearing is now its. */
  adopt(videoPath: string | null): boolean | Promise<boolean>;
  /** The download failed or was stopped. */
  drop(): void;
}

/** Null when no hearing begins. */
export type HearSound = (sound: DownloadedSound) => Promise<Hearing | null>;

export type EarlyRuns = Pick<TranscribeController, 'startEarly' | 'adoptEarly' | 'dropEarly'>;

/** The transcription that the video's project asks for later takes this one over. */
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
