import { LOOK_EDGE, type Look, lookOf, showSame } from '#shared/same-picture.ts';

interface Picture {
  base64: string;
}

async function lookAt({ base64 }: Picture): Promise<Look | null> {
  const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
  const size = { resizeWidth: LOOK_EDGE, resizeHeight: LOOK_EDGE, resizeQuality: 'high' } as const;
  const picture = await createImageBitmap(new Blob([bytes]), size).catch(() => null);
  if (!picture) return null;
  const pen = new OffscreenCanvas(LOOK_EDGE, LOOK_EDGE).getContext('2d', { willReadFrequently: true })!;
  pen.drawImage(picture, 0, 0);
  picture.close();
  return lookOf(pen.getImageData(0, 0, LOOK_EDGE, LOOK_EDGE).data);
}

/**
 * Gives each picture the data of a known one that shows the same. What was paid for is found by that. Two pictures never get
 * the same data.
 */
export async function asKnown<Given extends Picture>(
  pictures: readonly Given[],
  known: readonly Picture[],
): Promise<readonly Given[]> {
  const own = new Set(pictures.map(({ base64 }) => base64));
  const earlier = new Set(known.map(({ base64 }) => base64));
  const others = [...earlier].filter((base64) => !own.has(base64));
  const isNew = ({ base64 }: Picture) => !earlier.has(base64);
  if (others.length === 0 || !pictures.some(isNew)) return pictures;
  const free = await Promise.all(others.map(async (base64) => ({ base64, look: await lookAt({ base64 }) })));
  const looks = await Promise.all(pictures.map((picture) => (isNew(picture) ? lookAt(picture) : null)));
  return pictures.map((picture, at) => {
    const look = looks[at];
    const place = free.findIndex((each) => look && each.look && showSame(look, each.look));
    return place < 0 ? picture : { ...picture, base64: free.splice(place, 1)[0]!.base64 };
  });
}
