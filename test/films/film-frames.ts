// Looks at the frames of a film: whether it is the same however many parts were encoded, and whether a single frame
// flashes.
import { execFile } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { CLIP_ID } from './any-clip.ts';
import type { FilmWorld } from './film-world.ts';

/** Each frame is compared by the mean colours of this many fields. */
const FIELDS = { across: 9, down: 16 };
const BYTES = 3 * FIELDS.across * FIELDS.down;
/** Levels by which a field may change from encoding alone. */
const SAME = 24;
/** Levels by which a field of a flashing frame differs from both its neighbours. */
const FLASH = 36;

const runFfmpeg = promisify(execFile);

async function framesOf(path: string): Promise<Buffer[]> {
  // In so few fields, the separate colour planes of a video would mix the picture's edge with what lies beyond.
  const fields = `format=rgb24,scale=${FIELDS.across}:${FIELDS.down}:flags=area`;
  const args = ['-v', 'error', '-threads', '1', '-i', path, '-vf', fields, '-f', 'rawvideo', '-'];
  const { stdout } = await runFfmpeg('ffmpeg', args, { encoding: 'buffer', maxBuffer: 2 ** 26 });
  return Array.from({ length: stdout.length / BYTES }, (_, at) =>
    stdout.subarray(at * BYTES, (at + 1) * BYTES),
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

async function filmOf(world: FilmWorld, project: Project, name: string, encoders: number): Promise<Buffer[]> {
  const path = join(world.folder, `${name}-${encoders}.mp4`);
  const payload = readPayload(structuredClone(buildPayload(project, CLIP_ID)));
  try {
    const options = { renderSize: FAST_PREVIEW_RENDER_SIZE, dropTempDir: true, encoders };
    return await framesOf((await world.renderFilm(payload, path, options)).outputPath);
  } finally {
    rmSync(path, { force: true });
  }
}

const told = (frames: readonly number[]) => `${frames.length} (${frames.slice(0, 8).join(', ')})`;

/** `name` is that of the made files. */
export async function filmDifferences(world: FilmWorld, project: Project, name: string): Promise<string[]> {
  const [whole, parts] = [await filmOf(world, project, name, 1), await filmOf(world, project, name, 4)];
  const places = [...parts.keys()];
  const others = places.filter((at) => whole[at] && apart(whole[at], parts[at]!) > SAME);
  // In the middle of a flip, nothing but black is seen.
  const flips = project.clips[0]!.segments.some(({ transitionIn }) => transitionIn === 'flip');
  const flashes = flips ? [] : places.filter((at) => isFlash(parts, at));
  return [
    ...(whole.length === parts.length
      ? []
      : [`${whole.length} frames in one piece, ${parts.length} in parts`]),
    ...(others.length > 0 ? [`frames that parts change: ${told(others)}`] : []),
    ...(flashes.length > 0 ? [`frames that flash: ${told(flashes)}`] : []),
  ];
}
