import type { ProjectStore } from '#projects/project-store.ts';
import { isTranscript } from '#shared/project/checks/project-normalize.ts';
import { asRecord } from '#shared/record.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { FilmSpeech } from '#transcribe/server/film-speech.ts';

interface NoteSpeechServices {
  /** Null where speech is heard on this computer, which costs nothing. */
  noteFilm(): ((path: string, speech: FilmSpeech) => Promise<void>) | null;
  loadProject: ProjectStore['load'];
  captionExportOffsetSeconds(payload: RenderPayload): Promise<number>;
}

export type NoteSpeech = (
  path: string,
  payload: RenderPayload,
  result: Pick<RenderResult, 'renderedSegments' | 'durationSeconds'>,
  meta: unknown,
) => Promise<void>;

/**
 * Lets a finished film be brought in as a video without paying for its speech again. That is only possible if nobody else
 * than the source speaks in it.
 */
export function createNoteSpeech({
  noteFilm,
  loadProject,
  captionExportOffsetSeconds,
}: NoteSpeechServices): NoteSpeech {
  return async (path, payload, { renderedSegments: cuts, durationSeconds }, meta) => {
    const { sourceVolume, narration, introVideo, endingVideo } = payload;
    const note = noteFilm();
    if (!note || sourceVolume === 0 || narration || introVideo || endingVideo) return;
    const loaded = await loadProject({ id: asRecord(meta)?.projectId });
    const { transcript, source } = (loaded.ok && asRecord(loaded.project)) || {};
    // Where only a part of the source was heard, nobody knows what is said in the rest.
    if (!isTranscript(transcript) || asRecord(source)?.sectionInFile) return;
    const joined = cuts.reduce((sum, cut) => sum + cut.durationSeconds, 0);
    await note(path, {
      transcript,
      cuts,
      startsAt: await captionExportOffsetSeconds(payload),
      speed: joined / durationSeconds,
    });
  };
}
