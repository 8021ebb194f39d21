/**
 * A link's sermon is transcribed as soon as its sound is there, as the job of the project that the page will make of
 * the video. So the transcript waits for that project, however long the picture takes.
 */
import type { AskerEvent } from '#bridge/contract.ts';
import type { DownloadedSound, HearSound } from '#projects/downloads/early-hearing.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { TranscribeJobs } from '#transcribe/transcribe-jobs.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';

const MAX_PROMPT = 2000;

/** Null for a download that names no project. The transcription jobs clean section, title and entries themselves. */
function churchAudioStart({ request, audioPath, duration }: DownloadedSound) {
  const { projectId, transcribeSection: section, entries } = asRecord(request.church) ?? {};
  if (!isValidId(projectId)) return null;
  const { prompt, title } = request;
  return {
    videoPath: audioPath,
    section,
    projectId,
    // The server hears no other language.
    language: 'ko',
    prompt: typeof prompt === 'string' ? prompt.slice(0, MAX_PROMPT) : undefined,
    title,
    entries,
    durationSeconds: duration,
  };
}

interface AudioStartServices extends Pick<ChurchDeps, 'probeVideo'> {
  /** The page's own way to a transcription, with its consent gate. */
  start(asker: AskerEvent, body: Record<string, unknown>): Promise<{ ok: boolean }>;
  jobs: Pick<TranscribeJobs, 'adopt' | 'cancel'>;
  dropHeld(projectId: string): Promise<unknown>;
}

export function startFromAudio({ start, jobs, dropHeld, probeVideo }: AudioStartServices): HearSound {
  return async (sound) => {
    const body = churchAudioStart(sound);
    if (!body) return null;
    const { projectId } = body;
    const done = start(sound.asker, body).catch(() => null);
    return {
      done,
      async adopt(videoPath) {
        if (!videoPath) {
          jobs.cancel(projectId);
          return false;
        }
        const info = await probeVideo(videoPath).catch(() => null);
        await jobs.adopt(projectId, sound.audioPath, { videoPath, durationSeconds: info?.durationSeconds });
        return true;
      },
      drop() {
        jobs.cancel(projectId);
        // There will be no project to take it.
        void done.then(() => dropHeld(projectId)).catch(() => {});
      },
    };
  };
}
