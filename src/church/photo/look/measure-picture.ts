/** Makes a picture's upright copies and all measurements in a single run of ffmpeg. */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { exifTurnFilter } from '#geometry/picture-source.ts';
import { unlessAborted } from '#kit/time-limit.ts';
import { imageSize } from '#media/pictures/picture-heads.ts';
import { discard } from '../files.ts';
import {
  FACE_SIDE,
  fitInside,
  jpegOutput,
  type LookSetting,
  PHOTO_LONG_SIDE,
  Refused,
  shortSideAt,
} from './item.ts';
import { dhashOf, lumaOf, personOf, SHARP_SIDE, sharpnessOf, toneOf } from './measures.ts';

const PHOTO_THUMB_SHORT_SIDE = 240;
const PHOTO_PERSON_WIDTH = 256;
/** Puts transparent parts on white: each channel becomes c·a + 255·(1 − a). */
const FLATTEN_ON_WHITE = 'format=rgba,negate,premultiply=inplace=1,negate';
/**
 * ffmpeg may succeed with only half a picture, so its log is searched for decoding errors. Only lines of the decoder
 * count, because others contain file names. Lines before decoding are ignored too, since ffmpeg may report an error
 * there for an intact picture.
 */
const DECODE_BROKEN =
  /^Stream mapping:[\s\S]*^(\[.+ @ \w+\] .*(EOI missing|overread|corrupt)|Error while decoding)/im;

interface Picture {
  source: string;
  demuxer: string;
  /** EXIF orientation of the picture. */
  orientation: number;
  alpha: boolean;
}

type Outputs = Record<'norm' | 'thumb' | 'face' | 'person' | 'gray' | 'hash', string>;

function shrinkArgs({ source, demuxer, orientation, alpha }: Picture, to: Outputs): string[] {
  const lead = [exifTurnFilter(orientation), alpha && FLATTEN_ON_WHITE, 'split=4[n0][t0][m0][p0]'];
  const graph = [
    `[0:v]${lead.filter(Boolean).join(',')}`,
    `[n0]${fitInside(PHOTO_LONG_SIDE)},format=yuvj420p[norm]`,
    `[t0]${shortSideAt(`min(${PHOTO_THUMB_SHORT_SIDE},min(iw,ih))`)},format=yuvj420p[thumb]`,
    `[m0]${fitInside(FACE_SIDE)},format=yuvj420p,split=4[face][s0][g0][h0]`,
    '[s0]signalstats,metadata=mode=print[stats]',
    `[g0]scale=${SHARP_SIDE}:${SHARP_SIDE}:flags=area,format=gray[gray]`,
    '[h0]scale=9:8:flags=area,format=gray[hash]',
    `[p0]scale=${PHOTO_PERSON_WIDTH}:-2,format=rgba[person]`,
  ];
  const raw = (pad: keyof Outputs) => ['-map', `[${pad}]`, '-frames:v', '1', '-f', 'rawvideo', to[pad]];
  return [
    ...['-hide_banner', '-nostats', '-v', 'info', '-xerror', '-y'],
    // Automatic rotation is off, because the filter graph turns the picture.
    ...[
      '-noautorotate',
      '-err_detect',
      'explode',
      '-f',
      demuxer,
      '-i',
      source,
      '-filter_complex',
      graph.join(';'),
    ],
    ...jpegOutput('norm', 2, to.norm),
    ...jpegOutput('thumb', 3, to.thumb),
    ...jpegOutput('face', 3, to.face),
    ...['-map', '[stats]', '-frames:v', '1', '-f', 'null', '-'],
    ...raw('person'),
    ...raw('gray'),
    ...raw('hash'),
  ];
}

async function personIn(rgba: Buffer, { findPerson, signal }: LookSetting) {
  const height = Math.floor(rgba.length / (4 * PHOTO_PERSON_WIDTH));
  if (height === 0) return null;
  const found = findPerson(rgba, PHOTO_PERSON_WIDTH, height).catch(() => null);
  return personOf(await unlessAborted(found, signal), PHOTO_PERSON_WIDTH, height);
}

/** Writes a large and a small copy into the run's folder. After a failure no files remain. */
export async function measurePicture(picture: Picture, number: string, setting: LookSetting) {
  const { tools, workDir, signal } = setting;
  const pathOf = (name: string, extension: string) => join(workDir, `${name}-${number}.${extension}`);
  const to: Outputs = {
    norm: pathOf('norm', 'jpg'),
    thumb: pathOf('thumb', 'jpg'),
    face: pathOf('face', 'jpg'),
    person: pathOf('person', 'rgba'),
    gray: pathOf('gray', 'raw'),
    hash: pathOf('hash', 'raw'),
  };
  try {
    const { stderr: log } = await tools.ffmpeg(shrinkArgs(picture, to), { signal });
    const size = imageSize(await readFile(to.norm));
    if (DECODE_BROKEN.test(log) || !size) throw new Refused('unreadable');
    const gray = await readFile(to.gray);
    const facts = {
      normPath: to.norm,
      thumbPath: to.thumb,
      width: size.width,
      height: size.height,
      luma: lumaOf(log),
      tone: toneOf(log),
      sharp: sharpnessOf(gray),
      print: createHash('sha1').update(gray).digest('hex'),
      hash: dhashOf(await readFile(to.hash)),
      person: await personIn(await readFile(to.person), setting),
    };
    return { facts, facePicture: await readFile(to.face) };
  } catch (error) {
    await discard(to.norm, to.thumb);
    throw error;
  } finally {
    await discard(to.face, to.person, to.gray, to.hash);
  }
}
