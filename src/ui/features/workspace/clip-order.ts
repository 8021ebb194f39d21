// Which clips the clip menu lists, and in what order.
import type { Clip } from '#shared/project/project-types.ts';
import { lengthOf } from '#ui/editor/playhead.ts';

const SORT_KEYS = {
  made: () => 0,
  score: ({ pick }) => -(pick?.score ?? -1),
  short: lengthOf,
  long: (clip) => -lengthOf(clip),
} satisfies Record<string, (clip: Clip) => number>;

export type ClipSort = keyof typeof SORT_KEYS;
export type ClipFilter = 'all' | 'done' | 'todo';

export const isExported = ({ id, exportedAt }: Clip, changedIds: ReadonlySet<string>) =>
  exportedAt !== undefined && !changedIds.has(id);

/** `keepId` stays whatever the filter says. `changedIds`: edited since their film was made. */
export function sortClipList(
  clips: readonly Clip[],
  sort: ClipSort,
  filter: ClipFilter,
  keepId: string,
  changedIds: ReadonlySet<string>,
): Clip[] {
  const key: (clip: Clip) => number = SORT_KEYS[sort];
  return clips
    .filter(
      (clip) =>
        clip.id === keepId || filter === 'all' || isExported(clip, changedIds) === (filter === 'done'),
    )
    .sort((one, other) => key(one) - key(other));
}

/** Knows each exported clip as it was when it was first seen with its time of export. */
export function createExportWatch() {
  const exported = new Map<string, Clip>();
  return function changedIds(clips: readonly Clip[]): Set<string> {
    const changed = new Set<string>();
    for (const clip of clips) {
      if (clip.exportedAt === undefined) continue;
      const known = exported.get(clip.id);
      if (known?.exportedAt !== clip.exportedAt) exported.set(clip.id, clip);
      else if (known.design !== clip.design || known.segments !== clip.segments) changed.add(clip.id);
    }
    return changed;
  };
}
