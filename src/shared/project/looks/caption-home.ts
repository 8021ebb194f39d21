import type { Clip, Design, TextPositionPreset } from '../project-types.ts';
import { shownTitle } from './shown-title.ts';

type Look = Pick<Design, 'aspect' | 'layout'> & { positionPreset?: TextPositionPreset };

/** In steps of `captionOffsetY`: captions with their outline end above the lowest fifth, or begin below the top tenth. */
const HOME = { bottom: -48, top: 9 };
const FULL_LAYOUTS: readonly (string | undefined)[] = ['blur-background', 'top-gradient', undefined];

/**
 * The `captionOffsetY` of captions that nobody has moved. In an upright video, platforms show the channel's name and the
 * description where the two fullest layouts have their captions, so captions keep clear of them.
 */
export function captionHomeOf({ aspect = '9:16', layout, positionPreset }: Look): number {
  // The whole picture fills this frame, so captions needn't keep clear of it.
  if (aspect === '16:9' && layout === 'original-fit') return 52;
  if (aspect !== '9:16' || !FULL_LAYOUTS.includes(layout) || positionPreset === 'bottom-info') return 0;
  return positionPreset === 'title-bottom-caption-top' ? HOME.top : HOME.bottom;
}

const homeIn = (clip: Clip) =>
  captionHomeOf({ ...clip.design, positionPreset: shownTitle(clip)?.positionPreset });

/** Moves captions along when a new look has another place for them, unless the user has moved them. */
export function keepCaptionsHome(before: Clip, after: Clip): Clip {
  const [from, to] = [homeIn(before), homeIn(after)];
  const { captionOffsetY = 0, ...design } = after.design;
  const wasHome = (before.design.captionOffsetY ?? 0) === from;
  if (from === to || !wasHome || captionOffsetY !== from) return after;
  return { ...after, design: to === 0 ? design : { ...design, captionOffsetY: to } };
}
