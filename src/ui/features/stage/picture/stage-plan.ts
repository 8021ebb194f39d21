// Computes where a clip's picture is on the stage, with the export's rules. Coordinates are those of the displayed
// source, after rotation and mirroring.

import { getCanvasBackgroundColor, isLightCanvasBackground, titleCardBackground } from '#ass/ass-colour.ts';
import { bodyFadeOut } from '#audio/audio-graph.ts';
import type { VideoBoxOptions } from '#audio/audio-wave.ts';
import type { TransitionCut } from '#editing/cuts/cut-transitions.ts';
import type { Box } from '#geometry/crop-framing.ts';
import {
  backgroundBlurSigma,
  blurWorkSize,
  dualHeights,
  geometryFor,
  isFillLayout,
  isPadLayout,
  mirroredSourceCrop,
  normalizeSegmentLayout,
  pickFillFraming,
  pickFrontFraming,
  rotatedBox,
  soloFraming,
  sourceCropRect,
  sourceWindowRect,
  squareRoomOn,
  withDualTop,
} from '#geometry/render-geometry.ts';
import { layoutBox, placeApplies, placedBox } from '#geometry/video-place.ts';
import { borderRgb, videoCardFor, videoCardGeometry } from '#layers/card/video-card.ts';
import { angleFaceFraming, faceFramingAt } from '#render/cameras/angle-framing.ts';
import { resolveIntroCover } from '#render/cover-rules.ts';
import type { JoinedSeconds, PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE, TITLE_TRANSITION_SECONDS } from '#shared/limits.ts';
import { clamp } from '#shared/numbers.ts';
import { alignXFor, dualFrameFor, normalizeRotate, segmentMirrored } from '#shared/orientation.ts';
import {
  type Layout,
  MAX_BACKGROUND_DIM,
  type Rotation,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import type { RenderCut, RenderPayload } from '#shared/render/render-payload.ts';
import type { FaceFraming, FramePart, Size } from '#shared/render/render-types.ts';
import type { StageSpan, StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { getSpedUpDuration } from '#timing/playback-speed.ts';
import { parentSegmentId, planSegmentTransitions } from '#timing/segment-transitions.ts';
import { cutFramings } from '../video/cut-framings.ts';
import type { StageCard } from '../video/draw-card.ts';

/** The design fields that determine the picture's place. */
export type StageDesign = Pick<
  RenderPayload,
  | 'aspect'
  | 'renderQuality'
  | 'layout'
  | 'title'
  | 'videoZoom'
  | 'videoAlignX'
  | 'videoAlignY'
  | 'dualFrame'
  | 'videoPlace'
  | 'videoCard'
  | 'sourceCrop'
  | 'rotate'
  | 'mirror'
  | 'canvasBackground'
  | 'backgroundImage'
>;

// ── The frames of the film ──────────────────────────────────────────────────────────────────────────────

/** Seconds. Above the rounding error of summed frames, far below one frame. */
const SLACK = 1e-3;

/** Returns the middle of the exported frame that is visible at a moment. A frame shows what plays at its middle. */
export function middleOfFrame(seconds: PlayedSeconds): PlayedSeconds {
  return (Math.floor(seconds * FINAL_FRAME_RATE + SLACK) + 0.5) / FINAL_FRAME_RATE;
}

/** Returns the number of exported frames from the start of a span to the one that shows a moment. */
const framesInto = ({ sourceStart, rate = 1 }: StageSpan, time: SourceSeconds) =>
  Math.max(0, Math.floor(((time - sourceStart) / rate) * FINAL_FRAME_RATE + SLACK));

/** Returns where to pause the source so that it shows the same picture as the exported frame. */
export function sourceOfFrame(span: StageSpan, time: SourceSeconds): SourceSeconds {
  const { sourceStart, sourceEnd, rate = 1 } = span;
  const middle = sourceStart + ((framesInto(span, time) + 0.5) / FINAL_FRAME_RATE) * rate;
  return Math.max(sourceStart, Math.min(middle, sourceEnd - SLACK));
}

/** Returns the moment at which the frame begins. Everything that changes over time is drawn for that moment. */
export function startOfFrame(span: StageSpan, time: SourceSeconds): SourceSeconds {
  const { sourceStart, rate = 1 } = span;
  return sourceStart + (framesInto(span, time) / FINAL_FRAME_RATE) * rate;
}

/** Returns the time in the subtitle document for which the frame's texts are drawn. */
export function filmSecond(span: StageSpan, time: SourceSeconds): JoinedSeconds {
  const frame = Math.round(span.outputStart * FINAL_FRAME_RATE) + framesInto(span, time);
  // Slightly later, because times are rounded to milliseconds and a line may begin with the frame.
  return frame / FINAL_FRAME_RATE + 1e-5;
}

// ── The source as it is shown ───────────────────────────────────────────────────────────────────────────

interface TurnedCrop {
  stored: SourceCrop;
  turn: Rotation;
  mirrored: boolean;
}

/** Rotated crops with their originals, because the export crops and rounds before it rotates. */
const turnedCrops = new WeakMap<SourceCrop, TurnedCrop>();

/**
 * Converts the design to the displayed source's coordinates. Returns the same object when the source is neither rotated
 * nor mirrored.
 */
export function stageDesignFor<Design extends StageDesign>(
  design: Design,
  cutMirrored: boolean,
  rotate: unknown = design.rotate,
): Design {
  const clipMirrored = design.mirror === true;
  const turn = normalizeRotate(rotate);
  if (!cutMirrored && !clipMirrored && turn === 0) return design;

  const { videoAlignX, dualFrame, sourceCrop } = design;
  const shown = { ...design };
  if (cutMirrored !== clipMirrored) {
    if (typeof videoAlignX === 'number')
      shown.videoAlignX = alignXFor(videoAlignX, clipMirrored, cutMirrored);
    if (dualFrame) shown.dualFrame = dualFrameFor(dualFrame, clipMirrored, cutMirrored);
  }
  if (sourceCrop && (cutMirrored || turn !== 0)) {
    const turned = rotatedBox(sourceCrop, turn);
    const crop = cutMirrored ? mirroredSourceCrop(turned) : { ...turned };
    turnedCrops.set(crop, { stored: sourceCrop, turn, mirrored: cutMirrored });
    shown.sourceCrop = crop;
  }
  return shown;
}

const isQuarterTurn = (turn: Rotation) => turn === 90 || turn === 270;

/** Rotates a rectangle of the stored source; `width` and `height` are those of the stored source. */
export function turnedRect({ x, y, w, h }: Box, turn: Rotation, { width, height }: Size): Box {
  if (turn === 90) return { x: height - y - h, y: x, w: h, h: w };
  if (turn === 180) return { x: width - x - w, y: height - y - h, w, h };
  return turn === 270 ? { x: y, y: width - x - w, w: h, h: w } : { x, y, w, h };
}

/** Returns the exact pixels of the displayed source that remain after its black bars were removed. */
export function stageCropRect(crop: SourceCrop | undefined, shownWidth: number, shownHeight: number): Box {
  const turned = crop && turnedCrops.get(crop);
  if (!turned) return sourceCropRect(crop, shownWidth, shownHeight);
  const { stored, turn, mirrored } = turned;
  const source = isQuarterTurn(turn)
    ? { width: shownHeight, height: shownWidth }
    : { width: shownWidth, height: shownHeight };
  const rect = turnedRect(sourceCropRect(stored, source.width, source.height), turn, source);
  return mirrored ? { ...rect, x: shownWidth - rect.x - rect.w } : rect;
}

/** Converts a rectangle of the displayed source back to the stored source. */
export function storedRect(shown: Box, { width, height }: Size, turn: Rotation, mirrored: boolean): Box {
  const rect = mirrored ? { ...shown, x: width - shown.x - shown.w } : shown;
  return turnedRect(rect, normalizeRotate((360 - turn) % 360), { width, height });
}

export function shownSize({ width, height }: Size, rotate: unknown): Size {
  return isQuarterTurn(normalizeRotate(rotate)) ? { width: height, height: width } : { width, height };
}

// ── The plan of a picture ───────────────────────────────────────────────────────────────────────────────

type StageBackground =
  | { kind: 'color'; color: string }
  /** `darken`: reduction of brightness from 0 to 1, as in the export's filter. */
  | { kind: 'image'; path: string; darken: number };

export type StageBase =
  | StageBackground
  /** The blurred source over the whole frame. It is blurred on a copy of `size`. */
  | { kind: 'blur'; source: Box; size: Size; blurPx: number; darken: number };

export interface StagePart {
  /** In pixels of the displayed source. */
  source: Box;
  /** In pixels of the stage. */
  dest: Box;
}

export interface StageDrawPlan {
  /** "wait": the source's size isn't known yet, so nothing can be drawn. */
  kind: 'draw' | 'wait';
  /** The stage's size in pixels, to which all places refer. */
  frame: Size;
  /** The displayed source without its black bars, from which a framing selects a part. */
  whole: Box;
  base: StageBase;
  parts: StagePart[];
  /** The export's place of the video, in pixels of the exported video. */
  video?: VideoBoxOptions;
  /** The card around the plan's single part. */
  card?: StageCard;
}

const BLUR_DARKEN = 0.08;
const BLACK: StageBackground = { kind: 'color', color: '#000000' };

function stageBackgroundFor({
  canvasBackground,
  backgroundImage,
}: Pick<StageDesign, 'canvasBackground' | 'backgroundImage'>): StageBackground {
  if (backgroundImage?.path) {
    const dim = clamp(Number(backgroundImage.dim) || 0, 0, MAX_BACKGROUND_DIM);
    return { kind: 'image', path: backgroundImage.path, darken: dim };
  }
  return { kind: 'color', color: `#${getCanvasBackgroundColor(canvasBackground).slice(2)}` };
}

/** Returns the size of the exported video in pixels. */
export function filmSize({ aspect, renderQuality }: Pick<StageDesign, 'aspect' | 'renderQuality'>): Size {
  return geometryFor(aspect, { full: renderQuality !== 'hd' }).renderSize;
}

/** Rounds down to an even number, because sizes and positions in a video are even. */
const even = (value: number) => 2 * Math.floor(value / 2 + 1e-6);

/** The export's crop filter first rounds to the nearest whole pixel. */
const cropped = (value: number) => even(Math.round(value));

/** Returns the part of a region that a framing shows. Without a target aspect, it has the region's shape. */
function windowIn(region: Box, framing: FramePart, targetAspect?: number): Box {
  const seen = sourceWindowRect(framing, { sourceAspect: region.w / region.h, targetAspect });
  const w = Math.max(2, cropped(region.w * seen.w));
  const h = Math.max(2, cropped(region.h * seen.h));
  // The export positions the window by its exact size and rounds afterwards.
  return { x: region.x + cropped(region.w * seen.x), y: region.y + cropped(region.h * seen.y), w, h };
}

/** Returns the middle part of a region, in the shape of a box. */
function middleOf(region: Box, targetAspect: number): Box {
  const { x, y, w, h } = sourceWindowRect({}, { sourceAspect: region.w / region.h, targetAspect });
  return {
    x: region.x + region.w * x,
    y: region.y + region.h * y,
    w: region.w * w,
    h: region.h * h,
  };
}

/** Rounds a box like the export's filters. */
function onPixels({ x, y, w, h }: Box): Box {
  const width = Math.round(w);
  const height = Math.round(h);
  return { x: even(x + (w - width) / 2), y: even(y + (h - height) / 2), w: width, h: height };
}

const inset = ({ x, y, w, h }: Box, by: number): Box => ({
  x: x + by,
  y: y + by,
  w: w - 2 * by,
  h: h - 2 * by,
});

/** Fits a whole source of this shape into a box. */
function fittedIn(box: Box, aspect: number): Box {
  const w = Math.min(box.w, cropped(box.h * aspect));
  const h = Math.min(box.h, cropped(box.w / aspect));
  return { x: box.x + even((box.w - w) / 2), y: box.y + even((box.h - h) / 2), w, h };
}

interface StageCut {
  layout?: Layout;
  segmentFrame?: FramePart;
  faceFraming?: FaceFraming | null;
  focus?: 'top' | 'bottom';
  dualTop?: FramePart;
}

/** `shown` is the size of the displayed source, `frame` that of the stage. */
export function liveStagePlan(
  design: StageDesign,
  shown: Size,
  frame: Size,
  { layout = design.layout, segmentFrame, faceFraming, focus, dualTop }: StageCut = {},
): StageDrawPlan {
  if (!(shown.width > 0 && shown.height > 0 && frame.width > 0 && frame.height > 0))
    return { kind: 'wait', frame, whole: { x: 0, y: 0, w: 0, h: 0 }, base: BLACK, parts: [] };

  const film = filmSize(design);
  const whole = stageCropRect(design.sourceCrop, shown.width, shown.height);
  const dualFrame = withDualTop(design.dualFrame, dualTop);
  const choices = { ...design, dualFrame, segmentFrame, faceFraming };
  const fills = isFillLayout(layout);
  const fillFraming = fills ? pickFillFraming(choices) : null;
  const front = pickFrontFraming(choices);
  const zoomsInFront = !(fillFraming && !dualFrame) && (front.zoom ?? 1) > 1;
  const source = zoomsInFront ? windowIn(whole, front) : whole;
  const aspect = source.w / source.h;

  const toStage = (parts: StagePart[], base: StageBase, video?: Partial<VideoBoxOptions>): StageDrawPlan => ({
    kind: 'draw',
    frame: { width: frame.width, height: frame.height },
    whole,
    base,
    video: { layout, renderSize: film, dualFrame: Boolean(dualFrame), ...video },
    parts: parts.map((part) => ({ ...part, dest: onStage(part.dest, film, frame) })),
  });
  /** The source fills a box, positioned by a framing or centred. */
  const filling = (dest: Box, framing: FramePart | null): StagePart => ({
    source: framing ? windowIn(source, framing, dest.w / dest.h) : middleOf(source, dest.w / dest.h),
    dest,
  });
  const wholeFrame = { x: 0, y: 0, w: film.width, h: film.height };

  if (dualFrame) {
    const heights = dualHeights(film.height, dualFrame);
    if (focus) {
      const options = { split: dualFrame.split, cell: focus, sourceAspect: whole.w / whole.h };
      const solo = soloFraming(dualFrame[focus], { ...options, targetAspect: film.width / film.height });
      return toStage([filling(wholeFrame, solo)], BLACK);
    }
    if (heights) {
      const { top, bottom } = heights;
      const cells = [
        filling({ ...wholeFrame, h: top }, dualFrame.top ?? {}),
        filling({ ...wholeFrame, y: top, h: bottom }, dualFrame.bottom ?? {}),
      ];
      return toStage(cells, BLACK);
    }
  }

  const { playRes } = geometryFor(design.aspect);
  const { titlePayload: title } = resolveIntroCover(design);
  const room = squareRoomOn({ ...design, width: playRes.x, height: playRes.y, title });
  const place = placeApplies({ ...design, dualFrame, faceFollow: Boolean(faceFraming) })
    ? design.videoPlace
    : null;
  const shape = { sourceAspect: whole.w / whole.h, room };
  const card = videoCardFor(layout, design);
  const geometry = card && videoCardGeometry(film, card);
  const margin = geometry?.margin ?? 0;
  let box = onPixels(layoutBox(layout, film, { ...shape, sourceAspect: aspect }));
  if (place) box = placedBox(layout, film, place, shape);
  else if (card) box = inset(fills ? box : wholeFrame, margin);

  const part = fills
    ? filling(box, fillFraming)
    : { source, dest: place || card ? fittedIn(box, aspect) : box };
  const { width, height } = blurWorkSize(film) ?? film;
  // With so much blur, a copy of half the size looks the same and needs a quarter of the work.
  const size = { width: width / 2, height: height / 2 };
  const base: StageBase = isPadLayout(layout)
    ? stageBackgroundFor(design)
    : {
        kind: 'blur',
        source: middleOf(source, film.width / film.height),
        size,
        blurPx: backgroundBlurSigma(size),
        darken: BLUR_DARKEN,
      };
  const covers = box.w >= film.width && box.h >= film.height && fills;
  const plan = toStage([part], covers ? BLACK : base, { ...shape, place, margin });
  if (!card || !geometry) return plan;
  const lightCanvas = base.kind === 'color' && isLightCanvasBackground(design.canvasBackground);
  const border = borderRgb(card, { lightCanvas });
  return { ...plan, card: { geometry, border, scale: frame.width / film.width } };
}

/** Rounds edges to whole pixels, so that no line appears between adjacent parts. */
function onStage({ x, y, w, h }: Box, film: Size, frame: Size): Box {
  const [across, down] = [frame.width / film.width, frame.height / film.height];
  const [left, top] = [Math.round(x * across), Math.round(y * down)];
  return { x: left, y: top, w: Math.round((x + w) * across) - left, h: Math.round((y + h) * down) - top };
}

/** How one span of the time map is drawn. */
export interface StageScene {
  plan: StageDrawPlan;
  /** The same plan, with source rectangles in pixels of the stored picture. */
  drawn: StageDrawPlan;
  turn: Rotation;
  mirrored: boolean;
  /** The picture comes from a second camera, so the source's crop, rotation, mirroring and framing don't apply. */
  otherCamera: boolean;
  cut: Partial<RenderCut>;
  faceFraming: FaceFraming | null;
  /** Size of the stored picture in pixels. */
  natural: Size;
}

/** The size for a changed copy of the source's picture, which has no more pixels than the stage shows. */
export function workSize({ natural, plan }: Pick<StageScene, 'natural' | 'plan'>): Size {
  const scale = Math.min(1, Math.max(...plan.parts.map(({ source, dest }) => dest.w / source.w)));
  return { width: Math.ceil(natural.width * scale), height: Math.ceil(natural.height * scale) };
}

/**
 * `natural` is the size of the stored picture, `frame` that of the stage. Without `secondsIntoSpan`, a moving crop is
 * at its start, and the framing contains its path.
 */
export function stageSceneAt(
  payload: RenderPayload,
  map: StageTimeMap,
  spanIndex: number,
  natural: Size,
  frame: Size,
  otherCamera = false,
  secondsIntoSpan?: SourceSeconds,
): StageScene {
  const cutId = parentSegmentId(map.ids[spanIndex] ?? undefined);
  const cut: Partial<RenderCut> = payload.candidate?.segments?.find(({ id }) => id === cutId) ?? {};
  const turn = otherCamera ? 0 : normalizeRotate(payload.rotate);
  const mirrored = !otherCamera && segmentMirrored(cut.mirror, payload.mirror);
  const shown = shownSize(natural, turn);
  const { layout } = normalizeSegmentLayout(payload.layout, cut.layout);
  const design = otherCamera ? { ...payload, sourceCrop: undefined, dualFrame: undefined } : payload;
  const framing = cutFramings(payload, map, filmSize(payload), natural)[spanIndex] ?? null;
  const ofSpan = angleFaceFraming(cut, otherCamera, framing);
  const faceFraming = secondsIntoSpan === undefined ? ofSpan : faceFramingAt(ofSpan, secondsIntoSpan);
  const plan = liveStagePlan(stageDesignFor(design, mirrored, turn), shown, frame, {
    layout: layout ?? payload.layout,
    faceFraming: payload.faceFollow ? faceFraming : null,
    // Where the camera changes in a cut, the framing is that of its own shots.
    segmentFrame: (cut.frame?.shots && faceFraming) || cut.frame,
    ...(!otherCamera && { focus: cut.focus, dualTop: cut.dualTop }),
  });
  const stored = (source: Box) => storedRect(source, shown, turn, mirrored);
  const { base, parts } = plan;
  const drawn: StageDrawPlan = {
    ...plan,
    base: base.kind === 'blur' ? { ...base, source: stored(base.source) } : base,
    parts: parts.map(({ source, dest }) => ({ source: stored(source), dest })),
  };
  return {
    plan,
    drawn,
    turn,
    mirrored,
    otherCamera,
    cut,
    faceFraming,
    natural: { width: natural.width, height: natural.height },
  };
}

export type StageTransitionCut = StageSpan & TransitionCut & Pick<RenderCut, 'angle'>;

/** Returns the spans with their transitions. There are none between the pieces of one cut. */
export function stageTransitionCuts(
  payload: RenderPayload,
  { spans, ids }: StageTimeMap,
): StageTransitionCut[] {
  const cuts = new Map(payload.candidate?.segments?.map((cut) => [cut.id, cut]));
  const pieces = ids.map((id) => {
    const { transitionIn, transitionLength, angle } = cuts.get(parentSegmentId(id ?? undefined)) ?? {};
    return { id: id ?? '', transitionIn, transitionLength, angle };
  });
  const steps = planSegmentTransitions(pieces);
  return spans.map((span, index) => ({
    ...span,
    ...pieces[index]!,
    transitionIn: steps[index]!.in ?? undefined,
  }));
}

// ── The ends of the film ────────────────────────────────────────────────────────────────────────────────

/** The fade from the title card and the fade to black, in played seconds. */
export interface StageFades {
  in: { seconds: PlayedSeconds; color: string } | null;
  out: { start: PlayedSeconds; duration: PlayedSeconds } | null;
}

/** Without `endRestSeconds`, which the core measures, the fade-out has its usual length. */
export function stageFades(
  payload: RenderPayload,
  map: StageTimeMap,
  endRestSeconds: JoinedSeconds = map.durationSeconds,
): StageFades {
  const { titlePayload, introCoverEnabled } = resolveIntroCover(payload);
  const color = titlePayload && titleCardBackground(titlePayload, payload.canvasBackground);
  const played = (seconds: JoinedSeconds) => getSpedUpDuration(seconds, map.playbackSpeed);
  const fadesOut = payload.effects?.fadeOut !== false || payload.ending !== undefined;
  return {
    in:
      introCoverEnabled && color
        ? { seconds: TITLE_TRANSITION_SECONDS, color: color.replace('0x', '#') }
        : null,
    out: fadesOut ? bodyFadeOut(played(map.durationSeconds), played(endRestSeconds)) : null,
  };
}

/** How much of the picture is hidden by a fade at a moment, from 0 to 1. */
export function veilAt({ in: opening, out }: StageFades, seconds: PlayedSeconds): number {
  if (opening && seconds < opening.seconds) return 1 - seconds / opening.seconds;
  return out && seconds > out.start ? Math.min(1, (seconds - out.start) / out.duration) : 0;
}
