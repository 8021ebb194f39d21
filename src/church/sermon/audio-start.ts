/**
 * Transcribes the sermon behind a link as soon as its sound is downloaded. The job belongs to the project that the page
 * will create for the video, so the transcript waits for that project, however long the picture takes.
 */
import type { AskerEvent } from '#bridge/contract.ts';
import type { DownloadedSound, HearSound } from '#projects/downloads/early-hearing.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { TranscribeJobs } from '#transcribe/transcribe-jobs.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';

const MAX_PROMPT = 2000;

/** The server only transcribes Korean. With "auto" it is told that the user chose no language. */
const SERVER_LANGUAGES: readonly unknown[] = ['ko', 'auto'];

/**
 * Returns null for a download without a project, or in a language that the server doesn't transcribe. Section, title and
 * entries are checked later by the transcription jobs.
 */
function churchAudioStart({ request, audioPath, duration }: DownloadedSound) {
  const { projectId, transcribeSection: section, entries } = asRecord(request.church) ?? {};
  const { prompt, title, language = 'ko' } = request;
  if (!isValidId(projectId) || !SERVER_LANGUAGES.includes(language)) return null;
  return {
    videoPath: audioPath,
    section,
    projectId,
    // The project's own request only finds what was heard in the same language.
    language,
    prompt: typeof prompt === 'string' ? prompt.slice(0, MAX_PROMPT) : undefined,
    title,
    entries,
    durationSeconds: duration,
  };
}

interface AudioStartServices extends Pick<ChurchDeps, 'probeVideo'> {
  /** Starts a transcription like the page does, including the consent gate. */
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
        // The download failed, so no project will use the transcript.
        void done.then(() => dropHeld(projectId)).catch(() => {});
      },
    };
  };
}
