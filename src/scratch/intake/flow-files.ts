import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { isFlowFile } from '#shared/scratch/ids.ts';

/**
 * Returns the path of a file that the page or a record names in a flow's folder. Returns null unless it is a regular
 * file with content.
 */
export async function scratchFileIn(dir: string, name: unknown): Promise<string | null> {
  if (!isFlowFile(name)) return null;
  const path = join(dir, name);
  const stats = await lstat(path).catch(() => null);
  return stats?.isFile() && stats.size > 0 ? path : null;
}
