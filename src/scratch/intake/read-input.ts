/**
 * Reads a link, a document, photos or videos, and notes which files the user has given. Only counts and reasons are
 * logged, never a link, a text or a name.
 */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { sourceFileStats } from '#media/source-path.ts';
import { textOf } from '#shared/record.ts';
import {
  type LinkPhoto,
  PAGES_MAX,
  type PhotoKind,
  SCRATCH_PHOTOS_MAX,
  SCRATCH_VIDEOS_MAX,
  type ScratchReadAnswer,
  type ScratchReadAnswers,
  type ShrinkResult,
  type SortedPhoto,
  type VideosReadResult,
} from '#shared/scratch/read-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import type { FaceDetector } from '#vision/detect/face-sample.ts';
import type { TextDetector } from '#vision/finders/text-detector.ts';
import { writeWhole } from '../run/materials/place.ts';
import { copyOwnPhoto, copyOwnVideo } from '../run/record/own-copies.ts';
import { readDoc } from './documents/read-doc.ts';
import type { LinkReader } from './links/link-reader.ts';
import { spreadPick } from './photos/photo-kind.ts';
import { shrinkPages, shrinkPhotos } from './photos/shrink-photos.ts';
import { classifyHeld } from './photos/sort-photos.ts';
import { addPicked, type PickedPaths, realPathOf } from './picked-paths.ts';
import { readOwnVideo } from './videos/read-own-video.ts';
import type { RunMedia } from './videos/video-input.ts';

const LINK_LENGTH_MAX = 2000;
const PHOTO_PATHS_MAX = 20;
/** This many first photos of a link are marked as showing the product. */
const PRODUCT_MARKS = 3;

export interface ReadServices {
  /** The church edition reads only a link's text, doesn't sort photos and accepts no videos, but it reads bulletins. */
  isChurch: boolean;
  /** Returns the folder for files that are made while reading, before there is a flow. */
  heldDir(): string;
  links(): Promise<LinkReader>;
  runMedia: RunMedia;
  newTextDetector(): TextDetector | undefined;
  newFaceDetector(): FaceDetector | undefined;
  log(line: string): void;
}

type Reading = PickedPaths & ReadServices;
type ReadVideo = VideosReadResult['videos'][number];

const newStamp = () => randomUUID().slice(0, 8);
const textsOf = (list: unknown) =>
  Array.isArray(list) ? list.filter((each): each is string => typeof each === 'string') : [];

const countsOf = ({ photos, failed, dropped }: ShrinkResult) =>
  `${photos.length} failed ${failed.length} dropped ${dropped}`;

async function madeHeldDir({ heldDir }: Reading): Promise<string> {
  await mkdir(heldDir(), { recursive: true });
  return heldDir();
}

async function scratchSortPhotos(
  { photos }: ShrinkResult,
  paths: readonly string[],
  reading: Reading,
): Promise<SortedPhoto[]> {
  if (reading.isChurch || photos.length === 0) return photos;
  const detector = reading.newTextDetector();
  try {
    return await classifyHeld(photos, paths, {
      detect: async (jpegs) => detector?.detect(jpegs) ?? null,
      runFfmpeg: (args) => reading.runMedia('ffmpeg', args, {}),
      async saveSlice(jpeg, name) {
        const path = join(reading.heldDir(), name);
        await writeWhole(path, jpeg);
        await addPicked(reading.scratchPickedPhotos, path);
        return path;
      },
      stamp: newStamp(),
    });
  } finally {
    detector?.dispose();
  }
}

/**
 * The same photo or video is kept once, so that the page recognises it. Another one may have the same path later, such as
 * the first picture on the next memory card.
 */
async function keptFolderOf(given: string, { heldDir }: Reading): Promise<string> {
  const { size, mtimeMs } = (await sourceFileStats(given)) ?? {};
  return join(heldDir(), `own-${fnv1aKey(`${given} ${size} ${mtimeMs}`)}`);
}

async function keptPhoto(photo: SortedPhoto, given: string, reading: Reading): Promise<SortedPhoto> {
  const path = await copyOwnPhoto(given, await keptFolderOf(given, reading));
  await addPicked(reading.scratchPickedPhotos, path);
  return { ...photo, path };
}

async function keptVideo(video: ReadVideo, reading: Reading): Promise<ReadVideo> {
  const path = await copyOwnVideo(video.path, await keptFolderOf(video.path, reading));
  await addPicked(reading.scratchPickedVideos, path);
  return { ...video, path };
}

async function readPhotos(paths: readonly string[], reading: Reading): Promise<ShrinkResult<SortedPhoto>> {
  const shrunk = await shrinkPhotos(paths);
  for (const { index } of shrunk.photos) await addPicked(reading.scratchPickedPhotos, paths[index]);
  return { ...shrunk, photos: await scratchSortPhotos(shrunk, paths, reading) };
}

/** When a path is a link to a video, the answer contains the real path. */
async function readVideos(paths: readonly string[], reading: Reading): Promise<VideosReadResult> {
  const result: VideosReadResult = { ok: true, videos: [], failed: [] };
  if (paths.length === 0) return result;
  const outDir = await madeHeldDir(reading);
  const faceDetector = reading.newFaceDetector();
  try {
    for (const [index, given] of paths.entries()) {
      const path = await realPathOf(given);
      const read = path ? await readOwnVideo(path, { run: reading.runMedia, outDir, faceDetector }) : null;
      if (read?.ok) {
        reading.scratchPickedVideos.add(read.video.path);
        result.videos.push({ ...read.video, index });
      } else {
        result.failed.push({ index, reason: read?.reason ?? 'unreadable' });
      }
    }
    return result;
  } finally {
    faceDetector?.dispose();
  }
}

async function readLinkText(url: string, { links, log }: Reading): Promise<ScratchReadAnswers['link']> {
  const read = await (await links()).readText(url);
  log(read.ok ? `link ok ${read.text.length}` : `link ${read.reason}`);
  return read;
}

async function readLinkMaterial(link: string, reading: Reading): Promise<ScratchReadAnswers['link']> {
  const reader = await reading.links();
  const read = await reader.readWithMedia(link, { dir: await madeHeldDir(reading), stamp: newStamp() });
  if (!read.ok) {
    reading.log(`link ${read.reason}${read.shop ? ' shop' : ''}${read.place ? ' place' : ''}`);
    return read;
  }
  const { url, title, text, facts, via } = read;

  const images = spreadPick(read.images, SCRATCH_PHOTOS_MAX);
  const sorted = await readPhotos(
    images.map(({ path }) => path),
    reading,
  );
  const soldKinds: PhotoKind[] = read.app
    ? ['product', 'screen']
    : facts.price === undefined
      ? []
      : ['product'];
  const sold = sorted.photos.filter(({ kind }) => kind && soldKinds.includes(kind)).slice(0, PRODUCT_MARKS);
  const photos = sorted.photos.map((photo) => {
    const { path, space } = images[photo.index]!;
    const marked: LinkPhoto = { ...photo, path };
    if (space) marked.space = true;
    if (sold.includes(photo)) marked.product = true;
    return marked;
  });

  const readable = await readVideos(
    read.videos.map(({ path }) => path),
    reading,
  );
  const videos = readable.videos.map((video, index) => ({ ...video, index }));

  reading.log(`link ok ${text.length} ${via} photos ${photos.length} videos ${videos.length}`);
  return { ok: true, url, title, text, facts, photos, videos, via };
}

/**
 * Returns a reason for invalid input. Rejects only for errors of the machine, for example when a folder can't be
 * created.
 */
export async function readInput(
  request: { kind?: unknown; url?: unknown; path?: unknown; paths?: unknown },
  picked: PickedPaths,
  services: ReadServices,
): Promise<ScratchReadAnswer> {
  const reading = { ...picked, ...services };
  const { isChurch, log } = services;
  const { kind } = request;
  const paths = textsOf(request.paths);

  if (kind === 'link') {
    const url = textOf(request.url).slice(0, LINK_LENGTH_MAX);
    return isChurch ? readLinkText(url, reading) : readLinkMaterial(url, reading);
  }
  if (kind === 'doc') {
    const doc = await readDoc(textOf(request.path));
    if (doc.ok) log('pdf' in doc ? `doc ok pdf ${doc.pages}` : `doc ok text ${doc.text.length}`);
    else log(`doc ${doc.reason}`);
    return doc;
  }
  if (kind === 'photos') {
    const read = await readPhotos(paths.slice(0, PHOTO_PATHS_MAX), reading);
    log(`photos ${countsOf(read)}`);
    const kept = read.photos.map((photo) => keptPhoto(photo, paths[photo.index]!, reading));
    return { ...read, photos: await Promise.all(kept) };
  }
  if (kind === 'pages' && isChurch) {
    const read = await shrinkPages(paths.slice(0, PAGES_MAX));
    log(`pages ${countsOf(read)}`);
    return read;
  }
  if (kind === 'videos' && !isChurch) {
    const read = await readVideos(paths.filter(isAbsolute).slice(0, SCRATCH_VIDEOS_MAX), reading);
    log(`videos ${read.videos.length} failed ${read.failed.length}`);
    return { ...read, videos: await Promise.all(read.videos.map((video) => keptVideo(video, reading))) };
  }
  return { ok: false, reason: 'failed' };
}
