/** Reads how a photo was held. ffmpeg turns pictures that are inputs, but not those that a filter graph reads. */
import { readParts } from '#kit/read-parts.ts';

const ORIENTATION_TAG = 0x0112;
const HEAD_BYTES = 2 ** 16;
/** Thumbnails and colour profiles may stand before the EXIF data. */
const EXIF_SEARCH_BYTES = 2 ** 20;

/** Returns the EXIF orientation of a JPEG, from 1 to 8. Returns 1 for other files and when it can't be read. */
export function readImageOrientation(path: string): number {
  const within = (bytes: number) => readParts(path, (read) => orientationIn(read(0, bytes)));
  return within(HEAD_BYTES) ?? within(EXIF_SEARCH_BYTES) ?? 1;
}

/** Returns the EXIF orientation from a file's bytes. The first part of them is enough. */
export function exifOrientation(bytes: Uint8Array): number {
  try {
    return orientationIn(bytes);
  } catch {
    return 1;
  }
}

function orientationIn(bytes: Uint8Array): number {
  const exif = exifIn(bytes);
  const entry = exif?.entryOf(exif.firstList, ORIENTATION_TAG);
  const orientation = entry ? exif!.short(entry + 8) : 1;
  return orientation >= 1 && orientation <= 8 ? orientation : 1;
}

/** Returns the first block of EXIF data in a JPEG, or null when there is none. Throws when the bytes end too early. */
export function exifIn(bytes: Uint8Array) {
  const jpeg = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (jpeg.getUint16(0) !== 0xffd8) return null;
  // Each segment has a marker, its length without the marker, and its content. The marker 0xffda begins the picture
  // itself.
  for (let at = 2; jpeg.getUint8(at) === 0xff && jpeg.getUint16(at) !== 0xffda; ) {
    const end = at + 2 + jpeg.getUint16(at + 2);
    const isExif = jpeg.getUint16(at) === 0xffe1 && jpeg.getUint32(at + 4) === 0x45786966;
    if (isExif) return tiffIn(jpeg, at + 10, end);
    at = end;
  }
  return null;
}

/** All positions count from the beginning of the file. */
function tiffIn(jpeg: DataView, tiff: number, end: number) {
  const little = jpeg.getUint16(tiff) === 0x4949;
  const short = (at: number) => jpeg.getUint16(at, little);
  const long = (at: number) => jpeg.getUint32(at, little);
  return {
    short,
    long,
    end,
    firstList: tiff + long(tiff + 4),
    /** Returns the position to which an entry's value points. */
    targetOf: (entry: number) => tiff + long(entry + 8),
    entryOf(list: number, tag: number): number | null {
      for (let index = 0; index < short(list); index += 1) {
        const entry = list + 2 + 12 * index;
        if (entry + 12 > end) break;
        if (short(entry) === tag) return entry;
      }
      return null;
    },
  };
}
