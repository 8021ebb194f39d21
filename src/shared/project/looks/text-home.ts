import type { Clip, Design, TextPositionPreset, TitleBlock } from '../project-types.ts';
import { shownTitle } from './shown-title.ts';

type Look = Pick<Design, 'aspect' | 'layout' | 'captionLineMode'> & { positionPreset?: TextPositionPreset };

/**
 * In steps of `captionOffsetY`: captions with their outline end above the lowest fifth, or begin below the top tenth. A
 * square video reaches down to that fifth, so its captions lie over its lower edge. Captions of one row over a video that
 * fills the frame stand lower, off the speaker's mouth.
 */
const CAPTION_HOME = { bottom: -48, row: -30, top: 9, square: -50 };
const FULL_LAYOUTS: readonly (string | undefined)[] = ['blur-background', 'top-gradient', undefined];

/**
 * The `captionOffsetY` of captions that nobody has moved. In an upright video, platforms show the channel's name and the
 * description where most layouts have their captions, so captions keep clear of them.
 */
export function captionHomeOf({ aspect = '9:16', layout, positionPreset, captionLineMode }: Look): number {
  // The whole picture fills this frame, so captions needn't keep clear of it.
  if (aspect === '16:9' && layout === 'original-fit') return 52;
  if (aspect !== '9:16' || positionPreset === 'bottom-info') return 0;
  const isSquare = layout === 'square-title';
  if (!isSquare && !FULL_LAYOUTS.includes(layout)) return 0;
  if (positionPreset === 'title-bottom-caption-top') return isSquare ? 0 : CAPTION_HOME.top;
  if (isSquare) return CAPTION_HOME.square;
  return layout === 'top-gradient' && captionLineMode === 'one' ? CAPTION_HOME.row : CAPTION_HOME.bottom;
}

/** Whether nobody has moved the captions. */
export const areCaptionsHome = (look: Look & Pick<Design, 'captionOffsetY'>): boolean =>
  (look.captionOffsetY ?? 0) === captionHomeOf(look);

/**
 * Whether captions that the user has moved can stay in a look where others stand at `home`. With another home, the same
 * offset is another place, for example on the video's edge. A title that he has moved is moved by the look, and captions
 * could lie under it.
 */
export const canCaptionsStay = (clip: Clip, home: number): boolean =>
  clip.captionsPlaced === true &&
  clip.autoTitle !== undefined &&
  captionHomeOf(lookOf(clip)) === home &&
  !areCaptionsHome(lookOf(clip));

/**
 * In steps of a title's `offsetY`. In an upright video, titles at the bottom end above what platforms show there, and
 * titles over a video that fills the frame begin below it. In other frames the low ones stand in the middle of the room
 * below the video, and the high ones close to the top.
 */
const TITLE_HOMES = { low: { upright: -43, other: -27 }, high: { upright: 8, other: 0 } };

const titleHomeIn = (kind: keyof typeof TITLE_HOMES, { aspect = '9:16' }: Pick<Design, 'aspect'>) =>
  TITLE_HOMES[kind][aspect === '9:16' ? 'upright' : 'other'];

export const lowTitleHome = (frame: Pick<Design, 'aspect'>) => titleHomeIn('low', frame);
export const highTitleHome = (look: Pick<Design, 'aspect' | 'layout'>) =>
  look.layout === 'top-gradient' ? titleHomeIn('high', look) : 0;

const LOW_TITLES: readonly (TextPositionPreset | undefined)[] = ['bottom-info', 'title-bottom-caption-top'];

/** Moves a title from its place in one look or frame to that in another, unless the user has moved it. */
export function withTitleHome<Title extends Pick<TitleBlock, 'positionPreset' | 'offsetY'>>(
  title: Title,
  from: Pick<Design, 'aspect' | 'layout'>,
  to: Pick<Design, 'aspect' | 'layout'>,
): Title {
  if (title.positionPreset === 'title-middle-caption-bottom') return title;
  const homeIn = LOW_TITLES.includes(title.positionPreset) ? lowTitleHome : highTitleHome;
  const [earlier, home] = [homeIn(from), homeIn(to)];
  return earlier === home || (title.offsetY ?? 0) !== earlier
    ? title
    : { ...title, offsetY: home || undefined };
}

/** The title of a look at its place over an upright video that fills the frame. */
export function titleOverVideo(title: TitleBlock): TitleBlock {
  if (title.positionPreset === 'title-middle-caption-bottom') return title;
  const isLow = LOW_TITLES.includes(title.positionPreset);
  const positionPreset = isLow ? 'title-top-caption-bottom' : title.positionPreset;
  return { ...title, positionPreset, offsetY: TITLE_HOMES.high.upright };
}

export const lookOf = (clip: Clip) => ({ ...clip.design, positionPreset: shownTitle(clip)?.positionPreset });

/**
 * Moves captions and title along when a new look or frame has another place for them, unless the user has moved them.
 */
export function keepTextsHome(before: Clip, after: Clip): Clip {
  const { title: own } = after.design;
  const title = own && withTitleHome(own, before.design.title ? before.design : {}, after.design);
  const titled = title === own ? after : { ...after, design: { ...after.design, title } };
  const to = captionHomeOf(lookOf(after));
  const { captionOffsetY = 0, ...design } = titled.design;
  const isMoved = captionOffsetY !== (before.design.captionOffsetY ?? 0) || !areCaptionsHome(lookOf(before));
  if (captionHomeOf(lookOf(before)) === to || isMoved) return titled;
  return { ...titled, design: to === 0 ? design : { ...design, captionOffsetY: to } };
}
