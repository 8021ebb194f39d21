import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { isFile } from '#kit/file-facts.ts';
import type { DramaItem } from '../drama-types.ts';
import { type DramaFilm, joinedSound } from './drama-args.ts';

type Episode = Pick<DramaFilm, 'source' | 'pieces'> & Pick<DramaItem, 'video'>;
type RunFfmpeg = (args: string[]) => Promise<unknown>;

/** Where an episode is heard: in its film, or in the sermon. Null when both were deleted. */
async function heardIn({ source, pieces, video }: Episode): Promise<string[] | null> {
  if (video && (await isFile(video))) return ['-i', video, '-map', '0:a:0', '-c', 'copy'];
  if (!(await isFile(source))) return null;
  const graph = joinedSound(pieces, 0).join(';');
  return ['-i', source, '-filter_complex', graph, '-map', '[aj]', '-c:a', 'aac', '-b:a', '256k'];
}

/**
 * Keeps an episode's sound beside its pictures, so that its film can be joined without the sermon. Returns null when
 * that isn't possible. The sermon must then stay.
 */
export async function keptSound(episode: Episode, dir: string, run: RunFfmpeg): Promise<string | null> {
  const path = join(dir, 'sound.m4a');
  if (await isFile(path)) return path;
  const heard = await heardIn(episode);
  if (!heard) return null;
  try {
    await mkdir(dir, { recursive: true });
    await replaceThrough(path, `${path}.${randomUUID()}.part`, (part) =>
      run(['-y', '-v', 'error', ...heard, '-f', 'mp4', part]),
    );
    return path;
  } catch {
    return null;
  }
}

/** What is heard in an episode: the sermon, or the kept sound when the sermon was deleted. */
export async function soundOf(
  item: DramaItem,
  dir: string,
  run: RunFfmpeg,
): Promise<Pick<DramaFilm, 'source' | 'pieces'>> {
  const { source, pieces, segment } = item;
  const kept = (await isFile(source)) ? null : await keptSound(item, dir, run);
  return kept ? { source: kept, pieces: [{ start: 0, end: segment.seconds }] } : { source, pieces };
}
