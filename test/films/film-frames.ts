// Looks at the frames of a film: whether they are those of the stage, whether the film is the same however many parts were
// encoded, and whether a single frame flashes.
import { execFile } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_FRAME_RATE } from '#shared/limits.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { Project } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { CLIP_ID } from './any-clip.ts';
import type { FilmWorld } from './film-world.ts';
import { pictureDifference, SAMPLED, SAMPLED_BYTES, stageOfCut } from './stage-picture.ts';

/** Each frame is compared by the mean colours of this many fields. */
const FIELDS = { across: 9, down: 16 };
const BYTES = 3 * FIELDS.across * FIELDS.down;
/** Levels by which a field may change from encoding alone. */
const SAME = 24;
/** Levels by which a field of a flashing frame differs from both its neighbours. */
const FLASH = 36;

const SIZE = FAST_PREVIEW_RENDER_SIZE;
const runFfmpeg = promisify(execFile);

/** In so few fields, the separate colour planes of a video would mix the picture's edge with what lies beyond. */
const IN_FIELDS = { filter: `format=rgb24,scale=${FIELDS.across}:${FIELDS.down}:flags=area`, bytes: BYTES };
/** The stage is compared in the colours in which a film is drawn. */
const IN_PLACES = {
  filter: `colorspace=iall=bt709:irange=tv:all=bt601-6-625:range=tv:format=yuv444p:fast=1,${SAMPLED}`,
  bytes: SAMPLED_BYTES,
};

async function framesOf(path: string, { filter, bytes }: typeof IN_FIELDS): Promise<Buffer[]> {
  const args = ['-v', 'error', '-threads', '1', '-i', path, '-vf', filter, '-f', 'rawvideo', '-'];
  const { stdout } = await runFfmpeg('ffmpeg', args, { encoding: 'buffer', maxBuffer: 2 ** 26 });
  return Array.from({ length: stdout.length / bytes }, (_, at) =>
    stdout.subarray(at * bytes, (at + 1) * bytes),
  );
}

/** The largest difference of a field. */
function apart(one: Buffer, other: Buffer): number {
  let most = 0;
  for (let at = 0; at < BYTES; at += 1) most = Math.max(most, Math.abs(one[at]! - other[at]!));
  return most;
}

const isFlash = (frames: readonly Buffer[], at: number) => {
  const [before, frame, after] = frames.slice(at - 1, at + 2);
  if (!before || !frame || !after) return false;
  return Math.min(apart(before, frame), apart(frame, after)) > Math.max(FLASH, 3 * apart(before, after));
};

async function filmOf(
  world: FilmWorld,
  project: Project,
  name: string,
  encoders: number,
  form = IN_FIELDS,
): Promise<Buffer[]> {
  const path = join(world.folder, `${name}-${encoders}.mp4`);
  const payload = readPayload(structuredClone(buildPayload(project, CLIP_ID)));
  try {
    const options = { renderSize: SIZE, dropTempDir: true, encoders };
    return await framesOf((await world.renderFilm(payload, path, options)).outputPath, form);
  } finally {
    rmSync(path, { force: true });
  }
}

const told = (frames: readonly number[]) => `${frames.length} (${frames.slice(0, 8).join(', ')})`;

/** Leaves out what lies over the picture or around the clip, and what blends two cuts. */
function pictureAlone(project: Project): Project {
  const clips = project.clips.map(({ autoTitle: _, ...clip }) => {
    const { title: _title, brand, intro, outro, layers, audioWave, emphasisEffect, ...design } = clip.design;
    const { bgm, narration, sfx, ...picture } = design;
    return {
      ...clip,
      design: { ...picture, voiceEnhance: 'off', videoFidelity: 'high', endFade: false } as const,
      segments: clip.segments.map(({ transitionIn, transitionSound, ...cut }) => ({ ...cut, captions: [] })),
    };
  });
  return normalizeProject({ ...project, clips })!;
}

/** Compares each frame of a film that is encoded in parts with what the stage shows at its time. */
async function framesBesideStage(world: FilmWorld, project: Project, name: string): Promise<string[]> {
  const alone = pictureAlone(project);
  const payload = readPayload(structuredClone(buildPayload(alone, CLIP_ID)));
  const plan = await world.services.createShortsRenderPlan(payload, { renderSize: SIZE });
  const { timeMap } = await world.computeStageCaptions(payload);
  const cuts = await Promise.all(
    timeMap.spans.map(async ({ outputStart }, index) => ({
      // Every cut begins with a whole frame.
      start: Math.round(outputStart * FINAL_FRAME_RATE) / FINAL_FRAME_RATE,
      stageAt: await stageOfCut(world, alone, plan, timeMap, index),
    })),
  );
  const frames = await filmOf(world, alone, name, 4, IN_PLACES);
  const found = frames.flatMap((frame, at) => {
    const joined = (at / FINAL_FRAME_RATE) * plan.playbackSpeed;
    // At another speed, a cut may begin between two frames of the film.
    if (
      cuts.some(({ start }) => start > 0 && Math.abs(start - joined) < plan.playbackSpeed / FINAL_FRAME_RATE)
    )
      return [];
    const cut = cuts.findLast(({ start }) => start <= joined)!;
    const shown = cut.stageAt(Math.max(0, joined - cut.start));
    const difference = shown && pictureDifference(shown, frame, true);
    return difference ? [`${at}: ${difference}`] : [];
  });
  return found.length > 0 ? [`${found.length} frames differ from the stage, first ${found[0]}`] : [];
}

/** `name` is that of the made files. */
export async function filmDifferences(world: FilmWorld, project: Project, name: string): Promise<string[]> {
  const [whole, parts] = [await filmOf(world, project, name, 1), await filmOf(world, project, name, 4)];
  const places = [...parts.keys()];
  const others = places.filter((at) => whole[at] && apart(whole[at], parts[at]!) > SAME);
  // In the middle of a flip nothing but black is seen, and the squares of another transition grow from frame to frame.
  const leaps = project.clips[0]!.segments.some(({ transitionIn = '' }) =>
    ['flip', 'pixel'].includes(transitionIn),
  );
  const flashes = leaps ? [] : places.filter((at) => isFlash(parts, at));
  return [
    ...(whole.length === parts.length
      ? []
      : [`${whole.length} frames in one piece, ${parts.length} in parts`]),
    ...(others.length > 0 ? [`frames that parts change: ${told(others)}`] : []),
    ...(flashes.length > 0 ? [`frames that flash: ${told(flashes)}`] : []),
    ...(await framesBesideStage(world, project, name)),
  ];
}
