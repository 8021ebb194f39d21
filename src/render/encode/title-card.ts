/**
 * Draws the title on its card like the titles over the video, with the user's fonts, boxes and outlines. Here it is in
 * the middle and as wide as the frame allows.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { assColorHex, getAssColor, isDarkTextColor, titleCardBackground } from '#ass/ass-colour.ts';
import type { HexColor } from '#shared/project/project-types.ts';
import type { PlayRes, TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { canvasInk } from '#subtitles/document/canvas-ink.ts';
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
  const ground = titleCardBackground(title, payload.canvasBackground).replace('0x', '#');
  // A box keeps its own padding, which is an outline, too.
  const isBare = ground !== 'black' && !isDarkTextColor(ground) && !hasBox(title, payload) && !title.outline;
  return {
    ...title,
    ...(isBare && inkedTitle(title, ground)),
    mode: 'fixed',
    fit: true,
    positionPreset: 'title-middle-caption-bottom',
    offsetX: 0,
    offsetY: 0,
  };
}

/** Darkens light letters on a light ground. An outline would fill the gaps of dark ones. */
function inkedTitle(
  { line1Color, line2Color, line3Color }: TitlePayload,
  ground: string,
): Partial<TitlePayload> {
  const ink = canvasInk(ground);
  const inked = (color: string | undefined) => assColorHex(ink.color(getAssColor(color))) as HexColor;
  return {
    line1Color: inked(line1Color),
    line2Color: inked(line2Color),
    ...(line3Color && { line3Color: inked(line3Color) }),
    outline: { color: 'ink', width: 0 },
  };
}
