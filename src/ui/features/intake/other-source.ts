// What was given where videos come in, but is no video. The page 「영상 없이 만들기」 takes it.
import { fileKindOf } from '#editing/scratch/asking/input.ts';
import { go } from '#ui/places/place.ts';

export type OtherSource = { files: readonly File[] } | { link: string };

let given: OtherSource | null = null;

/** Photos and documents. An old kind of photo, too: that page says what to do with it. */
export const isOtherSource = ({ name }: File) => ![undefined, 'video'].includes(fileKindOf(name));

export function handOver(source: OtherSource): void {
  given = source;
  go({ screen: 'scratch' });
}

/** Once, for the page that opens. */
export function takeHandedOver(): OtherSource | null {
  const taken = given;
  given = null;
  return taken;
}
