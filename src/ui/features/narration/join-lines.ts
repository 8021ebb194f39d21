// Joins narration lines into one file of the clip's length. When the length changes, the project is updated only before
// an export, because an automatic edit would interfere with undo.
import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { isJoinedForOther, linesIn } from '#editing/narration/lines.ts';
import { translationLanguageOf } from '#editing/translation/translate-captions.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  type Narration,
  type NarrationLine,
  type Project,
  roundSeconds,
} from '#shared/project/project-types.ts';
import { MAX_STITCH_SECONDS, MIN_STITCH_SECONDS, NARRATION_GONE_MESSAGE } from '#shared/speech.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import { NARRATION_TEXTS } from './ko-narration.ts';
import { fitsCuts, narrating, noteVoiceCuts } from './narration-store.ts';
import { recordedVoice } from './recorded-voice.ts';

/** `isOff`: a voice that replaces the source's sound was made for other cuts or words, and can't follow these. */
export type Joined = { narration: Narration; isOff?: boolean } | { failure: string; isGone: boolean };

/** Length of the exported clip without cards and without the pauses that the export removes. */
export async function outputSeconds(project: Project, clip: Clip): Promise<PlayedSeconds> {
  const { silenceTrimMode: mode = 'off' } = clip.design;
  const payload = mode !== 'off' && buildPayload(project, clip.id);
  const summary = payload && (await qxDesktop!.shorts.silence.estimate(payload).catch(() => null));
  return roundSeconds(summary ? summary.modes[mode].seconds : playedLength(clip));
}

/** Keeps start and volume of `before`. A single line needs no joined file. */
export async function stitchNarrationLines(
  lines: NarrationLine[],
  seconds: PlayedSeconds,
  before: Narration | undefined,
  replaces?: string,
): Promise<Joined> {
  const kept = { from: before?.from ?? 0, volume: before?.volume ?? 1, lines };
  if (lines.length === 1) return { narration: { ...kept, path: lines[0]!.path } };
  const answer = await qxDesktop!.shorts.tts
    .stitch({
      inputs: lines.map(({ path, at }) => ({ path, at: Math.min(at, MAX_STITCH_SECONDS) })),
      totalSeconds: Math.max(MIN_STITCH_SECONDS, seconds),
      replaces,
    })
    .catch(() => null);
  if (answer?.ok) return { narration: { ...kept, path: answer.path, seconds } };
  const isGone = answer?.reason === 'invalid-path';
  const failure = seconds > MAX_STITCH_SECONDS ? NARRATION_TEXTS.longClip : NARRATION_TEXTS.joinFailed;
  return { failure: isGone ? NARRATION_GONE_MESSAGE : failure, isGone };
}

/**
 * Returns the narration fitted to the clip's current length and cuts. Returns the same record when it already fits, or when
 * it can't.
 */
export async function fittedNarration(project: Project, clip: Clip, narration: Narration): Promise<Joined> {
  const { recording } = narration;
  if (recording) {
    const path = await recordedVoice(project, clip, recording);
    // Subtitles in another language don't tell whether a dub still says the right words.
    const hasOtherWords = 'lang' in recording && translationLanguageOf(clip) === recording.lang;
    if (!path) return { narration, isOff: hasOtherWords || !fitsCuts(narration.path, project, clip) };
    return { narration: path === narration.path ? narration : { ...narration, path } };
  }
  if (narration.seconds === undefined) return { narration };
  const seconds = await outputSeconds(project, clip);
  if (!isJoinedForOther(narration, seconds) || seconds > MAX_STITCH_SECONDS) return { narration };
  return stitchNarrationLines(linesIn(narration, seconds), seconds, narration);
}

/** Reading a deleted track makes the core join it again, if possible. */
export async function isFileGone(path: string): Promise<boolean> {
  const { tts } = qxDesktop!.shorts;
  return (await tts.keep({ paths: [path] })).kept === 0 && !(await tts.read({ path })).ok;
}

/** The export would also detect a missing narration, but then the panel wouldn't offer to create it again. */
export const fitNarrations: RenderStep = async ({ project, clipIds, signal }) => {
  const measured: AutomaticCommand[] = [];
  const held: Record<string, string> = {};
  for (const clip of project.clips) {
    if (signal?.aborted) break;
    const { narration } = clip.design;
    if (!narration || !clipIds.includes(clip.id)) continue;
    const joined = await fittedNarration(project, clip, narration);
    const isGone = 'failure' in joined ? joined.isGone : await isFileGone(joined.narration.path);
    if (isGone) narrating.set({ gonePath: narration.path });
    if ('failure' in joined || isGone)
      held[clip.id] = 'failure' in joined ? joined.failure : NARRATION_GONE_MESSAGE;
    else if (joined.narration !== narration) {
      if (narration.recording) noteVoiceCuts(joined.narration.path, chosenCuts(project, clip));
      measured.push({
        type: 'settle-narration',
        clipId: clip.id,
        before: narration,
        narration: joined.narration,
      });
    }
  }
  return { measured, held };
};
