// Compares what the stage shows of a clip with what its film is made of: the subtitle document, the cuts, and for
// single moments each place of the picture.
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import type { Box } from '#geometry/crop-framing.ts';
import { showsCut } from '#render/cameras/angle-cover.ts';
import { computeFaceFramings } from '#render/cuts/cut-framing.ts';
import type { BodyRequest } from '#render/encode/body-encode.ts';
import { drawCut } from '#render/encode/draw-cut.ts';
import { createFileRender } from '#render/encode/render-file.ts';
import { createVideoFilters } from '#render/picture/video-filter.ts';
import { createSourceOptions } from '#render/source-options.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_FRAME_RATE } from '#shared/limits.ts';
import { clamp } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan, Size } from '#shared/render/render-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import {
  type StageScene,
  sourceOfFrame,
  stageSceneAt,
  storedRect,
} from '#ui/features/stage/picture/stage-plan.ts';
import { CLIP_ID } from './any-clip.ts';
import { type FilmWorld, FRAME_LIGHT, PICTURE_COLOURS, PLACE_COLOUR } from './film-world.ts';

const runFfmpeg = promisify(execFile);
const OPTIONS = { renderSize: FAST_PREVIEW_RENDER_SIZE };

/** Brightness and the two colour values of a pixel. */
type Pixel = [y: number, u: number, v: number];

/** How much a pixel may differ, in levels. One level of colour is 1/176 of the source's side. */
const NEAR = { light: 1, colour: 7 };
/** ffmpeg darkens a picture by up to this much more than it is told. */
const DARKENED_MORE = 4;
/** The part of the sampled places that may differ, for edges that are rounded elsewhere. */
const MAX_SHARE = 0.03;
/** Pixels on both sides of the video's edge that aren't compared. */
const EDGE = 5;
const BLURRED_EDGE = 34;
/** How many pictures of a moment are compared. The first one is special, since ffmpeg begins to read there. */
const PICTURES = 2;
const SAMPLES = { across: 24, down: 40 };

class Captured extends Error {}

/** The subtitle document that the film draws. */
async function filmDocument(
  { services, buildAssDocument, folder }: FilmWorld,
  payload: RenderPayload,
): Promise<string | null> {
  let text: string | null = null;
  const render = createFileRender({
    ...services,
    async writeAssSubtitles(_dir, candidate, seconds, layout, options) {
      ({ text } = await buildAssDocument(candidate, seconds, layout ?? '', options));
      throw new Captured();
    },
  });
  await render(payload, join(folder, 'unused.mp4'), { dropTempDir: true }).catch((error) => {
    if (!(error instanceof Captured)) throw error;
  });
  return text;
}

/** Starting ffmpeg takes longer than drawing a cut, so it draws those of many clips at once. */
interface Drawing {
  input: string[];
  graph: string;
}

/** Draws a cut from a moment on, as the film does. */
async function filmDrawing(
  { services, folder }: FilmWorld,
  payload: RenderPayload,
  plan: RenderPlan,
  cut: number,
  from: JoinedSeconds,
): Promise<Drawing> {
  const { probe } = services;
  const { renderSize, segments, playbackSpeed } = plan;
  const sourceAspect = payload.rotate ? await probe.placeSourceAspect(plan.videoPath) : null;
  const framings = computeFaceFramings(segments, payload, renderSize, sourceAspect);
  const request = { payload, plan, framings, warnings: new Set<string>(), tempDir: folder };
  // The wave of the sound lies over the picture, and depends on nothing that is compared here.
  const waveSourceInfo = async () => ({ hasAudio: false, aspect: null });
  return drawCut(
    {
      ...services,
      filters: createVideoFilters(services),
      sourceOptions: createSourceOptions({ ...probe, waveSourceInfo }),
    },
    request as unknown as BodyRequest,
    cut,
    new Map(),
    { from, to: segments[cut]!.durationSeconds, pictures: FINAL_FRAME_RATE / playbackSpeed },
  );
}

/** Returns the first pictures of each drawing, at the size of the samples. */
async function drawTogether({ folder }: FilmWorld, drawings: readonly Drawing[]): Promise<Buffer[][]> {
  if (drawings.length === 0) return [];
  const dir = mkdtempSync(join(folder, 'drawn-'));
  try {
    const graph = drawings.map((drawing, at) =>
      drawing.graph.replace(/\[(0:)?(\w+)\]/g, (_, input, name) =>
        input ? `[${at}:${name}]` : `[${name}_${at}]`,
      ),
    );
    const samples = `scale=${SAMPLES.across}:${SAMPLES.down}:flags=neighbor,format=yuv444p`;
    const sampled = drawings.map((_, at) => `[v_${at}]format=yuv444p,${samples}[s_${at}]`);
    writeFileSync(join(dir, 'graph.txt'), [...graph, ...sampled].join(';\n'));
    const outputs = drawings.flatMap((_, at) => [
      ...[
        '-map',
        `[s_${at}]`,
        '-frames:v',
        String(PICTURES),
        '-fps_mode',
        'passthrough',
        '-f',
        'rawvideo',
        join(dir, String(at)),
      ],
    ]);
    await runFfmpeg('ffmpeg', [
      ...['-v', 'error', '-filter_complex_threads', '1'],
      ...drawings.flatMap(({ input }) => ['-threads', '1', ...input]),
      ...['-filter_complex_script', join(dir, 'graph.txt'), ...outputs],
    ]);
    const bytes = 3 * SAMPLES.across * SAMPLES.down;
    return drawings.map((_, place) => {
      const drawn = readFileSync(join(dir, String(place)));
      return Array.from({ length: drawn.length / bytes }, (_, at) =>
        drawn.subarray(at * bytes, (at + 1) * bytes),
      );
    });
  } finally {
    rmSync(dir, { recursive: true });
  }
}

const LIGHT_RANGE = FRAME_LIGHT.step * FRAME_LIGHT.frames;
const sourceFrameAt = (second: number) => Math.floor(second * FINAL_FRAME_RATE + 1e-3);
const lightOf = (frame: number) => FRAME_LIGHT.from + FRAME_LIGHT.step * (frame % FRAME_LIGHT.frames);

function hexPixel(colour: string): Pixel {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) / 255) as Pixel;
  return [
    16 + 65.48 * r + 128.55 * g + 24.97 * b,
    128 - 37.8 * r - 74.2 * g + 112 * b,
    128 + 112 * r - 93.79 * g - 18.21 * b,
  ];
}

/** The colour of a place of the displayed source, which is given in its pixels. */
function sourcePixel(
  { natural, turn, mirrored, otherCamera }: StageScene,
  x: number,
  y: number,
  frame: number,
): Pixel {
  const shown = turn % 180 === 0 ? natural : { width: natural.height, height: natural.width };
  const at = storedRect({ x, y, w: 0, h: 0 }, shown, turn, mirrored);
  const across = at.x / natural.width;
  const colour = (share: number) => PLACE_COLOUR.from + PLACE_COLOUR.range * share;
  return [lightOf(frame), colour(otherCamera ? 1 - across : across), colour(at.y / natural.height)];
}

const within = ({ x, y, w, h }: Box, px: number, py: number, by = 0) =>
  px >= x - by && px < x + w + by && py >= y - by && py < y + h + by;

/** What the stage shows at a place. Null near the video's edges, which the film rounds and softens in its own way. */
function stagePixel(scene: StageScene, px: number, py: number, frame: number): Pixel | null {
  const { base, parts, card } = scene.plan;
  const { geometry, scale = 0 } = card ?? {};
  const { radius = 0, border = 0, pad = 0, feather = 0 } = geometry ?? {};
  const [inner, outer] = [scale * Math.max(radius, border, feather) + EDGE, scale * pad + EDGE];
  const part = parts.findLast(({ dest }) => within(dest, px, py, outer));
  if (part) {
    const { source, dest } = part;
    const notch = geometry?.frame === 'phone' ? 0.1 * dest.h : 0;
    if (!within(dest, px, py, -inner) || py < dest.y + notch) return null;
    const [across, down] = [(px - dest.x) / dest.w, (py - dest.y) / dest.h];
    return sourcePixel(scene, source.x + across * source.w, source.y + down * source.h, frame);
  }
  if (base.kind === 'color') return hexPixel(base.color);
  if (base.kind === 'image') {
    const [y, u, v] = hexPixel(PICTURE_COLOURS[basename(base.path)]!);
    return [y - 255 * base.darken, u, v];
  }
  const { width, height } = scene.plan.frame;
  // The blur changes the colours at the frame's edges.
  if (!within({ x: 0, y: 0, w: width, h: height }, px, py, -BLURRED_EDGE)) return null;
  const { source } = base;
  const [y, u, v] = sourcePixel(
    scene,
    source.x + (px / width) * source.w,
    source.y + (py / height) * source.h,
    frame,
  );
  return [y - 255 * base.darken, u, v];
}

interface ShownPicture {
  scene: StageScene;
  /** The source's frame. */
  frame: number;
  /** How many of the source's frames pass between two pictures. */
  pace: number;
  told: string;
}

/** Returns how much of a picture isn't what the stage shows, and one such place. */
function comparePicture({ scene, frame, pace }: ShownPicture, picture: Buffer) {
  const { width, height } = scene.plan.frame;
  // The film may show the source's picture before or after.
  const mostLight = NEAR.light + Math.max(DARKENED_MORE, FRAME_LIGHT.step * Math.ceil(pace));
  let [all, far] = [0, 0];
  let example = '';
  for (let row = 0; row < SAMPLES.down; row += 1) {
    for (let column = 0; column < SAMPLES.across; column += 1) {
      const x = Math.floor(((column + 0.5) / SAMPLES.across) * width);
      const y = Math.floor(((row + 0.5) / SAMPLES.down) * height);
      const wanted = stagePixel(scene, x + 0.5, y + 0.5, frame)?.map((value) =>
        clamp(Math.round(value), 16, 240),
      );
      if (!wanted) continue;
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
  return { share: far / Math.max(1, all), example };
}

const withoutLines = (project: Project): Project => ({
  ...project,
  clips: project.clips.map((clip) => ({
    ...clip,
    segments: clip.segments.map((segment) => ({ ...segment, captions: [] })),
  })),
});

/** A moment of a clip: how the film draws it, and what the stage shows of the pictures from there on. */
interface Moment {
  drawing: Drawing;
  stage: ShownPicture[];
}

async function momentOf(
  world: FilmWorld,
  project: Project,
  payload: RenderPayload,
  plan: RenderPlan,
  map: StageTimeMap,
  joined: JoinedSeconds,
): Promise<Moment> {
  const { services } = world;
  const index = map.spans.findLastIndex(({ outputStart }) => outputStart <= joined);
  const span = map.spans[index]!;
  const pictures = FINAL_FRAME_RATE / plan.playbackSpeed;
  const first = Math.floor((joined - span.outputStart) * pictures);
  const camera = project.angles?.find(({ path }) => path === plan.segments[index]?.angle?.path);
  const isCamera = camera !== undefined && showsCut(camera, span);
  const natural = await shownSizeOf(services.probe, isCamera ? camera.path : plan.videoPath);
  const shown = buildPayload(withoutLines(project), CLIP_ID)!;
  const times = Array.from({ length: PICTURES }, (_, at) => ((first + at) / pictures) * (span.rate ?? 1));
  return {
    drawing: await filmDrawing(world, payload, plan, index, first / pictures),
    stage: times
      .filter((seconds) => span.sourceStart + seconds < span.sourceEnd)
      .map((seconds, at) => ({
        scene: stageSceneAt(shown, map, index, natural, plan.renderSize, isCamera, seconds),
        frame: sourceFrameAt(
          sourceOfFrame(span, span.sourceStart + seconds) + (isCamera ? camera.offset : 0),
        ),
        pace: (span.rate ?? 1) * plan.playbackSpeed,
        told: `cut ${index}, picture ${at + 1} from ${times[0]!.toFixed(3)} s on`,
      })),
  };
}

function pictureDifferences({ stage }: Moment, drawn: readonly Buffer[]): string[] {
  return stage.flatMap((shown, at) => {
    const { told } = shown;
    const picture = drawn[at];
    if (!picture) return [`${told}: the film has none`];
    const { share, example } = comparePicture(shown, picture);
    return share > MAX_SHARE ? [`${told}: ${Math.round(100 * share)} % differ; ${example}`] : [];
  });
}

export interface ClipCase {
  project: Project;
  /** The compared moment, in shares of the clip's length. */
  moment: number;
}

/** Compares the stage with the film for several clips, and returns the differences of each. */
export async function stageDifferences(world: FilmWorld, cases: readonly ClipCase[]): Promise<string[][]> {
  const prepared = await Promise.all(
    cases.map(async ({ project, moment }) => {
      const payload = readPayload(structuredClone(buildPayload(project, CLIP_ID)));
      const plan = await world.services.createShortsRenderPlan(payload, OPTIONS);
      const seconds = plan.durationSeconds;
      if (!(seconds > 0)) return null;
      const { assText, timeMap } = await world.computeStageCaptions(payload);
      const isSame = assText === (await filmDocument(world, payload));
      return {
        ...(await momentOf(world, project, payload, plan, timeMap, moment * seconds)),
        differences: isSame ? [] : ['the subtitle documents differ'],
      };
    }),
  );
  const drawn = await drawTogether(
    world,
    prepared.flatMap((moment) => moment?.drawing ?? []),
  );
  return prepared.map((moment) =>
    moment ? [...moment.differences, ...pictureDifferences(moment, drawn.shift()!)] : [],
  );
}

/** The size of the picture as a page's video element has it. */
async function shownSizeOf(probe: FilmWorld['services']['probe'], path: string): Promise<Size> {
  const [size, aspect] = [await probe.decodedPicture(path), await probe.placeSourceAspect(path)];
  const { width, height } = size!;
  return { width: Math.round(height * (aspect ?? width / height)), height };
}
