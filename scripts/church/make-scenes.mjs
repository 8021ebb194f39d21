// Makes the church edition's backdrops, marks and the clip of its template sample: node scripts/church/make-scenes.mjs.
// Projects name a picture by its file, so a name never changes.
import { execFileSync } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { build } from 'esbuild';
import puppeteer from 'puppeteer-core';
import sharp from 'sharp';
import { BACKDROPS } from './scenes/backdrops.mjs';

/**
 * The keys are the ids to draw and the names of the files. Their order here is the order in
 * `labels.json`.
 */
const MARK_LABELS = {
  cross: '십자가',
  bible: '성경',
  dove: '비둘기',
  fish: '물고기',
  lamp: '등불',
  wheat: '밀 이삭',
  chapel: '예배당',
};
/**
 * 3 seconds at 15 frames each make 45 frames.
 */
const [CLIP_SECONDS, FRAME_RATE] = [3, 15];

async function folder(name) {
  await mkdir(`assets/church/${name}`, { recursive: true });
  return `assets/church/${name}`;
}

/**
 * The page is empty and gets its code as one piece of text, so the modules are bundled into a
 * plain script and kept in memory.
 */
const { outputFiles } = await build({
  entryPoints: ['scripts/church/scenes/main.mjs'],
  bundle: true,
  format: 'iife',
  write: false,
});
const browser = await puppeteer.launch({
  executablePath: process.env.QX_DESKTOP_BROWSER ?? '/usr/bin/chromium',
  args: ['--no-sandbox'],
});
try {
  const page = await browser.newPage();
  await page.addScriptTag({ content: outputFiles[0].text });
  // `evaluate` hands its result over as JSON, which has no type for bytes, so the picture travels
  // as base64.
  const draw = async (...what) =>
    Buffer.from(await page.evaluate((args) => globalThis.drawPicture(...args), what), 'base64');
  const packed = { compressionLevel: 9, adaptiveFiltering: true };

  const backdrops = await folder('canvas-backgrounds');
  for (const id of Object.keys(BACKDROPS)) {
    // A backdrop fills its whole picture and needs no alpha channel. The marks below keep theirs.
    await sharp(await draw(id, 1080, 1920))
      .removeAlpha()
      .png(packed)
      .toFile(`${backdrops}/${id}.png`);
  }

  const marks = await folder('denomination-marks');
  for (const id of Object.keys(MARK_LABELS))
    await sharp(await draw(id, 512, 512))
      .png(packed)
      .toFile(`${marks}/${id}.png`);
  await writeFile(`${marks}/labels.json`, `${JSON.stringify({ order: MARK_LABELS }, null, 2)}\n`);

  const frames = [];
  // The last argument is the time in seconds: frame 15 is drawn for 1, and the last for about
  // 2.93.
  for (let frame = 0; frame < CLIP_SECONDS * FRAME_RATE; frame++)
    frames.push(await draw('sermon', 1920, 1080, frame / FRAME_RATE));
  // Split at white space below, so no argument may contain any. The `scale` filter converts the
  // colours to BT.709, while the three `-color` options only label the clip as such. Both are
  // needed for players to show the right colours.
  const args = `-v error -y -framerate ${FRAME_RATE} -f image2pipe -i - -vf scale=out_color_matrix=bt709:out_range=tv,format=yuv420p
    -c:v libx264 -preset slow -crf 18 -tune animation -colorspace bt709 -color_primaries bt709 -color_trc bt709
    -fflags +bitexact -movflags +faststart ${await folder('template-sample')}/pulpit.mp4`;
  // The frames arrive on standard input as whole pictures in a row, and all of them are in memory
  // at once.
  execFileSync('ffmpeg', args.split(/\s+/), { input: Buffer.concat(frames) });
} finally {
  await browser.close();
}
