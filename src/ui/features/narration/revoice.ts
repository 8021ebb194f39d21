// Changes the clip's speech to another voice or language. The result replaces the source's sound.
import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { dubLinesLeftOut } from '#editing/translation/dub-lines.ts';
import { MAX_VOICE_SPANS } from '#shared/ai-kinds.ts';
import { same } from '#shared/project/checks/fields.ts';
import { clipSpeed } from '#shared/project/project-types.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import { putOver } from './arriving-voices.ts';
import { NARRATION_TEXTS, REVOICE_TEXTS as TEXTS } from './ko-narration.ts';
import { type LatestClip, latestClip, translatedClip } from './narration-actions.ts';
import { failure, type Job, manner, runJob } from './narration-store.ts';
import { filmOf, linesInFilm } from './recorded-voice.ts';

/** The job's clip with its final word times, which move cuts. A voice fits only the cuts for which it was ordered. */
async function settledClip(job: Job): Promise<LatestClip | null> {
  const { projectId, clip } = job;
  if (timing.pendingFor(projectId, clip.id)) {
    job.tell({ text: MAKE_TEXTS.waiting });
    await timing.settled(projectId, [clip.id]);
    job.tell(null);
  }
  return latestClip(job);
}

/** `besides` is the path of a voice that the user wants another one for. */
export const changeVoice = (voiceId: string, besides?: string): Promise<void> =>
  runJob('change', 'change', async (job) => {
    const now = await settledClip(job);
    if (!now) return failure(NARRATION_TEXTS.clipGone);
    const film = await filmOf(now.project, now.clip);
    if (!film) return failure(TEXTS.unread);
    const request = {
      step: 'change',
      voiceId,
      projectId: job.projectId,
      spans: film.spans
        .slice(0, MAX_VOICE_SPANS)
        .map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd })),
      speed: clipSpeed(now.clip),
      ...(besides && { besides }),
    } as const;
    return putOver(job, now, request, film, { makeAnother: (heard) => changeVoice(voiceId, heard) });
  });

export const dubClip = (option: string, besides?: string): Promise<void> =>
  runJob('dub', 'dub', async (job) => {
    const { lang, voice } = manner.get();
    const before = await settledClip(job);
    if (!before) return failure(NARRATION_TEXTS.clipGone);
    const now = await translatedClip({ ...job, clip: before.clip }, lang);
    if (!('clip' in now)) return now;
    const { project, clip } = now;
    // Lines that were added meanwhile have no translation.
    if (!same(chosenCuts(before.project, before.clip), chosenCuts(project, clip)))
      return failure(TEXTS.cutsChanged);
    const film = await filmOf(project, clip);
    if (!film) return failure(TEXTS.unread);
    const wish = { step: 'dub', option, voiceId: voice, lang, ...linesInFilm(clip, film, lang) } as const;
    const makeAnother = (heard: string) => dubClip(option, heard);
    const leftOut = dubLinesLeftOut(clip, lang);
    return putOver(job, now, { ...wish, ...(besides && { besides }) }, film, { leftOut, makeAnother });
  });
