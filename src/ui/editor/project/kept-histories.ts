// The undo histories of the projects that were closed last, so that a user who comes back can still undo.

import { same } from '#shared/project/checks/fields.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import { HISTORY_LIMIT } from '#shared/project/editor-limits.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { carryHistoryMeta, type HistoryState, otherStates } from './edit-history.ts';
import type { Editor } from './editor-store.ts';

/** The project of a two-hour video with 200 steps takes some 10 MB. */
const MOST_KEPT = 3;

/** The project that was closed last is at the end. */
const kept = new Map<string, HistoryState>();
/** False from `forgetHistories` until the next project opens. */
let isKeeping = true;

export const keptHistories = (): readonly HistoryState[] => [...kept.values()];

/** The paths of all videos that undo can bring back, so that they aren't cleaned away as unused. */
export function videosToUndo(): string[] {
  const states = keptHistories().flatMap(({ past, present, future }) => [...past, present, ...future]);
  const videos = states.flatMap(({ source, angles = [] }) => [source, ...angles]);
  return [...new Set(videos.flatMap((video) => video?.path ?? []))];
}

/** Must be called when a project was deleted. */
export const dropHistory = (projectId: string) => void kept.delete(projectId);

export function keepHistory(history: HistoryState): void {
  const { past, present, future } = history;
  kept.delete(present.id);
  if (!isKeeping || past.length + future.length === 0) return;
  kept.set(present.id, { ...history, erased: [], lastKey: null, lastAt: null });
  for (const id of [...kept.keys()].slice(0, -MOST_KEPT)) kept.delete(id);
}

/**
 * Adds a change of a closed project. An edit is a step, so that the user can undo it and everything before it, and redo
 * what he had undone. Automatic steps reach all states, since no undo takes them back.
 */
export function keepChange(
  project: Project,
  editor: Pick<Editor, 'owe' | 'steps'>,
  commands: readonly EditCommand[],
  kind: 'edit' | 'automatic',
): void {
  const before = kept.get(project.id);
  if (!before) return;
  if (kind === 'automatic') {
    const history = { ...before, present: project };
    editor.owe(otherStates(before), commands);
    carryHistoryMeta(editor.steps, before, history);
    kept.set(project.id, history);
    return;
  }
  const past = [...before.past, before.present].slice(-HISTORY_LIMIT);
  const dropped = before.dropped + before.past.length + 1 - past.length;
  editor.owe(before.future, commands);
  kept.set(project.id, { ...before, past, present: project, dropped });
}

/** Frees the memory. A project that is closed right after this isn't kept either. */
export function forgetHistories(): void {
  kept.clear();
  isKeeping = false;
}

/** What the application notes in a closed project by itself. Undo doesn't change it. */
function notedIn({ clips, recommendations }: Project, before: Project): AutomaticCommand[] {
  const films = clips.flatMap(({ id, exportedAt, exportedDigest }): AutomaticCommand[] => {
    const isNoted = before.clips.find((clip) => clip.id === id)?.exportedAt === exportedAt;
    return exportedAt && !isNoted
      ? [{ type: 'set-clip-exported', clipId: id, exportedAt, exportedDigest }]
      : [];
  });
  if (!recommendations || same(recommendations, before.recommendations)) return films;
  return [...films, { type: 'set-recommendations', session: recommendations }];
}

/**
 * Returns the history of a project that is being opened, and the commands that bring its states up to date. Returns
 * null when the stored project contains any other change, since undo would then revert that as well.
 */
export function takeHistory(stored: Project): { history: HistoryState; noted: AutomaticCommand[] } | null {
  isKeeping = true;
  const history = kept.get(stored.id);
  kept.delete(stored.id);
  if (!history) return null;
  const noted = notedIn(stored, history.present);
  const { updatedAt } = stored;
  const expected = normalizeProject({ ...noted.reduce(applyCommand, history.present), updatedAt });
  return same(expected, stored) ? { history, noted } : null;
}
