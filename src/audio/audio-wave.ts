/**
 * Draws a moving picture of the sound near the bottom of the video. Film and preview both use this position. Texts
 * placed by a layout never overlap it, and captions that the user moved push it aside.
 */
import type { Box } from '#geometry/crop-framing.ts';
import { type LayoutBoxOptions, layoutBox, placedBox } from '#geometry/video-place.ts';
import { clamp, decimalText, positiveOr } from '#shared/numbers.ts';
import type { VideoPlace } from '#shared/project/project-types.ts';
import type { AudioWave } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';

export const BAR_COUNT = 36;
/** Share of its cell that a bar covers. */
export const BAR_FILL = 0.58;

const DEFAULT_FRAME: Size = { width: 1080, height: 1920 };
/** Top of the captions on a video that fills the frame, as a share of its height. */
const FULL_FRAME_BOTTOM = 0.66;
const WAVE_HEIGHT = 0.055;
const CAPTION_TOP = 120 / 1920;
const CAPTION_BOTTOM = 80 / 1920;

type WaveStyle = AudioWave['style'];

/** Place of the video on the frame. `full` is set when it covers the whole frame. */
interface VideoBox extends Box {
  full: boolean;
}

export interface VideoBoxOptions extends LayoutBoxOptions {
  layout: string | undefined;
  renderSize?: Size;
  /** Margin of a video card on every side. */
  margin?: number;
  dualFrame?: boolean;
  /** Only set when the free placement is in use. */
  place?: VideoPlace | null;
}

export function videoRectFor({
  layout,
  renderSize = DEFAULT_FRAME,
  margin,
  dualFrame,
  place,
  ...box
}: VideoBoxOptions): VideoBox {
  const { width, height } = renderSize;
  if (dualFrame) return { x: 0, y: 0, w: width, h: height, full: true };
  if (place) return { ...placedBox(layout, renderSize, place, box), full: false };
  if (layout === 'top-gradient') return { x: 0, y: 0, w: width, h: height, full: true };

  const inset = positiveOr(margin, 0);
  if (layout === 'square-title' || layout === 'bottom-info') {
    const { x, y, w, h } = layoutBox(layout, renderSize, box);
    return { x: x + inset, y: y + inset, w: w - 2 * inset, h: h - 2 * inset, full: false };
  }
  // Fits the whole source into the space inside the card's margin.
  const room = { width: width - 2 * inset, height: height - 2 * inset };
  const { x, y, w, h } = layoutBox(layout, room, box);
  return { x: x + inset, y: y + inset, w, h, full: false };
}

interface Band {
  top: number;
  bottom: number;
}

/** Returns the area covered by captions that the user moved, or null when the layout placed them. */
export function captionBand(positionY: number | undefined, frameHeight: number, scale = 1): Band | null {
  if (positionY === undefined) return null;
  const half = 0.05 * frameHeight * Math.max(1, scale);
  const wanted = frameHeight * (1 - positionY / 100);
  const centre = clamp(wanted, frameHeight * CAPTION_TOP + half, frameHeight * (1 - CAPTION_BOTTOM) - half);
  return { top: centre - half, bottom: centre + half };
}

/**
 * ffmpeg 9 draws the sound two frames late and gives the first frame the time of the second. Older releases start at 0,
 * so shifting by multiples of the first time doesn't change their output.
 */
const LATE_PICTURES = 2;
const SAMPLE_RATE = 48_000;

const even = (value: number) => Math.max(2, 2 * Math.floor(value / 2));

export function audioWaveRect(
  video: VideoBox,
  { width, height }: Size,
  style: WaveStyle,
  band: Band | null = null,
): Box {
  const share = video.full ? { of: width, by: 0.72 } : { of: video.w, by: 0.8 };
  const h = even(video.full ? WAVE_HEIGHT * height : Math.min(WAVE_HEIGHT * height, 0.16 * video.h));
  const drawn = even(share.by * share.of);
  // The width is a multiple of the number of bars, because they would otherwise have different widths.
  const w = style === 'bars' ? BAR_COUNT * Math.max(2, Math.floor(drawn / BAR_COUNT)) : drawn;
  const x = Math.round(video.full ? (width - w) / 2 : video.x + (video.w - w) / 2);
  const y = Math.round((video.full ? FULL_FRAME_BOTTOM * height : video.y + 0.95 * video.h) - h);
  if (!band || y >= band.bottom || y + h <= band.top) return { x, y, w, h };

  const gap = 0.01 * height;
  const above = Math.round(band.top - gap - h);
  const fits = above >= (video.full ? 0 : video.y);
  return { x, y: fits ? above : Math.min(height - h, Math.round(band.bottom + gap)), w, h };
}

/** Times are rounded, and a wave that comes a hair late misses its first picture. */
const EARLY_SECONDS = 0.001;

interface WaveLook {
  /** Six hexadecimal digits. Anything else means white. */
  colorHex?: string;
  frameRate?: number;
  /** When the first picture of the wave is shown. A negative time means that the sound begins later than that. */
  from?: number;
}

/**
 * The sample rate at which each column shows a whole number of samples. With others, `showwaves` draws more or fewer
 * pictures than the film has, and the wave falls behind. It is rounded up, because a picture must not come too late.
 */
const samplesPerSecond = (columnsPerSecond: number) =>
  Math.ceil(columnsPerSecond * Math.max(1, Math.round(SAMPLE_RATE / columnsPerSecond)) - 1e-6);

/** Draws the sound of the first input with the label `[aw]`. */
function buildAudioWaveChain(
  style: WaveStyle,
  { w, h }: Pick<Box, 'w' | 'h'>,
  { colorHex = '', frameRate, from = 0 }: WaveLook = {},
): string {
  const color = /^[\da-f]{6}$/i.test(colorHex) ? colorHex.toUpperCase() : 'FFFFFF';
  const rate = positiveOr(frameRate, 30);
  const bars = style === 'bars';
  const columns = bars ? BAR_COUNT : w;
  const draw = [
    `[0:a]asetpts=PTS-STARTPTS,apad=pad_dur=${decimalText(LATE_PICTURES / rate)}`,
    `aformat=sample_rates=${samplesPerSecond(columns * rate)}:channel_layouts=mono`,
    ...(from < 0 ? [`adelay=${decimalText(-1000 * from)}`] : []),
    `showwaves=s=${columns}x${h}:mode=cline:rate=${decimalText(rate)}:colors=0x${color}:draw=full:scale=sqrt`,
    `setpts=PTS-${LATE_PICTURES}*STARTPTS${from ? `+(${decimalText(from - EARLY_SECONDS)})/TB` : ''}`,
  ].join();
  if (!bars) return `${draw},format=rgba[aw]`;
  // Each bar is one column of pixels that is stretched. The gaps are then cut out.
  const step = w / BAR_COUNT;
  const fill = Math.max(1, Math.round(step * BAR_FILL));
  const alpha = `if(lt(mod(X\\,${decimalText(step)})\\,${fill})\\,alpha(X\\,Y)\\,0)`;
  const keep = `r='r(X\\,Y)':g='g(X\\,Y)':b='b(X\\,Y)':a='${alpha}'`;
  return `${draw},scale=${w}:${h}:flags=neighbor,format=rgba,geq=${keep}[aw]`;
}

/**
 * Extends a filter chain for the picture that has no label yet. If the sound is shorter than the picture, the picture
 * continues.
 */
export function buildAudioWaveOverlay(style: WaveStyle, rect: Box, look?: WaveLook): string {
  const at = `${rect.x}:${rect.y}`;
  return `[wvbase];${buildAudioWaveChain(style, rect, look)};[wvbase][aw]overlay=${at}:eof_action=pass`;
}
