import { clipDigest } from '#shared/project/clip-digest.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { lengthOf } from '#ui/editor/playing/playhead.ts';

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

/** The clip `keepId` is always included. `changedIds` are the clips edited since their export. */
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

/** The clips that have changed since their export. */
export function changedClipIds(project: Project): Set<string> {
  const isChanged = ({ id, exportedDigest }: Clip) =>
    exportedDigest && exportedDigest !== clipDigest(project, id);
  return new Set(project.clips.filter(isChanged).map(({ id }) => id));
}
