// Changes the clip's speech to another voice or language. The result replaces the source's sound.
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { axisToSource, sourceToPlayed, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { dubLines, dubLinesLeftOut } from '#editing/translation/dub-lines.ts';
import { same } from '#shared/project/checks/fields.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import { type Clip, clipSpeed, type Design } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { outputSeconds } from './join-lines.ts';
import { REVOICE_TEXTS as TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { latestClip, placeNarration, translateLacking } from './narration-actions.ts';
import { failure, type Job, manner, runJob } from './narration-store.ts';
import { askVoice } from './speak-line.ts';

/** The parts of the open clip that remain in the export when it removes pauses. */
const trimmedSpans = ({ design: { silenceTrimMode = 'off' } }: Clip) =>
  silenceTrimMode === 'off' ? undefined : lengthPlan.get().plan?.spans;

/** What a voice is made for: the cuts with their speed and pauses. */
const voicedPartsOf = (clip: Clip) => ({
  cuts: cutSpans(clip).map(({ sourceStart, sourceEnd, rate }) => ({ sourceStart, sourceEnd, rate })),
  speed: clipSpeed(clip),
  pauses: clip.design.silenceTrimMode,
});
const hasSameCuts = (one: Clip, other: Clip) => same(voicedPartsOf(one), voicedPartsOf(other));

const overSource = (path: string): Patch<Design> => ({
  narration: { path, from: 0, volume: 1 },
  sourceVolume: 0,
});

const LATE_KEY = 'qx.late-voices';
/** Voices by clip id whose cuts were changed before they arrived. They are paid for, so they outlive the window. */
export const lateVoices = createStore({
  paths: (asRecord(readKept(LATE_KEY)) ?? {}) as Readonly<Record<string, string | undefined>>,
});

function setLateVoice(clipId: string, path?: string): void {
  const paths = { ...lateVoices.get().paths, [clipId]: path };
  lateVoices.set({ paths });
  writeKept(LATE_KEY, paths);
}

export function putLateVoice(clipId: string): void {
  const path = lateVoices.get().paths[clipId];
  if (path) editor.dispatch({ type: 'set-design', clipId, design: overSource(path) });
  setLateVoice(clipId);
}

/** Returns null when the voice has arrived too late and waits for the user. */
async function putOver(job: Job, request: AiVoiceRequest) {
  const answer = await askVoice(request);
  if (!answer.ok) return answer;
  if (!('path' in answer)) return { ok: false, failure: VOICE_FAILURES.retry! } as const;
  const { path } = answer;
  const placed = await placeNarration(job, (clip) => (hasSameCuts(job.clip, clip) ? overSource(path) : null));
  if (placed === 'placed') {
    setLateVoice(job.clip.id);
    return answer;
  }
  setLateVoice(job.clip.id, path);
  const action = { label: TEXTS.useLate, onClick: () => putLateVoice(job.clip.id) };
  if (editor.get().project.id === job.projectId) editor.say(TEXTS.late, { action });
  return null;
}

export const changeVoice = (voiceId: string) =>
  runJob('change', 'change', async (job) => {
    const spans = trimmedSpans(job.clip) ?? cutSpans(job.clip);
    const answer = await putOver(job, {
      step: 'change',
      voiceId,
      projectId: job.projectId,
      spans: spans.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd })),
      speed: clipSpeed(job.clip),
    });
    if (!answer) return null;
    if (!answer.ok) return failure(answer.failure);
    return answer.cut ? failure(TEXTS.changedPartly) : { text: TEXTS.changed };
  });

export const dubClip = (option: string) =>
  runJob('dub', 'dub', async (job) => {
    const { lang, voice } = manner.get();
    const kept = trimmedSpans(job.clip);
    const trouble = await translateLacking(job, lang);
    if (trouble) return trouble;
    const now = await latestClip(job);
    if (!now || !hasSameCuts(job.clip, now.clip)) return failure(TEXTS.cutsChanged);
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
    const answer = await putOver(job, { step: 'dub', option, clipSeconds, voiceId: voice, lang, lines });
    if (!answer) return null;
    if (!answer.ok) return failure(answer.failure);
    const leftOut = dubLinesLeftOut(clip, lang);
    const told = [
      TEXTS.dubbed,
      leftOut && TEXTS.leftOut(leftOut),
      answer.trimmed && TEXTS.trimmed(answer.trimmed),
    ];
    return { text: told.filter(Boolean).join('. '), failed: leftOut > 0 };
  });
