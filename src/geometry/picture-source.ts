/** Reads photos in a filter graph by itself (`movie=`). */

/** A playlist with a picture's name would show the user's other files, so only pictures are read. */
const PICTURE_FORMATS = 'png_pipe,jpeg_pipe,webp_pipe,webp_anim,gif,bmp_pipe,tiff_pipe,image2,apng,mov';

/** Returns the source of a picture whose path is escaped for a graph. */
export const pictureSource = (escapedPath: string) =>
  `movie='${escapedPath}':format_opts='format_whitelist=${PICTURE_FORMATS}'`;

/** ffmpeg applies the EXIF orientation only to its regular inputs, which must not be turned twice. */
const EXIF_TURNS: Readonly<Record<number, string>> = {
  2: 'hflip',
  3: 'hflip,vflip',
  4: 'vflip',
  5: 'transpose=0',
  6: 'transpose=1',
  7: 'transpose=3',
  8: 'transpose=2',
};

/** The filter that turns the picture. Empty when it is upright. */
export function exifTurnFilter(orientation: number | null | undefined): string {
  return EXIF_TURNS[orientation ?? 1] ?? '';
}

/** The same filter with a leading comma, to follow the picture's source in a graph. */
export function exifTurnSuffix(orientation: number | null | undefined): string {
  const turn = exifTurnFilter(orientation);
  return turn && `,${turn}`;
}
