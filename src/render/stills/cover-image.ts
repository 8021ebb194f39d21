/** A picture of up to three lines on a plain background, for posting beside a video. */

import { join } from 'node:path';
import { titleCardBackground } from '#ass/ass-colour.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { placeFinishedFile } from '#media/place-file.ts';
import { overlayLine } from '#shared/letters.ts';
import { DEFAULT_PLAY_RES } from '#shared/limits.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { type CardOptions, writeCardAssFile } from '../encode/cards.ts';
import { GLOBAL_ARGS } from '../encode/encode-args.ts';

export interface CoverImageServices {
  resolveMediaBinary: ResolveMediaBinary;
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
  getRenderFontsDir(): string | null;
  productName: string;
}

/** The first line is never empty, because the file is named after it. */
export function coverLines({ title, ending, candidate }: RenderPayload, productName: string) {
  const first = (...texts: (string | undefined)[]) =>
    texts.map((text = '') => overlayLine(text)).find(Boolean) ?? '';
  return {
    line1: first(title?.line1, candidate?.title, productName),
    line2: first(title?.line2, candidate?.hook),
    line3: first(ending?.brandName, ending?.message, ending?.contact),
  };
}

export async function drawCoverImage(
  payload: RenderPayload,
  outputPath: string,
  services: CoverImageServices,
): Promise<void> {
  const { title, ending, fontPreset, titleFontPreset, emphasisBold, canvasBackground } = payload;
  const card: CardOptions = {
    ...coverLines(payload, services.productName),
    line1Color: title?.line1Color ?? 'white',
    line2Color: title?.line2Color ?? 'yellow',
    accentColor: ending?.accentColor ?? 'yellow',
    titleSize: title?.line1Size ?? title?.size,
    line1Size: title?.line1Size,
    line2Size: title?.line2Size,
    align: title?.align,
    emphasisKeywords: title?.emphasisKeywords,
    emphasisBold,
    fontPreset,
    titleFontPreset,
  };
  const background = titleCardBackground(card, canvasBackground);
  card.line3Color = background === 'black' ? 'white' : 'ink';

  const tempDir = await services.createShortsTempDir();
  try {
    const assPath = await writeCardAssFile(tempDir, 'cover.ass', card);
    const picture = join(tempDir, 'cover.png');
    const { width, height } = DEFAULT_PLAY_RES;
    await runProcess(services.resolveMediaBinary('ffmpeg'), [
      ...[...GLOBAL_ARGS, '-f', 'lavfi', '-i', `color=c=${background}:s=${width}x${height}:r=1:d=1`],
      ...['-vf', `${buildAssFilter(assPath, services.getRenderFontsDir())},format=rgba`],
      ...['-frames:v', '1', '-update', '1', picture],
    ]);
    await placeFinishedFile(picture, outputPath);
  } finally {
    await services.dropRenderTempDir(tempDir);
  }
}
