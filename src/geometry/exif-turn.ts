/**
 * Turns photos upright that a filter graph reads itself (`movie=`): ffmpeg heeds the EXIF orientation only of
 * pictures that it gets as inputs, and those must not be turned twice.
 */
const EXIF_TURNS: Readonly<Record<number, string>> = {
  2: 'hflip',
  3: 'hflip,vflip',
  4: 'vflip',
  5: 'transpose=0',
  6: 'transpose=1',
  7: 'transpose=3',
  8: 'transpose=2',
};

/** Empty for a picture that stands upright. */
export function exifTurnFilter(orientation: number | null | undefined): string {
  return EXIF_TURNS[orientation ?? 1] ?? '';
}

/** The same, to be written right behind the source of the picture. */
export function exifTurnSuffix(orientation: number | null | undefined): string {
  const turn = exifTurnFilter(orientation);
  return turn && `,${turn}`;
}
