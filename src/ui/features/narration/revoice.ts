// Changes the clip's speech to another voice or language. The result replaces the source's sound.
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { axisToSource, sourceToPlayed, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { dubLines, dubLinesLeftOut } from '#editing/translation/dub-lines.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed } from '#shared/project/project-types.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { outputSeconds } from './join-lines.ts';
import { NARRATION_TEXTS, REVOICE_TEXTS as TEXTS } from './ko-narration.ts';
import { setNarration, translateLacking } from './narration-actions.ts';
import { failure, type Job, manner, runJob } from './narration-store.ts';
import { askVoice } from './speak-line.ts';

/** The parts of the open clip that remain in the export when it removes pauses. */
const trimmedSpans = ({ design: { silenceTrimMode = 'off' } }: Clip) =>
  silenceTrimMode === 'off' ? undefined : lengthPlan.get().plan?.spans;

async function putOver({ clip, now }: Job, request: AiVoiceRequest) {
  const answer = await askVoice(request);
  if (!answer.ok) return answer;
  if (!('path' in answer) || !now()) return { ok: false, failure: NARRATION_TEXTS.changed } as const;
  setNarration(clip.id, { narration: { path: answer.path, from: 0, volume: 1 }, sourceVolume: 0 });
  return answer;
}

export const changeVoice = (voiceId: string) =>
  runJob('change', 'change', async (job) => {
    const spans = trimmedSpans(job.clip) ?? cutSpans(job.clip);
    const answer = await putOver(job, {
      step: 'change',
      voiceId,
      projectId: editor.get().project.id,
      spans: spans.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd })),
      speed: clipSpeed(job.clip),
    });
    if (!answer.ok) return failure(answer.failure);
    return answer.cut ? failure(TEXTS.changedPartly) : { text: TEXTS.changed };
  });

export const dubClip = (option: string) =>
  runJob('dub', 'dub', async (job) => {
    const { lang, voice } = manner.get();
    const kept = trimmedSpans(job.clip);
    const trouble = await translateLacking(job, lang);
    if (trouble) return trouble;
    const clip = job.now() ?? job.clip;
    const axis = timelineAxis(clip, 'output');
    const inFilm = (seconds: number) =>
      kept ? sourceToPlayed(axisToSource(axis, seconds).sourceSeconds, kept) / clipSpeed(clip) : seconds;
    const lines = dubLines(clip, lang).map(({ start, end, text }) => ({
      start: inFilm(start),
      end: inFilm(start) + end - start,
      text,
    }));
    const clipSeconds = await outputSeconds(editor.get().project, clip);
    const answer = await putOver(job, { step: 'dub', option, clipSeconds, voiceId: voice, lang, lines });
    if (!answer.ok) return failure(answer.failure);
    const leftOut = dubLinesLeftOut(clip, lang);
    const told = [
      TEXTS.dubbed,
      leftOut && TEXTS.leftOut(leftOut),
      answer.trimmed && TEXTS.trimmed(answer.trimmed),
    ];
    return { text: told.filter(Boolean).join('. '), failed: leftOut > 0 };
  });
