import type { LibraryItem } from '#exports/library/requests.ts';
import { clockText } from '#shared/time-text.ts';
import { LIBRARY } from './ko-export-library.ts';

/** Groups the versions of each clip, newest first. Hidden clips reappear with all versions after their next export. */
export function versionGroups(items: readonly LibraryItem[]): [LibraryItem, ...LibraryItem[]][] {
  const shown = items.filter(({ latest, hidden }) => latest && !hidden);
  const groups = new Map(shown.map((item): [string, [LibraryItem]] => [item.group, [item]]));
  for (const item of items) if (!item.latest) groups.get(item.group)?.push(item);
  return [...groups.values()];
}

/** Videos from the church's library belong to no project. */
export const projectLabel = ({ origin, projectId, projectName }: LibraryItem) =>
  origin === 'import' ? LIBRARY.imported : projectName || (projectId ? LIBRARY.unnamed : LIBRARY.loose);

export function pickedSummary(rows: readonly LibraryItem[], isPosted: (row: LibraryItem) => boolean) {
  const projects = [...new Set(rows.map(projectLabel))];
  const seconds = rows.reduce((sum, { durationSeconds }) => sum + (durationSeconds ?? 0), 0);
  const posted = rows.filter(isPosted).length;
  const parts = [
    projects.length > 1 ? LIBRARY.projects(projects.length) : projects[0],
    LIBRARY.total(clockText(seconds)),
    posted > 0 && LIBRARY.posted(posted),
  ];
  return { count: LIBRARY.picked(rows.length), sub: parts.filter(Boolean).join(', ') };
}
