import type { Clip, TitleBlock } from '../project-types.ts';

/** The title at the place where the film shows it. */
export function shownTitle({
  design,
  autoTitle,
}: Pick<Clip, 'design' | 'autoTitle'>): TitleBlock | undefined {
  const { title } = design;
  if (!title || !autoTitle?.positionPreset) return title;
  return { ...title, positionPreset: autoTitle.positionPreset, offsetY: autoTitle.offsetY };
}

const PLACE_FIELDS = ['positionPreset', 'offsetX', 'offsetY'] as const satisfies (keyof TitleBlock)[];

export const placesTitle = (patch: object | null | undefined): boolean =>
  Boolean(patch && PLACE_FIELDS.some((field) => field in patch));
