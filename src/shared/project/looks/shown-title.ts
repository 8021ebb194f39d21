import { type Clip, type Design, type TitleBlock, WHOLE_TITLE_ROOM, WIDE_ASPECTS } from '../project-types.ts';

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
export const titleRoomOf = ({ design, autoTitle }: Pick<Clip, 'design' | 'autoTitle'>): number | undefined =>
  WIDE_ASPECTS.includes(design.aspect) ? (autoTitle?.room ?? WHOLE_TITLE_ROOM) : undefined;

/** Names what decides, besides a look's letters, whether a title lies on a face. */
export const arrangementOf = ({ layout, aspect, dualFrame }: Design): string =>
  `${dualFrame ? 'two frames ' : ''}${layout} ${aspect}`;

/**
 * Whether the application may place title and elements for this `arrangementOf`. An undo can bring back another one, or a
 * state that already has its places, and they stay.
 */
export const lacksPlaces = (
  { design, autoTitle }: Pick<Clip, 'design' | 'autoTitle'>,
  arrangement = arrangementOf(design),
): boolean => arrangement === arrangementOf(design) && arrangement !== autoTitle?.foundIn;

const PLACE_FIELDS = ['positionPreset', 'offsetX', 'offsetY'] as const satisfies (keyof TitleBlock)[];

export const placesTitle = (patch: object | null | undefined): boolean =>
  Boolean(patch && PLACE_FIELDS.some((field) => field in patch));
