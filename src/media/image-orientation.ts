/** How a photo was held. ffmpeg turns pictures that it is given as inputs, but not those that a filter graph reads. */
import { readParts } from '#kit/read-parts.ts';

const ORIENTATION_TAG = 0x0112;
const HEAD_BYTES = 2 ** 16;
/** Thumbnails and colour profiles may stand before what the camera noted. */
const EXIF_SEARCH_BYTES = 2 ** 20;

/** The EXIF orientation of a JPEG, 1 to 8; 1 for all other files, and whenever it can't be told. */
export function readImageOrientation(path: string): number {
  const within = (bytes: number) => readParts(path, (read) => orientationIn(read(0, bytes)));
  return within(HEAD_BYTES) ?? within(EXIF_SEARCH_BYTES) ?? 1;
}

/** The same from a file's bytes, or from any leading part of them. */
export function exifOrientation(bytes: Uint8Array): number {
  try {
    return orientationIn(bytes);
  } catch {
    return 1;
  }
}

/** Whatever the bytes break off in throws, and counts as unknown. */
function orientationIn(bytes: Uint8Array): number {
  const jpeg = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (jpeg.getUint16(0) !== 0xffd8) return 1;
  // Each segment: its marker, its length without the marker, its content. 0xffda begins the picture itself.
  for (let at = 2; jpeg.getUint8(at) === 0xff && jpeg.getUint16(at) !== 0xffda; ) {
    const end = at + 2 + jpeg.getUint16(at + 2);
    const isExif = jpeg.getUint16(at) === 0xffe1 && jpeg.getUint32(at + 4) === 0x45786966;
    if (isExif) return orientationInTiff(jpeg, at + 10, end);
    at = end;
  }
  return 1;
}

function orientationInTiff(jpeg: DataView, tiff: number, end: number): number {
  const little = jpeg.getUint16(tiff) === 0x4949;
  const list = tiff + jpeg.getUint32(tiff + 4, little);
  for (let index = 0; index < jpeg.getUint16(list, little); index += 1) {
    const entry = list + 2 + 12 * index;
    if (entry + 12 > end) break;
    if (jpeg.getUint16(entry, little) !== ORIENTATION_TAG) continue;
    const orientation = jpeg.getUint16(entry + 8, little);
    return orientation >= 1 && orientation <= 8 ? orientation : 1;
  }
  return 1;
}
