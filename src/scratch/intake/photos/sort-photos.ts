/**
 * Determines the kind of each shrunk photo. A long detail picture also gets the parts that can be used instead of it.
 */
import type { Box } from '#geometry/crop-framing.ts';
import { readDemuxer } from '#media/pictures/picture-heads.ts';
import { bitmapOf } from '#media/pictures/upright.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { PhotoSlice, ShrunkPhoto, SortedPhoto } from '#shared/scratch/read-types.ts';
import type { TextDetector } from '#vision/finders/text-detector.ts';
import { classifyPhoto, detailSpans, isLong, isScreenShaped, type Span, sliceDetail } from './photo-kind.ts';
import { edgeVarianceOf } from './photo-measures.ts';
import { shrinkPhotos } from './shrink-photos.ts';

const SLICE_EDGE = 1280;
/** Pixels. In smaller copies, the text of a phone's screenshot couldn't be detected. */
const SCREEN_DETECT_WIDTH = 720;
/** Puts transparent parts on white, because ffmpeg would make them black. */
const ON_WHITE =
  'format=rgba,split[under][over];[under]lutrgb=r=255:g=255:b=255:a=255[white];[white][over]overlay=format=rgb';

interface SortServices {
  detect: TextDetector['detect'];
  /** Returns the program's standard output. */
  runFfmpeg(args: string[]): Promise<Buffer>;
  /** Returns the path of the file. */
  saveSlice(jpeg: Buffer, name: string): Promise<string>;
  /** Distinguishes the files of different requests. */
  stamp: string;
}

/** The format is given explicitly, so that neither the file's name nor its content can select another one. */
const jpegArgs = (filePath: string, filter: string) => [
  ...['-v', 'error', '-f', readDemuxer(filePath) ?? 'gif', '-i', filePath, '-vf', `${filter},${ON_WHITE}`],
  ...['-frames:v', '1', '-q:v', '4', '-f', 'image2pipe', '-vcodec', 'mjpeg', 'pipe:1'],
];

/** ffmpeg cuts one part at a time, so that the core never holds the whole picture. */
function sliceArgs(filePath: string, { top, bottom }: Span): string[] {
  const [height, from] = [bottom - top, top].map((share) => decimalText(roundTo(share, 4)));
  const scale = `scale='if(gt(iw,ih),${SLICE_EDGE},-2)':'if(gt(iw,ih),-2,${SLICE_EDGE})'`;
  return jpegArgs(filePath, `crop=iw:ih*${height}:0:ih*${from},${scale}`);
}

/** A photo that can't be sorted is returned unchanged. `paths` is the list of the original files. */
export async function classifyHeld(
  photos: readonly ShrunkPhoto[],
  paths: readonly string[],
  { detect, runFfmpeg, saveSlice, stamp }: SortServices,
): Promise<SortedPhoto[]> {
  async function jpegOf(args: string[]): Promise<Buffer | null> {
    const jpeg = await runFfmpeg(args).catch(() => null);
    return jpeg?.length ? jpeg : null;
  }

  /** Returns null when text detection isn't available. */
  async function boxesOf(jpeg: Buffer): Promise<Box[] | null> {
    const sample = (await detect([jpeg]).catch(() => null))?.[0];
    return sample && !sample.unread ? sample.boxes : null;
  }

  async function slicesOf({ index, width, height }: ShrunkPhoto, source: string): Promise<PhotoSlice[]> {
    const cuts: (Buffer | null)[] = [];
    const boxesPerSlice: (Box[] | null)[] = [];
    for (const span of detailSpans(width, height)) {
      const cut = await jpegOf(sliceArgs(source, span));
      cuts.push(cut);
      boxesPerSlice.push(cut && (await boxesOf(cut)));
    }
    const slices: PhotoSlice[] = [];
    for (const { top, bottom, position } of sliceDetail({ width, height, boxesPerSlice })) {
      const path = await saveSlice(cuts[position]!, `slice-${stamp}-${index}-${position}.jpg`).catch(
        () => null,
      );
      const [small] = (await shrinkPhotos([path])).photos;
      if (!path || !small) continue;
      slices.push({
        top: roundTo(top, 3),
        bottom: roundTo(bottom, 3),
        path,
        base64: small.base64,
        width: small.width,
        height: small.height,
      });
    }
    return slices;
  }

  async function sortOne(photo: ShrunkPhoto): Promise<SortedPhoto> {
    const source = paths[photo.index]!;
    if (isLong(photo)) {
      const detail: SortedPhoto = { ...photo, kind: 'detail', textShare: 0, pick: false };
      const slices = await slicesOf(photo, source);
      return slices.length > 0 ? { ...detail, slices } : detail;
    }
    const shrunk = Buffer.from(photo.base64, 'base64');
    const larger = isScreenShaped(photo)
      ? await jpegOf(jpegArgs(source, `scale=${SCREEN_DETECT_WIDTH}:-2`))
      : null;
    const [boxes, pixels] = await Promise.all([boxesOf(larger ?? shrunk), bitmapOf(shrunk)]);
    const edgeVariance = pixels ? edgeVarianceOf(pixels.bitmap, pixels.width, pixels.height) : 1;
    const { width, height } = photo;
    return { ...photo, ...classifyPhoto({ width, height, boxes: boxes ?? [], edgeVariance }) };
  }

  const sorted: SortedPhoto[] = [];
  for (const photo of photos) sorted.push(await sortOne(photo).catch(() => photo));
  return sorted;
}
