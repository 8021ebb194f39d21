// Lines become one file of the clip's length.
//
// When that length changes, the stage has them joined anew for itself and the project only learns of it before a film:
// an edit that came by itself would stand in the way of every undo.
import { isJoinedForOther, linesIn } from '#editing/narration/lines.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { playedLength } from '#shared/project/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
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
import { narrating } from './narration-store.ts';

export type Joined = { narration: Narration } | { failure: string; isGone: boolean };

/** Of the film's body: without the pauses that the render trims. */
export async function outputSeconds(project: Project, clip: Clip): Promise<PlayedSeconds> {
  const { silenceTrimMode: mode = 'off' } = clip.design;
  const payload = mode !== 'off' && buildPayload(project, clip.id);
  const summary = payload && (await qxDesktop!.shorts.silence.estimate(payload).catch(() => null));
  return roundSeconds(summary ? summary.modes[mode].seconds : playedLength(clip));
}

/** Start and volume are those of `before`. A single line needs no track. */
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

/** The narration for the clip's length of now; the same record when it fits, or when the clip is too long to join. */
export async function fittedNarration(project: Project, clip: Clip, narration: Narration): Promise<Joined> {
  if (narration.seconds === undefined) return { narration };
  const seconds = await outputSeconds(project, clip);
  if (!isJoinedForOther(narration, seconds) || seconds > MAX_STITCH_SECONDS) return { narration };
  return stitchNarrationLines(linesIn(narration, seconds), seconds, narration);
}

/** Reading a track that was cleared away joins it again, if that can be done. */
async function isFileGone(path: string): Promise<boolean> {
  const { tts } = qxDesktop!.shorts;
  return (await tts.keep({ paths: [path] })).kept === 0 && !(await tts.read({ path })).ok;
}

/** The render would find a narration that is gone by itself, but then the panel wouldn't offer to speak it again. */
export const fitNarrations: RenderStep = async ({ project, clipIds }) => {
  const commands: EditCommand[] = [];
  const held: Record<string, string> = {};
  for (const clip of project.clips) {
    const { narration } = clip.design;
    if (!narration || !clipIds.includes(clip.id)) continue;
    const joined = await fittedNarration(project, clip, narration);
    const isGone = 'failure' in joined ? joined.isGone : await isFileGone(joined.narration.path);
    if (isGone) narrating.set({ gonePath: narration.path });
    if ('failure' in joined || isGone)
      held[clip.id] = 'failure' in joined ? joined.failure : NARRATION_GONE_MESSAGE;
    else if (joined.narration !== narration)
      commands.push({ type: 'set-design', clipId: clip.id, design: joined });
  }
  return { commands, held };
};
