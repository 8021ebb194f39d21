/** How a photo was held. ffmpeg turns pictures that it is given as inputs, but not those that a filter graph reads. */
import { readParts } from '#kit/read-parts.ts';

const ORIENTATION_TAG = 0x0112;
const HEAD_BYTES = 2 ** 16;
/** Thumbnails and colour profiles may stand before what the camera noted. */
const EXIF_SEARCH_BYTES = 2 ** 20;

/** The EXIF orientation of a JPEG, 1 to 8; 1 for all other files, and whenever it can't be told. */
export function readImageOrientation(path: string): number {
  const within = (bytes: number) =>
    readParts(path, (read) => {
      const head = read(0, bytes);
      return orientationIn(new DataView(head.buffer, head.byteOffset, head.length));
    });
  return within(HEAD_BYTES) ?? within(EXIF_SEARCH_BYTES) ?? 1;
}

/** Whatever the file breaks off in throws, and counts as unknown. */
function orientationIn(jpeg: DataView): number {
  if (jpeg.getUint16(0) !== 0xffd8) return 1;
  // Each segment: its marker, its length without the marker, its content. 0xffda begins the picture itself.
  for (let at = 2; jpeg.getUint16(at) !== 0xffda; at += 2 + jpeg.getUint16(at + 2)) {
    const isExif = jpeg.getUint16(at) === 0xffe1 && jpeg.getUint32(at + 4) === 0x45786966;
    if (!isExif) continue;
    const tiff = at + 10;
    const little = jpeg.getUint16(tiff) === 0x4949;
    const list = tiff + jpeg.getUint32(tiff + 4, little);
    for (let index = 0; index < jpeg.getUint16(list, little); index += 1) {
      const entry = list + 2 + 12 * index;
      if (jpeg.getUint16(entry, little) !== ORIENTATION_TAG) continue;
      const orientation = jpeg.getUint16(entry + 8, little);
      return orientation >= 1 && orientation <= 8 ? orientation : 1;
    }
    return 1;
  }
  return 1;
}
