/** An export that takes the place of an earlier one. */
import { dirname, join, parse } from 'node:path';
import { type ClipReference, type ExportRecord, fitStem } from './export-name.ts';

/** The path that may be overwritten: one at which this very clip's export stands. */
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

/** A hidden file beside another one: on the same volume, so that it can take its place at once. */
export function replaceTempPath(target: string, id: string): string {
  const { name, ext } = parse(target);
  const tail = `.qx-replace-${id.replace(/[^\da-z-]/gi, '')}${ext}`;
  // A long Korean title fills a name by itself.
  return join(dirname(target), fitStem(`.${name}`, tail) + tail);
}
