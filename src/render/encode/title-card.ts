/**
 * Draws the title on its card like the titles over the video, with the user's fonts, boxes and outlines. Here it is in
 * the middle and as wide as the frame allows.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { titleCardBackground } from '#ass/ass-colour.ts';
import type { PlayRes, TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { cardInk } from './card-ink.ts';
import type { FileRenderServices } from './render-file.ts';

interface TitleCard {
  title: TitlePayload;
  payload: RenderPayload;
  playRes: PlayRes;
  seconds: number;
}

/** Writes the card's subtitle document into a folder of its own, and returns its path. */
export async function writeTitleCard(
  writeAssSubtitles: FileRenderServices['writeAssSubtitles'],
  tempDir: string,
  { title, payload, playRes, seconds }: TitleCard,
): Promise<string> {
  const folder = join(tempDir, 'title-card');
  await mkdir(folder, { recursive: true });
  const { fontPreset, titleFontPreset, emphasisBold, backgroundStrength } = payload;
  const path = await writeAssSubtitles(folder, {}, seconds, 'blur-background', {
    title: titleOnCard(title, payload),
    titleCard: true,
    // A bar is meant for the edge of the frame. A box without a colour of its own darkens the video behind it.
    titleBackground: hasBox(title, payload) ? 'box' : 'none',
    fontPreset,
    titleFontPreset,
    emphasisBold,
    backgroundStrength,
    playRes,
  });
  return path!;
}

const hasBox = ({ boxColor }: TitlePayload, { titleBackground = 'none' }: RenderPayload) =>
  boxColor !== undefined && titleBackground !== 'none';

function titleOnCard(title: TitlePayload, payload: RenderPayload): TitlePayload {
  // A box keeps its own padding, which is an outline, too.
  const ink =
    hasBox(title, payload) || title.outline
      ? null
      : cardInk(titleCardBackground(title, payload.canvasBackground));
  const { line1Color, line2Color, line3Color } = title;
  return {
    ...title,
    ...(ink && {
      line1Color: ink(line1Color),
      line2Color: ink(line2Color),
      ...(line3Color && { line3Color: ink(line3Color) }),
      outline: { color: 'ink', width: 0 },
    }),
    mode: 'fixed',
    fit: true,
    positionPreset: 'title-middle-caption-bottom',
    offsetX: 0,
    offsetY: 0,
  };
}
