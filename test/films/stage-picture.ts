// What the stage shows of a clip's picture at a moment, as the colours of single places, and whether a picture of the
// film has them.
import { basename } from 'node:path';
import type { Box } from '#geometry/crop-framing.ts';
import { hiddenAt, placesHidden } from '#layers/model/hidden-places.ts';
import { dimKeep, monoStrength, personBlurFor } from '#layers/person-blur/person-look.ts';
import { showsCut } from '#render/cameras/angle-cover.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { clamp } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { PersonBlur, Project } from '#shared/project/project-types.ts';
import type { RenderPlan, Size } from '#shared/render/render-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import {
  type StageScene,
  sourceOfFrame,
  stageSceneAt,
  storedRect,
} from '#ui/features/stage/picture/stage-plan.ts';
import { CLIP_ID } from './any-clip.ts';
import {
  type FilmWorld,
  FRAME_LIGHT,
  heldFrame,
  PERSON,
  PICTURE_COLOURS,
  PLACE_COLOUR,
  personAcross,
} from './film-world.ts';

/** Brightness and the two colour values of a pixel, in BT.601. */
type Pixel = [y: number, u: number, v: number];
type Rgb = [red: number, green: number, blue: number];

/** How much a pixel may differ, in levels. One level of colour is 1/176 of the source's side. */
const NEAR = { light: 1, colour: 7 };
/** Levels of light that a person's background may differ more, since it is changed in other colours and rounded twice. */
const BEHIND_MORE = 2;
/** ffmpeg darkens a picture by up to this much more than it is told. */
const DARKENED_MORE = 4;
/** The part of the sampled places that may differ, for edges that are rounded elsewhere. */
const MAX_SHARE = 0.03;
/** Pixels on both sides of the video's edge that aren't compared. */
const EDGE = 5;
const BLURRED_EDGE = 34;
/** The same around a person, as a share of the person's radius. The person moves between two pictures. */
const PERSON_EDGE = 0.35;
/** The same around a mosaic, as a share of the source. A mosaic may move. */
const HIDDEN_EDGE = 0.02;
/** A film's picture is compared at so many places. */
export const SAMPLES = { across: 24, down: 40 };
export const SAMPLED = `scale=${SAMPLES.across}:${SAMPLES.down}:flags=neighbor,format=yuv444p`;
export const SAMPLED_BYTES = 3 * SAMPLES.across * SAMPLES.down;

export interface ShownPicture {
  scene: StageScene;
  /** What is done to the picture behind a person. */
  behind: PersonBlur | null;
  /** What mosaics hide, in shares of the source's picture. */
  hidden: readonly Box[];
  /** The source's frame. */
  frame: number;
  /** How many of the source's frames pass between two pictures. */
  pace: number;
}

const LIGHT_RANGE = FRAME_LIGHT.step * FRAME_LIGHT.frames;
const lightOf = (frame: number) => FRAME_LIGHT.from + FRAME_LIGHT.step * (frame % FRAME_LIGHT.frames);

const toPixel = ([r, g, b]: Rgb): Pixel => [
  16 + 65.48 * r + 128.55 * g + 24.97 * b,
  128 - 37.8 * r - 74.2 * g + 112 * b,
  128 + 112 * r - 93.79 * g - 18.21 * b,
];

function toRgb([y, u, v]: Pixel, least = 0, most = 1): Rgb {
  const light = (y - 16) / 219;
  const [blue, red] = [(u - 128) / 112, (v - 128) / 112];
  return [light + 0.701 * red, light - 0.1721 * blue - 0.3571 * red, light + 0.886 * blue].map((value) =>
    clamp(value, least, most),
  ) as Rgb;
}

const hexPixel = (colour: string): Pixel =>
  toPixel([1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) / 255) as Rgb);

/** The brightest that ffmpeg's conversion to the colours of films can hold. Some made-up colours are brighter. */
const FILM_MOST = 2 ** 15 / 28_672;
const inFilm = (pixel: Pixel) => toPixel(toRgb(pixel, -FILM_MOST, FILM_MOST));

/** Blurring leaves the colours of a place as they are, since they change evenly over the picture. */
function behindPerson(pixel: Pixel, { mode, amount }: PersonBlur): Pixel {
  const colours = toRgb(pixel);
  const grey = 0.2126 * colours[0] + 0.7152 * colours[1] + 0.0722 * colours[2];
  const changes = {
    blur: (value: number) => value,
    dim: (value: number) => value * dimKeep(amount),
    mono: (value: number) => value + (grey - value) * monoStrength(amount),
  };
  return toPixel(colours.map(changes[mode]) as Rgb);
}

/** The colour of a place of the displayed source, which is given in its pixels. Null at a person's edge and under a mosaic. */
function sourcePixel({ scene, behind, hidden, frame }: ShownPicture, x: number, y: number): Pixel | null {
  const { natural, turn, mirrored, otherCamera } = scene;
  const shown = turn % 180 === 0 ? natural : { width: natural.height, height: natural.width };
  const at = storedRect({ x, y, w: 0, h: 0 }, shown, turn, mirrored);
  const [across, down] = [at.x / natural.width, at.y / natural.height];
  if (hidden.some((box) => within(box, across, down, HIDDEN_EDGE))) return null;
  const colour = (share: number) => PLACE_COLOUR.from + PLACE_COLOUR.range * share;
  const pixel: Pixel = [lightOf(frame), colour(otherCamera ? 1 - across : across), colour(down)];
  if (!behind || otherCamera) return pixel;
  const { width, height } = PERSON;
  const away =
    Math.hypot((across - personAcross(frame)) * width, (down - 0.5) * height) / (PERSON.radius * height);
  if (Math.abs(away - 1) < PERSON_EDGE) return null;
  return away < 1 ? pixel : behindPerson(pixel, behind);
}

const within = ({ x, y, w, h }: Box, px: number, py: number, by = 0) =>
  px >= x - by && px < x + w + by && py >= y - by && py < y + h + by;

/** What the stage shows at a place. Null near the video's edges, which the film rounds and softens in its own way. */
function stagePixel(picture: ShownPicture, px: number, py: number): Pixel | null {
  const { base, parts, card, frame } = picture.scene.plan;
  const { geometry, scale = 0 } = card ?? {};
  const { radius = 0, border = 0, pad = 0, feather = 0 } = geometry ?? {};
  const [inner, outer] = [scale * Math.max(radius, border, feather) + EDGE, scale * pad + EDGE];
  const part = parts.findLast(({ dest }) => within(dest, px, py, outer));
  if (part) {
    const { source, dest } = part;
    const notch = geometry?.frame === 'phone' ? 0.1 * dest.h : 0;
    if (!within(dest, px, py, -inner) || py < dest.y + notch) return null;
    const [across, down] = [(px - dest.x) / dest.w, (py - dest.y) / dest.h];
    return sourcePixel(picture, source.x + across * source.w, source.y + down * source.h);
  }
  if (base.kind === 'color') return hexPixel(base.color);
  if (base.kind === 'image') {
    const [y, u, v] = hexPixel(PICTURE_COLOURS[basename(base.path)]!);
    return [y - 255 * base.darken, u, v];
  }
  // The blur changes the colours at the frame's edges, and mixes those around a person.
  const { width, height } = frame;
  if (
    picture.behind ||
    picture.hidden.length > 0 ||
    !within({ x: 0, y: 0, w: width, h: height }, px, py, -BLURRED_EDGE)
  )
    return null;
  const { source } = base;
  const blurred = sourcePixel(
    picture,
    source.x + (px / width) * source.w,
    source.y + (py / height) * source.h,
  );
  return blurred && [blurred[0] - 255 * base.darken, blurred[1], blurred[2]];
}

/**
 * Tells how much of a picture isn't what the stage shows, or returns null when it is the same. It is from a finished film,
 * or as drawn for one.
 */
export function pictureDifference(shown: ShownPicture, picture: Buffer, isFilm = false): string | null {
  const { width, height } = shown.scene.plan.frame;
  // The film may show the source's picture before or after.
  const fromDark = shown.frame % FRAME_LIGHT.frames;
  const near = Math.ceil(shown.pace) + 1;
  // Where the brightness starts anew, the frame before or after has other colours, since the brightest are cut off.
  if ((isFilm || shown.behind) && (fromDark < near || fromDark >= FRAME_LIGHT.frames - near)) return null;
  const otherFrame = Math.max(DARKENED_MORE, FRAME_LIGHT.step * Math.ceil(shown.pace));
  const mostLight = NEAR.light + otherFrame + (shown.behind ? BEHIND_MORE : 0);
  let [all, far] = [0, 0];
  let example = '';
  for (let row = 0; row < SAMPLES.down; row += 1) {
    for (let column = 0; column < SAMPLES.across; column += 1) {
      const x = Math.floor(((column + 0.5) / SAMPLES.across) * width);
      const y = Math.floor(((row + 0.5) / SAMPLES.down) * height);
      const pixel = stagePixel(shown, x + 0.5, y + 0.5);
      if (!pixel) continue;
      const wanted = (isFilm ? inFilm(pixel) : pixel).map((value) => clamp(Math.round(value), 16, 240));
      const drawn = [0, 1, 2].map((plane) =>
        Math.max(16, picture[(plane * SAMPLES.down + row) * SAMPLES.across + column]!),
      );
      all += 1;
      const apart = drawn.map((value, at) => Math.abs(value - wanted[at]!));
      // The brightness starts anew after its last frame.
      apart[0] = Math.min(apart[0]!, Math.abs(LIGHT_RANGE - apart[0]!));
      const [light, ...colours] = apart as Pixel;
      if (light <= mostLight && colours.every((levels) => levels <= NEAR.colour)) continue;
      far += 1;
      example = `at ${x},${y} the stage has ${wanted}, the film ${drawn}`;
    }
  }
  const share = far / Math.max(1, all);
  return share > MAX_SHARE ? `${Math.round(100 * share)} % differ; ${example}` : null;
}

const withoutLines = (project: Project): Project => ({
  ...project,
  clips: project.clips.map((clip) => ({
    ...clip,
    segments: clip.segments.map((segment) => ({ ...segment, captions: [] })),
  })),
});

/** The size of the picture as a page's video element has it. */
async function shownSizeOf(probe: FilmWorld['services']['probe'], path: string): Promise<Size> {
  const [size, aspect] = [await probe.decodedPicture(path), await probe.placeSourceAspect(path)];
  const { width, height } = size!;
  return { width: Math.round(height * (aspect ?? width / height)), height };
}

/**
 * Returns what the stage shows so many seconds after the cut's start. Null after its end, and where the film may show
 * another picture than the stage, since an uneven source has just changed it.
 */
export async function stageOfCut(
  { services }: FilmWorld,
  project: Project,
  plan: RenderPlan,
  map: StageTimeMap,
  index: number,
): Promise<(seconds: JoinedSeconds) => ShownPicture | null> {
  const span = map.spans[index]!;
  const camera = project.angles?.find(({ path }) => path === plan.segments[index]?.angle?.path);
  const isCamera = camera !== undefined && showsCut(camera, span);
  const path = isCamera ? camera.path : plan.videoPath;
  const natural = await shownSizeOf(services.probe, path);
  const payload = buildPayload(withoutLines(project), CLIP_ID)!;
  const { sourceStart: start, sourceEnd: end } = span;
  const boxes = placesHidden(payload.layers, { start, end, ...(isCamera && { angle: path }) });
  const rate = span.rate ?? 1;
  const pace = rate * plan.playbackSpeed;
  return (seconds) => {
    const source = seconds * rate;
    if (span.sourceStart + source >= span.sourceEnd) return null;
    const moment = sourceOfFrame(span, span.sourceStart + source) + (isCamera ? camera.offset : 0);
    const frame = heldFrame(path, Math.floor(moment * FINAL_FRAME_RATE + 1e-3), Math.ceil(pace));
    if (frame === null) return null;
    const scene = stageSceneAt(payload, map, index, natural, plan.renderSize, isCamera, source);
    const behind = personBlurFor(payload.personBlur, scene.cut.personBlur);
    const hidden = boxes.flatMap((box) => hiddenAt(box, span.sourceStart + source) ?? []);
    return { scene, behind, hidden, frame, pace };
  };
}
