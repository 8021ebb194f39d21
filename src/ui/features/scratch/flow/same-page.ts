/**
 * Knows the photo of a bulletin's page again after another program has compressed it anew, for example a messenger. All of
 * its data is different then.
 */
import { likeness } from '#shared/likeness.ts';

interface Page {
  base64: string;
}

/** At this size, lines of small print still differ. */
const [WIDTH, HEIGHT] = [480, 640];
const STRIP = 16 * WIDTH;
const LEAST_LIKENESS = 0.9;
/** Next week's bulletin has the same form, but more of its lines are new. */
const LEAST_ALIKE_SHARE = 0.95;
/** Paper without print varies less than this. */
const LEAST_VARIANCE = 30;

async function greyOf(base64: string): Promise<Uint8Array> {
  const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
  const size = { resizeWidth: WIDTH, resizeHeight: HEIGHT, resizeQuality: 'high' } as const;
  const picture = await createImageBitmap(new Blob([bytes]), size);
  const pen = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!;
  pen.drawImage(picture, 0, 0);
  picture.close();
  const { data } = pen.getImageData(0, 0, WIDTH, HEIGHT);
  return Uint8Array.from({ length: WIDTH * HEIGHT }, (_, at) => data[4 * at + 1]!);
}

const isBlank = (spread: number, _sum: number, count: number) => spread < LEAST_VARIANCE * count;

function looksSame(one: Uint8Array, other: Uint8Array): boolean {
  const values: number[] = [];
  for (let from = 0; from < one.length; from += STRIP) {
    const value = likeness(one, from, other, from, STRIP, isBlank);
    if (value !== null) values.push(value);
  }
  const alike = values.filter((value) => value >= LEAST_LIKENESS);
  return values.length > 0 && alike.length >= LEAST_ALIKE_SHARE * values.length;
}

/** Returns each page as it is among the known ones, if one of them shows the same. */
export async function asKnown(pages: readonly Page[], known: readonly Page[]): Promise<Page[]> {
  const earlier = [...new Set(known.map(({ base64 }) => base64))];
  const isNew = ({ base64 }: Page) => !earlier.includes(base64);
  if (earlier.length === 0 || !pages.some(isNew)) return [...pages];
  const looks = await Promise.all(earlier.map((base64) => greyOf(base64).catch(() => null)));
  return Promise.all(
    pages.map(async (page) => {
      const own = isNew(page) && (await greyOf(page.base64).catch(() => null));
      const place = looks.findIndex((look) => own && look && looksSame(own, look));
      return place < 0 ? page : { base64: earlier[place]! };
    }),
  );
}
