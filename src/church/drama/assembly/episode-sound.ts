import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { isFile } from '#kit/file-facts.ts';
import type { DramaItem } from '../drama-types.ts';
import type { DramaFilm } from './drama-args.ts';

type RunFfmpeg = (args: string[]) => Promise<unknown>;

/**
 * Keeps the sound of an episode's film beside its pictures, so that the film can be joined again without the sermon.
 * Returns null when there is no film.
 */
export async function keptSound(
  { video }: Pick<DramaItem, 'video'>,
  dir: string,
  run: RunFfmpeg,
): Promise<string | null> {
  const path = join(dir, 'sound.m4a');
  if (await isFile(path)) return path;
  if (!video || !(await isFile(video))) return null;
  const args = ['-y', '-v', 'error', '-i', video, '-map', '0:a:0', '-c', 'copy', '-f', 'mp4'];
  await replaceThrough(path, `${path}.${randomUUID()}.part`, (part) => run([...args, part])).catch(() => {});
  return (await isFile(path)) ? path : null;
}

/** What is heard in an episode: the sermon, or the kept sound when the sermon was deleted. */
export async function soundOf(
  item: DramaItem,
  dir: string,
  run: RunFfmpeg,
): Promise<Pick<DramaFilm, 'source' | 'pieces' | 'midEnd'>> {
  const { source, pieces, midEnd, segment } = item;
  const kept = (await isFile(source)) ? null : await keptSound(item, dir, run);
  // The kept sound has already faded out.
  return kept ? { source: kept, pieces: [{ start: 0, end: segment.seconds }] } : { source, pieces, midEnd };
}
