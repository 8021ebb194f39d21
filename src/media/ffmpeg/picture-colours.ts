/**
 * Films are stored with BT.709 colours, most other pictures with BT.601, where the same values mean other colours.
 * Older releases of ffmpeg always draw texts and canvases in BT.601. So every filter graph works in BT.601: sources are
 * converted to it first, and the result of a film's graph is converted to BT.709 once at the end.
 */
import { writeFile } from 'node:fs/promises';
import { finiteNumber } from '#shared/numbers.ts';
import { escapeFilterPath } from './ffmpeg-paths.ts';
import { type HdrTransfer, hdrCube } from './hdr-cube.ts';

export interface PictureColours {
  /** Name for the `colorspace` filter. Null for BT.601 and for pictures without such a colour matrix. */
  matrix: 'bt709' | 'smpte240m' | 'bt2020' | null;
  fullRange: boolean;
  hdr: HdrTransfer | null;
  /** Primaries that are stronger than those of ordinary screens. Some phones record with them. */
  wide?: string | null;
}

const MATRICES: Readonly<Record<string, PictureColours['matrix']>> = {
  bt709: 'bt709',
  smpte240m: 'smpte240m',
  bt2020nc: 'bt2020',
  bt2020c: 'bt2020',
};
const HDR_TRANSFERS: Readonly<Record<string, HdrTransfer>> = { 'arib-std-b67': 'hlg', smpte2084: 'pq' };
const WIDE_PRIMARIES: readonly unknown[] = ['smpte431', 'smpte432', 'bt2020'];
/** Browsers record these codecs without naming the colours. They are BT.601 at any size. */
const UNTAGGED_BT601_CODECS = ['vp8', 'vp9', 'av1'];
const HD_HEIGHT = 720;

/**
 * Reads the colours of a video stream from ffprobe's output. Missing facts are guessed as browsers do, so that the film
 * looks like the editor.
 */
export function pictureColours(stream: Record<string, unknown> | undefined): PictureColours {
  const { color_space: space, color_transfer: transfer, color_range: range, pix_fmt: format } = stream ?? {};
  const primaries = stream?.color_primaries;
  const fullRange = range === 'pc' || String(format).startsWith('yuvj');
  const untold = space === undefined || space === 'unknown' || space === 'reserved';
  const guessed =
    !fullRange &&
    (finiteNumber(stream?.height) ?? 0) >= HD_HEIGHT &&
    !UNTAGGED_BT601_CODECS.includes(String(stream?.codec_name)) &&
    String(format).startsWith('yuv');
  return {
    matrix: untold ? (guessed ? 'bt709' : null) : (MATRICES[String(space)] ?? null),
    fullRange,
    hdr: HDR_TRANSFERS[String(transfer)] ?? null,
    wide: WIDE_PRIMARIES.includes(primaries) ? String(primaries) : null,
  };
}

/**
 * Returns the filter that converts a source for use in a graph, or an empty string when none is needed. The filter may
 * read a file at `cubePath`.
 */
export async function toDrawingColours(
  colours: Promise<PictureColours | null>,
  cubePath: string,
): Promise<string> {
  const { matrix, fullRange, hdr, wide } = (await colours) ?? {};
  if (hdr) {
    await writeFile(cubePath, hdrCube(hdr));
    return [
      // `lut3d` is several times faster with 16 bits than with 8 or 10.
      'scale=in_color_matrix=bt2020,format=gbrp16',
      `lut3d='${escapeFilterPath(cubePath)}'`,
      'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p',
      'setparams=range=tv:color_primaries=bt470bg:color_trc=smpte170m:colorspace=bt470bg',
    ].join(',');
  }
  if (!matrix && !fullRange && !wide) return '';
  const from = `iall=${matrix ?? 'bt601-6-625'}`;
  const primaries = wide ? `iprimaries=${wide}:itrc=srgb:primaries=bt709:trc=srgb` : 'fast=1';
  // The filter refuses odd sizes, which scaled pictures may have. Even sizes stay unchanged. The range is read from each
  // picture, since older releases of ffmpeg already change it where they scale a VP9, AV1 or MPEG-4 video.
  return `scale=2*round(iw/2):2*round(ih/2),colorspace=${from}:all=bt601-6-625:range=tv:format=yuv420p:${primaries}`;
}

/**
 * Returns the filters that convert the colours of a transparent source. Those for other sources would make it opaque.
 */
export async function toSeeThroughColours(colours: Promise<PictureColours | null>): Promise<string> {
  const { matrix } = (await colours) ?? {};
  return `${matrix ? `scale=in_color_matrix=${matrix},` : ''}format=rgba`;
}

/** For PNG pictures. ffmpeg would write a video's gamma into them, with which browsers show them too light. */
export const PNG_COLOURS = 'setparams=color_primaries=unknown:color_trc=unknown';

export const FILM_COLOURS = 'colorspace=iall=bt601-6-625:irange=tv:all=bt709:range=tv:format=yuv420p:fast=1';

/** Labels a picture that already has a film's colours. */
export const TAG_BT709 = 'setparams=range=tv:color_primaries=bt709:color_trc=bt709:colorspace=bt709';

export const hasFilmColours = ({ matrix, fullRange, hdr, wide }: PictureColours) =>
  matrix === 'bt709' && !fullRange && !hdr && !wide;

/** Returns the filters for a source of even size that becomes a film without anything drawn on it. */
export async function asFilmColours(colours: PictureColours, cubePath: string): Promise<string> {
  if (hasFilmColours(colours)) return TAG_BT709;
  return [await toDrawingColours(Promise.resolve(colours), cubePath), FILM_COLOURS].filter(Boolean).join();
}

/** Adds the final colour conversion to the graph of a film's picture. */
export function toFilmColours(graph: string): string {
  return graph.replace(/\[v\]$/, `[drawn];[drawn]${FILM_COLOURS}[v]`);
}

/** For a film made only of JPEG pictures, which are BT.601 with full range. */
export const JPEG_TO_FILM_COLOURS =
  'colorspace=iall=bt601-6-625:irange=pc:all=bt709:range=tv:format=yuv420p:fast=1';
