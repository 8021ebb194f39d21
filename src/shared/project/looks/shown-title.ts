import { type Clip, type TitleBlock, WHOLE_TITLE_ROOM, WIDE_ASPECTS } from '../project-types.ts';

/** The title at the place where the film shows it. */
export function shownTitle({
  design,
  autoTitle,
}: Pick<Clip, 'design' | 'autoTitle'>): TitleBlock | undefined {
  const { title } = design;
  if (!title || !autoTitle?.positionPreset) return title;
  return { ...title, positionPreset: autoTitle.positionPreset, offsetY: autoTitle.offsetY };
}

/** How much of a wide frame's width the title may take. Only a place that the application found is narrower. */
export const titleRoomOf = ({
  design,
  autoTitle,
  wideTitle,
}: Pick<Clip, 'design' | 'autoTitle' | 'wideTitle'>): number | undefined =>
  wideTitle && WIDE_ASPECTS.includes(design.aspect) ? (autoTitle?.room ?? WHOLE_TITLE_ROOM) : undefined;

/** What wide frames have in new clips, and in earlier ones once they get another look or shape. */
export const NEW_ON_WIDE_FRAMES = { wideTitle: true, wideCard: true } as const satisfies Partial<Clip>;

/** Frames in which a square video below its title would be small, with much empty canvas beside it. */
const CARD_ASPECTS = [...WIDE_ASPECTS, '1:1'];

/** Whether a video with room for its title has the shape of most sources. */
export const hasWideCard = ({ design, wideCard }: Pick<Clip, 'design' | 'wideCard'>): boolean =>
  wideCard === true && design.videoCard?.titleRoom === true && CARD_ASPECTS.includes(design.aspect);

const PLACE_FIELDS = ['positionPreset', 'offsetX', 'offsetY'] as const satisfies (keyof TitleBlock)[];

export const placesTitle = (patch: object | null | undefined): boolean =>
  Boolean(patch && PLACE_FIELDS.some((field) => field in patch));
