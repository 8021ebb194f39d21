// Moments of the source that the user has marked. They aren't stored in the project but in the editor's settings for
// it.
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import { panelMemory, rememberPanel } from '#ui/editor/project/editor-prefs.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { MARK_TEXTS } from './ko-marks.ts';

const MAX_BOOKMARKS = 100;
/** Bookmarks closer than this many seconds couldn't be distinguished. */
const SAME_SECONDS = 0.2;

export const bookmarks = createStore<{ times: readonly SourceSeconds[] }>({ times: [] });

function keep(times: readonly SourceSeconds[]): void {
  bookmarks.set({ times });
  rememberPanel(editor.get().project.id, { bookmarks: times }, Date.now());
}

function change(times: readonly SourceSeconds[]): void {
  const { id } = editor.get().project;
  const before = bookmarks.get().times;
  keep(times);
  editor.undoBy(() => editor.get().project.id === id && keep(before));
}

export const addBookmark = (at: SourceSeconds) =>
  change([...bookmarks.get().times, roundSeconds(at)].sort((one, other) => one - other));

export const removeBookmark = (at: SourceSeconds) =>
  change(bookmarks.get().times.filter((time) => time !== at));

export function bookmarkWhy({ canPlay, playhead: at }: PaletteFacts): string | null {
  const { times } = bookmarks.get();
  if (!canPlay) return MARK_TEXTS.nothingToMark;
  if (times.some((time) => Math.abs(time - at) < SAME_SECONDS)) return MARK_TEXTS.marked;
  return times.length >= MAX_BOOKMARKS ? MARK_TEXTS.full(MAX_BOOKMARKS) : null;
}

export function loadBookmarks(): void {
  bookmarks.set({ times: panelMemory(editor.get().project.id)?.bookmarks ?? [] });
}
