/** Finds the paths for an export that replaces an earlier one. */
import { dirname, join, parse } from 'node:path';
import { fitStem } from '#shared/file-name.ts';
import type { ClipReference, ExportRecord } from './export-name.ts';

/** Returns the path if it may be overwritten, which requires that this clip's own export lies there. */
export function replaceTarget(
  entries: readonly ExportRecord[],
  { path, projectId, clipId }: { path?: unknown } & Partial<Record<keyof ClipReference, unknown>>,
): string | null {
  if (!path || !projectId || !clipId) return null;
  const target = entries.find(
    (entry) =>
      entry.path === path &&
      entry.overwritten !== true &&
      entry.origin === 'export' &&
      entry.projectId === projectId &&
      entry.clipId === clipId,
  );
  return target?.path ?? null;
}

/** Returns a hidden file beside the target. It is on the same volume, so it can replace the target in one step. */
export function replaceTempPath(target: string, id: string): string {
  const { name, ext } = parse(target);
  const tail = `.qx-replace-${id.replace(/[^\da-z-]/gi, '')}${ext}`;
  // A long Korean title can use up the whole length of a file name.
  return join(dirname(target), fitStem(`.${name}`, tail) + tail);
}
