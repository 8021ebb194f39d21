/*
 * Fits pictures into equal cells and lays them row by row on a plain ground.
 */
import sharp from 'sharp';

/** Puts pictures, given as paths or bytes, side by side into one file. */
export async function contactSheet(
  path,
  pictures,
  { columns, width, height = width, background = '#808080', fit = 'contain' },
) {
  // Each picture is 8 smaller than its cell and set in by 4. With 3 columns, index 4 lands in the
  // second row's middle.
  const cells = await Promise.all(
    pictures.map(async (picture, index) => ({
      input: await sharp(picture)
        .resize(width - 8, height - 8, { fit, background: '#0000' })
        .png()
        .toBuffer(),
      left: (index % columns) * width + 4,
      top: Math.floor(index / columns) * height + 4,
    })),
  );
  // A started row counts in full: 7 pictures in 3 columns need 3 rows.
  const size = { width: columns * width, height: Math.ceil(pictures.length / columns) * height };
  await sharp({ create: { ...size, channels: 3, background } })
    .composite(cells)
    .toFile(path);
}
