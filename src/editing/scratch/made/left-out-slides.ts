import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, type Project, roundSeconds, type ScratchScene } from '#shared/project/project-types.ts';
import { SLIDE_SECONDS } from '#shared/scratch/bake.ts';
import { followCuts } from '../../layers/follow-cuts.ts';

/** Reels and cuts may round times differently. */
const SAME_SECONDS = 0.005;

function trimsIn({ id: clipId, segments }: Clip, scenes: readonly ScratchScene[]): EditCommand[] {
  return segments.flatMap(({ id: segmentId, sourceStart, sourceEnd }, at) => {
    const isAt = (seconds = -1) => Math.abs(seconds - sourceStart) < SAME_SECONDS;
    const isFirstShot = scenes.some(({ start }, scene) => scene > 0 && isAt(start));
    if (!isFirstShot || isAt(segments[at - 1]?.sourceEnd)) return [];
    return { type: 'trim-segment', clipId, segmentId, sourceStart: sourceStart + SLIDE_SECONDS, sourceEnd };
  });
}

/** Moves the sounds of scenes whose slide is left out to their new beginnings. */
function soundsIn({ id: clipId, design: { sfx = [] } }: Clip, trims: readonly EditCommand[]): EditCommand[] {
  const begins = trims.flatMap((trim) => (trim.type === 'trim-segment' ? trim.sourceStart : []));
  const moved = sfx.map((cue) => {
    const at = begins.find((begin) => cue.at < begin && cue.at > begin - SLIDE_SECONDS - SAME_SECONDS);
    return at === undefined ? cue : { ...cue, at: roundSeconds(at) };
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
  const trims = after.clips.flatMap((clip) => {
    const was = before.clips.find(({ id }) => id === clip.id);
    if (!was || was.segments === clip.segments) return [];
    const own = trimsIn(clip, scenes);
    return [...own, ...soundsIn(clip, own)];
  });
  return [...trims, ...followCuts(after, trims.reduce(applyCommand, after))];
}
