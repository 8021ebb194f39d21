/** Pictures, second videos and mosaics as parts of a filter graph. Each is processed only during its time. */
import { exifTurnSuffix } from '#geometry/picture-source.ts';
import { rotateFilter } from '#geometry/turn-mirror.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { roundPicture } from '#media/ffmpeg/round-picture.ts';
import { decimalText, fixedText } from '#shared/numbers.ts';
import { animLoops, apngFrameAt } from '#shared/project/layers/animated-picture.ts';
import type { BlurLayer, ImageLayer, VideoLayer } from '#shared/project/project-types.ts';
import type { LayerVideo, Size } from '#shared/render/render-types.ts';
import { getBlurGeometry } from '../model/blur-geometry.ts';
import { imageMotionFilter, MOTION, mostHeight } from '../model/image-motion.ts';
import { buildEnable, secondsText } from './filter-text.ts';

/** Seconds for which a stream continues after its layer's end, so that the last frame is surely shown. */
const SPARE_SECONDS = 0.1;
/** For streams: without this option, `overlay` copies every frame of the video while it waits for the next one. */
const UNTIL_IT_ENDS = 'eof_action=pass:';
/** With fewer passes, the combined box blurs no longer resemble a Gaussian blur. */
const LEAST_BLUR_PASSES = 6;
const BLUR_CHOICES = 6;
/** Times in files are rounded, so a picture that begins slightly after a frame still belongs to it. */
const EARLY_SECONDS = 0.0005;

/** The video below the layers. */
export interface BaseVideo extends Size {
  frameRate: number;
}

/** A prepared picture without its label, and the `overlay` options that place it. */
interface Overlay {
  picture: string;
  options: string;
}

type MovingImage = ImageLayer & { animatedSince?: number };

const movie = (path: string) => `movie='${escapeFilterPath(path)}'`;
const cover = ({ width, height }: Size) =>
  `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
const seeThrough = (opacity = 1) => `format=rgba,colorchannelmixer=aa=${fixedText(opacity, 2)}`;

/** For each frame of the exported video from a given second on, selects the picture that a player would show. */
function onFilmFrames(from: number, { frameRate }: BaseVideo): string {
  // `fps` counts from its start time, so that must be on a frame. It is set slightly earlier because `fps` also rounds
  // it up.
  const start = Math.ceil((from - EARLY_SECONDS) * frameRate) / frameRate - EARLY_SECONDS / 5;
  return `fps=${decimalText(frameRate)}:start_time=${fixedText(start, 5)}:round=up`;
}

function cornerOf({ x, y, fill }: ImageLayer | VideoLayer, { width, height }: Size) {
  return fill ? { x: 0, y: 0 } : { x: Math.round(x * width), y: Math.round(y * height) };
}

function imageSource(
  { path, from, to, animated, animatedSince = 0 }: MovingImage,
  orientation: () => number,
): string {
  if (!animated) return `${movie(path)},trim=end_frame=1${exifTurnSuffix(orientation())}`;
  const length = to - from + SPARE_SECONDS;
  const skip = apngFrameAt(animatedSince, animated);
  return [
    // Repeats a limited number of times, because an endless loop would keep the graph from ending.
    `${movie(path)}:f=apng:loop=${animLoops(length + skip / animated.fps, animated)}`,
    skip > 0 && `trim=start_frame=${skip}`,
    `setpts=N/(${animated.fps}*TB)+(${fixedText(from - EARLY_SECONDS, 4)})/TB,trim=duration=${secondsText(length)}`,
  ]
    .filter(Boolean)
    .join(',');
}

/** Seconds between the animation's start and the layer's start. In a still picture, the animation has already begun. */
function headStart({ anim, animatedSince }: MovingImage): number {
  if (animatedSince === undefined) return 0;
  return anim === 'pop' ? Math.max(animatedSince, MOTION.pop.settle) : animatedSince;
}

/** `orientationOf` returns the EXIF orientation of a photo. */
export function imageOverlay(
  layer: MovingImage,
  base: BaseVideo,
  orientationOf: (path: string) => number,
): Overlay {
  const { fill, round, flip, anim, from, to } = layer;
  const drawWidth = fill ? base.width : Math.max(2, Math.round(layer.w * base.width));
  const most = mostHeight(anim, base.height);
  const cut = most < Number.POSITIVE_INFINITY ? `crop=iw:'min(ih,iw*${most}/${drawWidth})':0:0,` : '';
  const free = round ? roundPicture(drawWidth) : `${cut}scale=${drawWidth}:'max(round(ow*ih/iw),2)'`;
  const motion = imageMotionFilter(anim, {
    ...cornerOf(layer, base),
    from: from - headStart(layer),
    to: to + SPARE_SECONDS,
    drawWidth,
    streamed: Boolean(layer.animated),
    frameRate: base.frameRate,
  });
  const frames = layer.animated ? `,${onFilmFrames(from, base)}` : '';
  const source = imageSource(layer, () => orientationOf(layer.path));
  return {
    picture: `${source},${fill ? cover(base) : free}${flip ? ',hflip' : ''},${seeThrough(layer.opacity)}${frames}${motion.chain}`,
    options: `x=${motion.x}:y=${motion.y}:${layer.animated || motion.chain ? UNTIL_IT_ENDS : ''}${buildEnable(layer)}`,
  };
}

/** Overlays a video without its sound. The layer disappears when the file ends. */
export function videoOverlay(
  layer: VideoLayer,
  base: BaseVideo,
  { plain = [], turn, colours, copy = layer.path }: Partial<LayerVideo> = {},
): Overlay {
  const { from, to, start = 0, fill, opacity = 1 } = layer;
  const width = Math.max(2, 2 * Math.round((layer.w * base.width) / 2));
  const { x, y } = cornerOf(layer, base);
  const picture = [
    start > 0 ? `${movie(copy)}:seek_point=${secondsText(start)}` : movie(copy),
    ...plain,
    `settb=AVTB,setpts=PTS+(${fixedText(from - start - EARLY_SECONDS, 4)})/TB`,
    // Seeking has found an earlier picture, so later ones are selected here.
    onFilmFrames(from, base),
    `trim=end=${secondsText(to + SPARE_SECONDS)}`,
    rotateFilter(turn) + (fill ? cover(base) : `scale=${width}:'max(round(ow*ih/iw/2)*2,2)'`),
    colours,
    opacity < 1 && seeThrough(opacity),
  ];
  return {
    picture: picture.filter(Boolean).join(','),
    options: `x=${x}:y=${y}:${UNTIL_IT_ENDS}${buildEnable(layer)}`,
  };
}

/**
 * Returns radius and number of passes for a plane with this shorter side. The result looks like `radius` passes of that
 * radius, but fewer and wider passes are much faster. The plane may be `shrunk` by a factor.
 */
export function blurPasses(radius: number, side: number, shrunk = 1): string {
  const spread = (radius * radius * (radius + 1)) / shrunk ** 2;
  const widest = Math.floor(side / 2) - 1;
  const least = Math.max(LEAST_BLUR_PASSES, Math.ceil(spread / (widest * (widest + 1))));
  if (shrunk === 1 && least >= radius) return `${radius}:${radius}`;
  const choices = Array.from({ length: BLUR_CHOICES }, (_, more) => {
    const passes = least + more;
    const wider = Math.round(Math.sqrt(spread / passes + 0.25) - 0.5);
    // `boxblur` divides by its width with 16 bits, and the rounding would tint the picture with every pass.
    const width = 2 * wider + 1;
    return { passes, wider, tint: passes * Math.abs(Math.round(2 ** 16 / width) * width - 2 ** 16) };
  });
  const { wider, passes } = choices.reduce((best, choice) => (choice.tint < best.tint ? choice : best));
  return `${wider}:${passes}`;
}

/** Fragment `n` of the overlay chain: reads `[lv<n>]` and ends without a label. */
export function blurChain(n: number, layer: BlurLayer, { width, height }: Size): string {
  const { cropW, cropH, cropX, cropY, radius } = getBlurGeometry(layer, width, height);
  const enable = buildEnable(layer);
  const side = Math.min(cropW, cropH);
  const passes = `${blurPasses(radius, side)}:${blurPasses(radius, side / 2)}`;
  // `overlay` needs an alpha channel for the box. Without the conversion here, ffmpeg would add one to the whole video.
  const box = `crop=${cropW}:${cropH}:${cropX}:${cropY},boxblur=${passes}:${enable},scale,format=yuva420p`;
  return [
    `[lv${n}]split[lyra${n}][lyrb${n}]`,
    `[lyrb${n}]${box}[lyrc${n}]`,
    `[lyra${n}][lyrc${n}]overlay=x=${cropX}:y=${cropY}:${UNTIL_IT_ENDS}${enable}`,
  ].join(';');
}
