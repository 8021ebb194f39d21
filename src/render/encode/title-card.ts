/**
 * Draws the title on its card like the titles over the video, with the user's fonts, boxes and outlines. Here it is in
 * the middle and as wide as the frame allows.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isDarkTextColor, titleCardBackground } from '#ass/ass-colour.ts';
import type { PlayRes, TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FileRenderServices } from './render-file.ts';

/** Keeps letters readable on a light ground, in pixels. */
const LIGHT_GROUND_OUTLINE = 6;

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
  const isBare = titleCardBackground(title, payload.canvasBackground) !== 'black' && !hasBox(title, payload);
  const colours = [
    title.line1 && title.line1Color,
    title.line2 && title.line2Color,
    title.line3 && title.line3Color,
  ];
  const isDark = colours.filter(Boolean).every((colour) => isDarkTextColor(colour));
  const outline = { color: 'ink', width: isDark ? 0 : LIGHT_GROUND_OUTLINE } as const;
  return {
    ...title,
    mode: 'fixed',
    fit: true,
    positionPreset: 'title-middle-caption-bottom',
    offsetX: 0,
    offsetY: 0,
    outline: title.outline ?? (isBare ? outline : null),
  };
}
