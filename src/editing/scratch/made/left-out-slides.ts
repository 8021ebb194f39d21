import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Clip, Project, ScratchScene } from '#shared/project/project-types.ts';
import { SLIDE_SECONDS } from '#shared/scratch/bake.ts';
import { followCuts } from '../../layers/follow-cuts.ts';

/** Reels and cuts may round times differently. */
const SAME_SECONDS = 0.005;

/** Returns the index of the scene that slides in at this second of the reel; 0 for none, since the first one doesn't. */
const slidingAt = (scenes: readonly ScratchScene[], second: number) =>
  Math.max(
    0,
    scenes.findIndex(
      ({ start }, scene) =>
        scene > 0 && second > start - SAME_SECONDS && second < start + SLIDE_SECONDS - SAME_SECONDS,
    ),
  );

function trimsIn({ id: clipId, segments }: Clip, scenes: readonly ScratchScene[]): EditCommand[] {
  return segments.flatMap(({ id: segmentId, sourceStart, sourceEnd }, at) => {
    const scene = slidingAt(scenes, sourceStart);
    if (scene === 0) return [];
    const [one, next] = [scenes[scene - 1]!, scenes[scene]!];
    const end = segments[at - 1]?.sourceEnd ?? 0;
    // Between the two scenes, only a pause may be missing.
    if (end > one.start && end < next.start + SLIDE_SECONDS) return [];
    return {
      type: 'trim-segment',
      clipId,
      segmentId,
      sourceStart: next.start + SLIDE_SECONDS,
      sourceEnd,
    };
  });
}

/** Moves the sounds of slides to the beginning of their cuts when these begin later. */
function soundsIn({ id: clipId, segments, design }: Clip, scenes: readonly ScratchScene[]): EditCommand[] {
  const { sfx = [] } = design;
  const moved = sfx.map((cue) => {
    const scene = slidingAt(scenes, cue.at);
    const isHeard = segments.some((cut) => cut.sourceStart <= cue.at && cue.at < cut.sourceEnd);
    if (scene === 0 || isHeard) return cue;
    const end = scenes[scene]!.start + SLIDE_SECONDS + SAME_SECONDS;
    const own = segments.find(({ sourceStart }) => sourceStart > cue.at && sourceStart < end);
    return own ? { ...cue, at: own.sourceStart } : cue;
  });
  return moved.some((cue, at) => cue !== sfx[at])
    ? [{ type: 'set-design', clipId, design: { sfx: moved } }]
    : [];
}

/**
 * In the reel of a made film, scenes slide in over the one before. Once that one was deleted or moved, its picture would
 * still show for a moment, in the worst case as the film's cover. So the cut begins after the slide, when nobody speaks
 * yet.
 */
export function leaveOutSlides(before: Project, after: Project): EditCommand[] {
  const { cuts, scenes } = after.source?.scratch ?? {};
  if (!cuts || !scenes || before.clips === after.clips) return [];
  const isCut = ({ id, segments }: Clip) =>
    before.clips.some((was) => was.id === id && was.segments !== segments);
  const trims = after.clips.filter(isCut).flatMap((clip) => trimsIn(clip, scenes));
  const trimmed = trims.reduce(applyCommand, after);
  const sounds = trimmed.clips.filter(isCut).flatMap((clip) => soundsIn(clip, scenes));
  return [...trims, ...sounds, ...followCuts(after, trimmed)];
}
