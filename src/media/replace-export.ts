/** Finds the paths for an export that replaces an earlier one. */
import { dirname, join, parse } from 'node:path';
import { fitStem } from '#shared/file-name.ts';
import type { ClipReference, ExportRecord } from './export-name.ts';

/** Returns the export of this clip that was made at this path. Nothing else may be overwritten. */
export function replaceTarget(
  entries: readonly ExportRecord[],
  { path, projectId, clipId }: { path?: unknown } & Partial<Record<keyof ClipReference, unknown>>,
): ExportRecord | null {
  if (!path || !projectId || !clipId) return null;
  const made = entries.find(
    (entry) =>
      entry.path === path &&
      entry.overwritten !== true &&
      entry.origin === 'export' &&
      entry.projectId === projectId &&
      entry.clipId === clipId,
  );
  return made ?? null;
}

/** Returns a hidden file beside the target. It is on the same volume, so it can replace the target in one step. */
export function replaceTempPath(target: string, id: string): string {
  const { name, ext } = parse(target);
  const tail = `.qx-replace-${id.replace(/[^\da-z-]/gi, '')}${ext}`;
  // A long Korean title can use up the whole length of a file name.
  return join(dirname(target), fitStem(`.${name}`, tail) + tail);
}
