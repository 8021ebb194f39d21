/**
 * Films come and go by BT.709, other pictures by BT.601, and the same numbers are other colours there. Older releases
 * of ffmpeg draw texts and canvases by BT.601 whatever the picture says. So every graph works by BT.601: sources are
 * brought to it on their way in, and what leaves a graph for a film is turned into BT.709, once.
 */
import { writeFile } from 'node:fs/promises';
import { finiteNumber } from '#shared/numbers.ts';
import { escapeFilterPath } from './ffmpeg-paths.ts';
import { type HdrTransfer, hdrCube } from './hdr-cube.ts';

export interface PictureColours {
  /** As the `colorspace` filter calls it; null for BT.601 and for pictures without such numbers. */
  matrix: 'bt709' | 'smpte240m' | 'bt2020' | null;
  fullRange: boolean;
  hdr: HdrTransfer | null;
}

const MATRICES: Readonly<Record<string, PictureColours['matrix']>> = {
  bt709: 'bt709',
  smpte240m: 'smpte240m',
  bt2020nc: 'bt2020',
  bt2020c: 'bt2020',
};
const HDR_TRANSFERS: Readonly<Record<string, HdrTransfer>> = { 'arib-std-b67': 'hlg', smpte2084: 'pq' };
/** What browsers record says nothing, and is BT.601 in any size. */
const UNTAGGED_BT601_CODECS = ['vp8', 'vp9', 'av1'];
const HD_HEIGHT = 720;

/**
 * Of a video stream in ffprobe's list. What it does not tell is guessed as browsers do: the film shows what the
 * editor shows.
 */
export function pictureColours(stream: Record<string, unknown> | undefined): PictureColours {
  const { color_space: space, color_transfer: transfer, color_range: range, pix_fmt: format } = stream ?? {};
  const untold = space === undefined || space === 'unknown' || space === 'reserved';
  const guessed =
    (finiteNumber(stream?.height) ?? 0) >= HD_HEIGHT &&
    !UNTAGGED_BT601_CODECS.includes(String(stream?.codec_name)) &&
    String(format).startsWith('yuv');
  return {
    matrix: untold ? (guessed ? 'bt709' : null) : (MATRICES[String(space)] ?? null),
    fullRange: range === 'pc' || String(format).startsWith('yuvj'),
    hdr: HDR_TRANSFERS[String(transfer)] ?? null,
  };
}

/** The filter that brings a source into a graph; empty for one that needs none. It may read a file at `cubePath`. */
export async function toDrawingColours(
  colours: Promise<PictureColours | null>,
  cubePath: string,
): Promise<string> {
  const { matrix, fullRange, hdr } = (await colours) ?? {};
  if (hdr) {
    await writeFile(cubePath, hdrCube(hdr));
    return [
      'scale=in_color_matrix=bt2020,format=gbrp10',
      `lut3d='${escapeFilterPath(cubePath)}'`,
      'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p',
      'setparams=range=tv:color_primaries=bt470bg:color_trc=smpte170m:colorspace=bt470bg',
    ].join(',');
  }
  if (!matrix && !fullRange) return '';
  const from = `iall=${matrix ?? 'bt601-6-625'}:irange=${fullRange ? 'pc' : 'tv'}`;
  // The filter refuses odd sizes, which a picture may have that was scaled to fit. Even ones pass as they are.
  return `scale=2*round(iw/2):2*round(ih/2),colorspace=${from}:all=bt601-6-625:range=tv:format=yuv420p:fast=1`;
}

/** The same for a source with see-through parts, which the filters above would make solid. */
export async function toSeeThroughColours(colours: Promise<PictureColours | null>): Promise<string> {
  const { matrix } = (await colours) ?? {};
  return `${matrix ? `scale=in_color_matrix=${matrix},` : ''}format=rgba`;
}

export const FILM_COLOURS = 'colorspace=iall=bt601-6-625:irange=tv:all=bt709:range=tv:format=yuv420p:fast=1';

/** Names the colours of a picture that has a film's already. */
export const TAG_BT709 = 'setparams=range=tv:color_primaries=bt709:color_trc=bt709:colorspace=bt709';

export const hasFilmColours = ({ matrix, fullRange, hdr }: PictureColours) =>
  matrix === 'bt709' && !fullRange && !hdr;

/** The filters for a source of even size that becomes a film with nothing drawn on it. */
export async function asFilmColours(colours: PictureColours, cubePath: string): Promise<string> {
  if (hasFilmColours(colours)) return TAG_BT709;
  return [await toDrawingColours(Promise.resolve(colours), cubePath), FILM_COLOURS].filter(Boolean).join();
}

/** Ends the graph of a film's picture. */
export function toFilmColours(graph: string): string {
  return graph.replace(/\[v\]$/, `[drawn];[drawn]${FILM_COLOURS}[v]`);
}

/** For a film that is made of JPEG pictures alone, which are BT.601 in the full range. */
export const JPEG_TO_FILM_COLOURS =
  'colorspace=iall=bt601-6-625:irange=pc:all=bt709:range=tv:format=yuv420p:fast=1';
