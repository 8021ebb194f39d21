/** Pictures, second videos and mosaics as pieces of a filter graph. Outside its times, none of them is worked on. */
import { exifTurnSuffix } from '#geometry/exif-turn.ts';
import { rotateFilter } from '#geometry/turn-mirror.ts';
import { animLoops, apngFrameAt } from '#media/animated-picture.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { roundPicture } from '#media/ffmpeg/round-picture.ts';
import { decimalText, fixedText } from '#shared/numbers.ts';
import type { BlurLayer, ImageLayer, VideoLayer } from '#shared/project/project-types.ts';
import type { LayerVideo, Size } from '#shared/render/render-types.ts';
import { getBlurGeometry } from '../model/blur-geometry.ts';
import { imageMotionFilter, MOTION } from '../model/image-motion.ts';
import { buildEnable, secondsText } from './filter-text.ts';

const SHORTEST_SECONDS = 0.05;
/** Times in files are rounded: a picture that is due a hair after a frame belongs to it. */
const EARLY_SECONDS = 0.0005;

/** The video that the layers lie on. */
export interface Plate extends Size {
  frameRate: number;
}

/** A picture that is ready, without its label, and the options of the `overlay` that lays it on. */
export interface Overlay {
  picture: string;
  options: string;
}

type MovingImage = ImageLayer & { animatedSince?: number };

const movie = (path: string) => `movie='${escapeFilterPath(path)}'`;
const cover = ({ width, height }: Size) =>
  `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
const seeThrough = (opacity = 1) => `format=rgba,colorchannelmixer=aa=${fixedText(opacity, 2)}`;

function cornerOf({ x, y, fill }: ImageLayer | VideoLayer, { width, height }: Size) {
  return fill ? { x: 0, y: 0 } : { x: Math.round(x * width), y: Math.round(y * height) };
}

function imageSource(
  { path, from, to, animated, animatedSince = 0 }: MovingImage,
  orientation: () => number,
): string {
  if (!animated) return `${movie(path)},trim=end_frame=1${exifTurnSuffix(orientation())}`;
  const length = Math.max(SHORTEST_SECONDS, to - from);
  const skip = apngFrameAt(animatedSince, animated);
  return [
    // Endless loops would keep the graph from ending.
    `${movie(path)}:f=apng:loop=${animLoops(length + skip / animated.fps, animated)}`,
    skip > 0 && `trim=start_frame=${skip}`,
    `setpts=N/(${animated.fps}*TB)+${secondsText(from)}/TB,trim=duration=${secondsText(length)}`,
  ]
    .filter(Boolean)
    .join(',');
}

/** How long before the layer's start its animation began: in a still, that long before the moment. */
function headStart({ anim, animatedSince }: MovingImage): number {
  if (animatedSince === undefined) return 0;
  return anim === 'pop' ? Math.max(animatedSince, MOTION.pop.settle) : animatedSince;
}

/** `orientationOf` tells how a photo was held. */
export function imageOverlay(
  layer: MovingImage,
  plate: Plate,
  orientationOf: (path: string) => number,
): Overlay {
  const { fill, round, flip, anim, from, to } = layer;
  const drawWidth = fill ? plate.width : Math.max(2, Math.round(layer.w * plate.width));
  const free = round ? roundPicture(drawWidth) : `scale=${drawWidth}:'max(round(ow*ih/iw),2)'`;
  const motion = imageMotionFilter(anim, {
    ...cornerOf(layer, plate),
    from: from - headStart(layer),
    to,
    drawWidth,
    streamed: Boolean(layer.animated),
    frameRate: plate.frameRate,
  });
  const source = imageSource(layer, () => orientationOf(layer.path));
  return {
    picture: `${source},${fill ? cover(plate) : free}${flip ? ',hflip' : ''},${seeThrough(layer.opacity)}${motion.chain}`,
    options: `x=${motion.x}:y=${motion.y}:${buildEnable(layer)}`,
  };
}

/** Without its sound. When the file ends, the layer is gone. */
export function videoOverlay(
  layer: VideoLayer,
  plate: Plate,
  { plain = [], turn, colours }: Partial<LayerVideo> = {},
): Overlay {
  const { path, from, to, start = 0, fill, opacity = 1 } = layer;
  const width = Math.max(2, 2 * Math.round((layer.w * plate.width) / 2));
  const rate = decimalText(plate.frameRate);
  const { x, y } = cornerOf(layer, plate);
  const picture = [
    start > 0 ? `${movie(path)}:seek_point=${secondsText(start)}` : movie(path),
    ...plain,
    `settb=AVTB,setpts=PTS+(${fixedText(from - start - EARLY_SECONDS, 4)})/TB`,
    // For each frame of the film, the picture that a player shows then; the seek has landed on an earlier one.
    `fps=${rate}:start_time=${fixedText(from - EARLY_SECONDS, 4)}:round=up`,
    `trim=end=${secondsText(to + 2 / plate.frameRate)}`,
    rotateFilter(turn) + (fill ? cover(plate) : `scale=${width}:'max(round(ow*ih/iw/2)*2,2)'`),
    colours,
    opacity < 1 && seeThrough(opacity),
  ];
  return {
    picture: picture.filter(Boolean).join(','),
    options: `x=${x}:y=${y}:eof_action=pass:${buildEnable(layer)}`,
  };
}

/** Fragment `n` of the overlay chain: takes `[lv<n>]` and ends without a label. */
export function blurChain(n: number, layer: BlurLayer, { width, height }: Size): string {
  const { cropW, cropH, cropX, cropY, radius } = getBlurGeometry(layer, width, height);
  const enable = buildEnable(layer);
  // `overlay` wants alpha from the box. Without a conversion here, ffmpeg would give it to the whole video.
  const box = `crop=${cropW}:${cropH}:${cropX}:${cropY},boxblur=${radius}:${radius}:${enable},scale,format=yuva420p`;
  return [
    `[lv${n}]split[lyra${n}][lyrb${n}]`,
    `[lyrb${n}]${box}[lyrc${n}]`,
    `[lyra${n}][lyrc${n}]overlay=x=${cropX}:y=${cropY}:${enable}`,
  ].join(';');
}
