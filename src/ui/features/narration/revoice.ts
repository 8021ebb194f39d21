// Changes the clip's speech to another voice or language. The result replaces the source's sound.
import { axisToSource, sourceToPlayed, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { dubLines, dubLinesLeftOut } from '#editing/translation/dub-lines.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed } from '#shared/project/project-types.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { hasSameCuts, putOver } from './arriving-voices.ts';
import { outputSeconds } from './join-lines.ts';
import { REVOICE_TEXTS as TEXTS } from './ko-narration.ts';
import { translatedClip } from './narration-actions.ts';
import { failure, manner, runJob } from './narration-store.ts';

/** The parts of the open clip that remain in the export when it removes pauses. */
const trimmedSpans = ({ design: { silenceTrimMode = 'off' } }: Clip) =>
  silenceTrimMode === 'off' ? undefined : lengthPlan.get().plan?.spans;

export const changeVoice = (voiceId: string) =>
  runJob('change', 'change', async (job) => {
    const spans = trimmedSpans(job.clip) ?? cutSpans(job.clip);
    return putOver(job, {
      step: 'change',
      voiceId,
      projectId: job.projectId,
      spans: spans.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd })),
      speed: clipSpeed(job.clip),
    });
  });

export const dubClip = (option: string) =>
  runJob('dub', 'dub', async (job) => {
    const { lang, voice } = manner.get();
    const kept = trimmedSpans(job.clip);
    const now = await translatedClip(job, lang);
    if (!('clip' in now)) return now;
    if (!hasSameCuts(job.clip, now.clip)) return failure(TEXTS.cutsChanged);
    const { project, clip } = now;
    const axis = timelineAxis(clip, 'output');
    const inFilm = (seconds: number) =>
      kept ? sourceToPlayed(axisToSource(axis, seconds).sourceSeconds, kept) / clipSpeed(clip) : seconds;
    const lines = dubLines(clip, lang).map(({ start, end, text }) => ({
      start: inFilm(start),
      end: inFilm(start) + end - start,
      text,
    }));
    const clipSeconds = await outputSeconds(project, clip);
    const request = { step: 'dub', option, clipSeconds, voiceId: voice, lang, lines } as const;
    return putOver(job, request, dubLinesLeftOut(clip, lang));
  });
