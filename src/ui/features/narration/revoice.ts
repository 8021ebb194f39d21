// Changes the clip's speech to another voice or language. The result replaces the source's sound.
import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { axisToSource, sourceToPlayed, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { dubLines, dubLinesLeftOut } from '#editing/translation/dub-lines.ts';
import { MAX_VOICE_SPANS } from '#shared/ai-kinds.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { same } from '#shared/project/checks/fields.ts';
import { type Clip, clipSpeed, roundSeconds } from '#shared/project/project-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import { putOver } from './arriving-voices.ts';
import { NARRATION_TEXTS, REVOICE_TEXTS as TEXTS } from './ko-narration.ts';
import { type LatestClip, latestClip, translatedClip } from './narration-actions.ts';
import { failure, type Job, manner, runJob } from './narration-store.ts';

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

/**
 * What the film plays of the source. Only the core knows this, because a film leaves out pauses and deleted lines. Null
 * when the source can't be read.
 */
async function filmOf({ project, clip }: LatestClip): Promise<StageTimeMap | null> {
  const payload = buildPayload(project, clip.id);
  const answer = payload && (await qxDesktop!.shorts.stage.captions(payload).catch(() => null));
  return answer?.timeMap ?? null;
}

/** Returns a function that converts times of the clip to those of its film. */
function timesInFilm(clip: Clip, { spans, ids, playbackSpeed }: StageTimeMap) {
  const axis = timelineAxis(clip, 'output');
  return (seconds: PlayedSeconds): PlayedSeconds => {
    const { sourceSeconds, segmentId } = axisToSource(axis, seconds);
    // A stretch of the source may play in two cuts.
    const own = spans.filter((_, at) => parentSegmentId(ids[at] ?? undefined) === segmentId);
    const [first] = own;
    const joined = first
      ? first.outputStart + sourceToPlayed(sourceSeconds, own)
      : sourceToPlayed(sourceSeconds, spans);
    return roundSeconds(joined / playbackSpeed);
  };
}

/** `besides` is the path of a voice that the user wants another one for. */
export const changeVoice = (voiceId: string, besides?: string): Promise<void> =>
  runJob('change', 'change', async (job) => {
    const now = await settledClip(job);
    if (!now) return failure(NARRATION_TEXTS.clipGone);
    const film = await filmOf(now);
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
    return putOver(job, now, request, { makeAnother: (heard) => changeVoice(voiceId, heard) });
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
    const film = await filmOf(now);
    if (!film) return failure(TEXTS.unread);
    const inFilm = timesInFilm(clip, film);
    const lines = dubLines(clip, lang).map(({ start, end, text }) => ({
      start: inFilm(start),
      end: inFilm(start) + end - start,
      text,
    }));
    const clipSeconds = roundSeconds(film.durationSeconds / film.playbackSpeed);
    const wish = { step: 'dub', option, clipSeconds, voiceId: voice, lang, lines } as const;
    const makeAnother = (heard: string) => dubClip(option, heard);
    const leftOut = dubLinesLeftOut(clip, lang);
    return putOver(job, now, { ...wish, ...(besides && { besides }) }, { leftOut, makeAnother });
  });
