// Sources that aren't videos but were given to the video import. The page 「영상 없이 만들기」 uses them.
import { fileKindOf } from '#editing/scratch/asking/input.ts';
import { go } from '#ui/places/place.ts';

export type OtherSource = { files: readonly File[] } | { link: string };

let given: OtherSource | null = null;

/** Photos and documents. Outdated photo formats are included, because that page explains what to do with them. */
export const isOtherSource = ({ name }: File) => ![undefined, 'video'].includes(fileKindOf(name));

export function handOver(source: OtherSource): void {
  given = source;
  go({ screen: 'scratch' });
}

/** Returns the source once, for the page that opens next. */
export function takeHandedOver(): OtherSource | null {
  const taken = given;
  given = null;
  return taken;
}
