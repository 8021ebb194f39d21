/** Reads when a photo or clip was taken. Missing dates are never guessed. */

import { exifIn } from '#media/image-orientation.ts';
import { localTimeText } from '#shared/local-time.ts';
import { textOf } from '#shared/record.ts';

const EXIF_LIST_TAG = 0x8769;
const DATE_TIME_ORIGINAL_TAG = 0x9003;
const ASCII = 2;
/** Cameras whose clock was never set report a year before this. */
const FIRST_CLIP_YEAR = 1990;

/** Returns "YYYY:MM:DD HH:MM:SS" if the camera used this format. */
function exifStampOf(head: Buffer): string {
  try {
    const exif = exifIn(head);
    const list = exif?.entryOf(exif.firstList, EXIF_LIST_TAG);
    const entry = list && exif?.entryOf(exif.targetOf(list), DATE_TIME_ORIGINAL_TAG);
    if (!exif || !entry || exif.short(entry + 2) !== ASCII || exif.long(entry + 4) < 10) return '';
    const text = exif.targetOf(entry);
    return head.toString('latin1', text, Math.min(text + 19, exif.end));
  } catch {
    return '';
  }
}

/** Reads the first bytes of a JPEG. When the date is valid but the time isn't, only the date is returned. */
export function takenOf(head: Buffer): { taken: string | null; takenAt: string | null } {
  const stamp = exifStampOf(head);
  const [date, year] = /^(\d{4}):(?:0[1-9]|1[0-2]):(?:0[1-9]|[12]\d|3[01])/.exec(stamp) ?? [];
  if (!date || Number(year) < 1900) return { taken: null, takenAt: null };
  const taken = date.replaceAll(':', '-');
  const [, time] = /^.{10} ((?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d)$/.exec(stamp) ?? [];
  return { taken, takenAt: time ? `${taken}T${time}` : null };
}

/** Converts a video file's creation time to local time as YYYY-MM-DDTHH:MM. */
export function takenAtOfCreation(text: unknown): string | null {
  const time = new Date(textOf(text));
  if (!(time.getFullYear() >= FIRST_CLIP_YEAR)) return null;
  return localTimeText(time).slice(0, 16);
}

/** The same for a time with its zone, but as the clocks showed it there. */
export const takenAtThere = (text: unknown) => takenAtOfCreation(text) && textOf(text).slice(0, 16);
