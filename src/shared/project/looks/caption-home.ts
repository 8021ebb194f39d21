import type { Clip, Design, TextPositionPreset } from '../project-types.ts';
import { shownTitle } from './shown-title.ts';

type Look = Pick<Design, 'aspect' | 'layout'> & { positionPreset?: TextPositionPreset };

/** In steps of `captionOffsetY`. It lifts a caption with its outline above the lowest fifth of the frame. */
const LIFT = -48;
const LIFTED_LAYOUTS: readonly (string | undefined)[] = ['blur-background', 'top-gradient', undefined];
const CAPTIONS_ELSEWHERE: readonly (string | undefined)[] = ['title-bottom-caption-top', 'bottom-info'];

/**
 * The `captionOffsetY` of captions that nobody has moved. In an upright video, platforms show the channel's name and the
 * description where the two fullest layouts have their captions, so captions are lifted above them.
 */
export const captionHomeOf = ({ aspect = '9:16', layout, positionPreset }: Look): number =>
  aspect === '9:16' && LIFTED_LAYOUTS.includes(layout) && !CAPTIONS_ELSEWHERE.includes(positionPreset)
    ? LIFT
    : 0;

const homeIn = (clip: Clip) =>
  captionHomeOf({ ...clip.design, positionPreset: shownTitle(clip)?.positionPreset });

/** Moves captions along when a new look has another place for them, unless the user has moved them. */
export function keepCaptionsHome(before: Clip, after: Clip): Clip {
  if (before.design === after.design) return after;
  const [from, to] = [homeIn(before), homeIn(after)];
  const { captionOffsetY = 0, ...design } = after.design;
  const wasHome = (before.design.captionOffsetY ?? 0) === from;
  if (from === to || !wasHome || captionOffsetY !== from) return after;
  return { ...after, design: to === 0 ? design : { ...design, captionOffsetY: to } };
}
