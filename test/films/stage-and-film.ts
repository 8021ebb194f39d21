// Compares what the stage shows of a clip with what its film is made of: the subtitle document, the cuts, and for
// single moments each place of the picture.
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { computeFaceFramings } from '#render/cuts/cut-framing.ts';
import type { BodyRequest } from '#render/encode/body-encode.ts';
import { drawCut } from '#render/encode/draw-cut.ts';
import { createFileRender } from '#render/encode/render-file.ts';
import { createVideoFilters } from '#render/picture/video-filter.ts';
import { createSourceOptions } from '#render/source-options.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_FRAME_RATE } from '#shared/limits.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { CLIP_ID } from './any-clip.ts';
import type { FilmWorld } from './film-world.ts';
import { pictureDifference, SAMPLED, SAMPLED_BYTES, type ShownPicture, stageOfCut } from './stage-picture.ts';

const runFfmpeg = promisify(execFile);
const OPTIONS = { renderSize: FAST_PREVIEW_RENDER_SIZE };

/** How many pictures of a moment are compared. The first one is special, since ffmpeg begins to read there. */
const PICTURES = 2;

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
    const sampled = drawings.map((_, at) => `[v_${at}]format=yuv444p,${SAMPLED}[s_${at}]`);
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
    return drawings.map((_, place) => {
      const drawn = readFileSync(join(dir, String(place)));
      return Array.from({ length: drawn.length / SAMPLED_BYTES }, (_, at) =>
        drawn.subarray(at * SAMPLED_BYTES, (at + 1) * SAMPLED_BYTES),
      );
    });
  } finally {
    rmSync(dir, { recursive: true });
  }
}

/** A moment of a clip: how the film draws it, and what the stage shows of the pictures from there on. */
interface Moment {
  drawing: Drawing;
  stage: { shown: ShownPicture | null; told: string }[];
}

async function momentOf(
  world: FilmWorld,
  project: Project,
  payload: RenderPayload,
  plan: RenderPlan,
  map: StageTimeMap,
  joined: JoinedSeconds,
): Promise<Moment> {
  const index = map.spans.findLastIndex(({ outputStart }) => outputStart <= joined);
  const pictures = FINAL_FRAME_RATE / plan.playbackSpeed;
  const first = Math.floor((joined - map.spans[index]!.outputStart) * pictures);
  const stageAt = await stageOfCut(world, project, plan, map, index);
  return {
    drawing: await filmDrawing(world, payload, plan, index, first / pictures),
    stage: Array.from({ length: PICTURES }, (_, at) => ({
      shown: stageAt((first + at) / pictures),
      told: `cut ${index}, picture ${at + 1} from ${(first / pictures).toFixed(3)} s on`,
    })),
  };
}

function pictureDifferences({ stage }: Moment, drawn: readonly Buffer[]): string[] {
  return stage.flatMap(({ shown, told }, at) => {
    if (!shown) return [];
    const picture = drawn[at];
    const difference = picture ? pictureDifference(shown, picture) : 'the film has none';
    return difference ? [`${told}: ${difference}`] : [];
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
