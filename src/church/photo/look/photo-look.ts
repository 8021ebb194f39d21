/** Examines the user's files one after another and returns a record for each. */
import { join } from 'node:path';
import { exifOrientation } from '#media/image-orientation.ts';
import { readDemuxer } from '#media/pictures/picture-heads.ts';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { readHead } from '#scratch/run/materials/material-gate.ts';
import { extensionOf } from '#shared/limits.ts';
import type { PhotoLook } from '../../photo-stage/plan/photo-look.ts';
import { discard } from '../files.ts';
import { HEIC_EXTENSIONS, kindOfFile } from '../media-kinds.ts';
import type { Refusal } from '../requests.ts';
import { isDiskFull } from '../tools.ts';
import { lookVideo } from './clip-look.ts';
import { findFacesIn, type LookSetting, Refused } from './item.ts';
import { measurePicture } from './measure-picture.ts';
import { facesOf } from './measures.ts';
import { takenOf } from './taken.ts';

/** Large enough for panoramas. */
const PHOTO_MAX_PIXELS = 120_000_000;
const PHOTO_HEAD_BYTES = 256 * 1024;
const ALPHA_PIX_FMT = /^(rgba|bgra|argb|abgr|ya|yuva|gbrap|pal8)/;

export interface LookInput extends LookSetting {
  /** Each path has the extension of a supported photo or clip. */
  files: readonly string[];
  firstNumber: number;
  /** Receives the number of finished files. */
  onProgress(done: number): void;
}

async function probePhoto(source: string, { tools, signal }: LookSetting) {
  const demuxer = readDemuxer(source);
  const args = [
    ...[
      '-v',
      'error',
      '-select_streams',
      'v:0',
      '-show_entries',
      'stream=width,height,pix_fmt',
      '-of',
      'json',
    ],
    ...(demuxer ? ['-f', demuxer, source] : [source]),
  ];
  const { streams } = JSON.parse((await tools.ffprobe(args, { signal })).stdout);
  const { width, height, pix_fmt: pixels } = streams?.[0] ?? {};
  if (!(width > 0 && height > 0)) throw new Refused('unreadable');
  if (!demuxer) throw new Refused('kind');
  if (width * height > PHOTO_MAX_PIXELS) throw new Refused('too-big');
  return { source, demuxer, alpha: ALPHA_PIX_FMT.test(pixels) };
}

async function lookPhoto(file: string, number: string, setting: LookSetting) {
  const { tools, workDir, signal } = setting;
  const converted = HEIC_EXTENSIONS.includes(extensionOf(file))
    ? join(workDir, `heic-${number}.jpg`)
    : undefined;
  try {
    if (converted) {
      if (!tools.convertHeic) throw new Refused('heic');
      await tools.convertHeic(file, converted, signal);
    }
    const probed = await probePhoto(converted ?? file, setting);
    const head = await readHead(probed.source, PHOTO_HEAD_BYTES).catch(() => Buffer.alloc(0));
    const picture = { ...probed, orientation: exifOrientation(head) };
    const { facts, facePicture } = await measurePicture(picture, number, setting);
    const look: PhotoLook = {
      ...facts,
      ...takenOf(head),
      id: `p${number}`,
      file,
      path: file,
      fingerprint: await fingerprintFile(file),
      kind: 'photo',
      faces: [],
    };
    return { look, facePicture };
  } finally {
    await discard(converted);
  }
}

/** Rejects only after a stop and on a full disk, which is no fault of a file. A refused file gets no number. */
export async function lookPhotos(input: LookInput): Promise<{ photos: PhotoLook[]; refused: Refusal[] }> {
  const photos: PhotoLook[] = [];
  const refused: Refusal[] = [];
  const facePictures = new Map<PhotoLook, Buffer>();
  for (const file of input.files) {
    const number = String(input.firstNumber + photos.length).padStart(2, '0');
    try {
      if (kindOfFile(file) === 'video') {
        photos.push(await lookVideo(file, number, input));
      } else {
        const { look, facePicture } = await lookPhoto(file, number, input);
        photos.push(look);
        facePictures.set(look, facePicture);
      }
    } catch (error) {
      if (isDiskFull(error)) throw error;
      refused.push({ file, reason: error instanceof Refused ? error.reason : 'unreadable' });
    }
    input.signal.throwIfAborted();
    input.onProgress(photos.length + refused.length);
  }
  // Faces are searched in all photos at once, because each call starts a detector.
  const found = facePictures.size > 0 ? await findFacesIn([...facePictures.values()], input) : [];
  for (const [index, look] of [...facePictures.keys()].entries()) look.faces = facesOf(found[index]);
  return { photos, refused };
}
