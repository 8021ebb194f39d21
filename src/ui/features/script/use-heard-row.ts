import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { hasWords } from '#shared/project/captions/caption-builder.ts';
import { isLongClip } from '#ui/editor/playing/long-clip.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { gesture, heard } from '#ui/features/timeline/timeline-store.ts';
import type { SaidPart, ScriptRow } from './script-rows.ts';
import { type MarkerBox, moveWordMarker } from './word-marker.ts';

interface HeardRowOptions {
  rows: readonly ScriptRow[];
  parts: readonly SaidPart[];
  view: RefObject<HTMLElement | null>;
  marker: RefObject<HTMLElement | null>;
  reveal: (row: number, behavior?: 'smooth') => void;
}

export function rowOf(rows: readonly ScriptRow[], captionId: string | null): number {
  return rows.findIndex(
    (row) =>
      row.kind === 'line' &&
      row.parts.some((part) => part.kind === 'said' && part.caption.captionId === captionId),
  );
}

/** Returns the token that is being spoken; -1 between lines. */
function heardToken(parts: readonly SaidPart[]): number {
  const { captionId, word } = heard.get();
  const part = word < 0 ? undefined : parts.find(({ caption }) => caption.captionId === captionId);
  if (!part || !hasWords(part.caption)) return -1;
  // A line with an edited text can't be followed word by word.
  const isWordByWord = part.count === part.caption.wordEnd - part.caption.wordStart + 1;
  return isWordByWord ? part.first + word - part.caption.wordStart : -1;
}

/** The marker follows the spoken word, and the script scrolls with it unless the user has scrolled away. */
export function useHeardRow({ rows, parts, view, marker, reveal }: HeardRowOptions): void {
  const holder = useRef<{ last: MarkerBox | null }>({ last: null });
  /** Initially, the script scrolls to the playhead. */
  const isOpened = useRef(false);
  // Updates the marker after rows were rendered, scrolled or resized.
  useLayoutEffect(() =>
    moveWordMarker(view.current, marker.current, heardToken(parts), holder.current, true),
  );

  useEffect(() => {
    let { captionId } = heard.get();
    let { jumps } = playhead.get();
    const isSeen = (row: number) => {
      const frame = view.current!.getBoundingClientRect();
      const own = view.current!.querySelector(`[data-index="${row}"]`)?.getBoundingClientRect();
      return own !== undefined && own.top >= frame.top && own.bottom <= frame.bottom;
    };
    const first = rowOf(rows, captionId);
    if (!isOpened.current && first >= 0 && !isSeen(first)) reveal(first);
    isOpened.current = true;
    const follow = () => {
      const now = heard.get();
      const { jumps: next, playing } = playhead.get();
      moveWordMarker(view.current, marker.current, heardToken(parts), holder.current);
      if (now.captionId === captionId && next === jumps) return;
      const jumped = next !== jumps;
      const before = captionId;
      jumps = next;
      if (now.captionId === null) return;
      captionId = now.captionId;
      const row = rowOf(rows, captionId);
      if (row < 0 || isSeen(row)) return;
      // When the user has scrolled away, only a jump of the playhead scrolls back.
      if (jumped) reveal(row);
      else if (playing && isSeen(rowOf(rows, before))) reveal(row, 'smooth');
    };
    let frame = 0;
    const end = heard.subscribe(() => {
      if (!gesture.get().trim) return follow();
      if (isLongClip(editor.get().clip)) return;
      // Runs after the timeline has rendered, so that the page needs only one layout.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(follow);
    });
    return () => {
      cancelAnimationFrame(frame);
      end();
    };
  }, [rows, parts, view, marker, reveal]);
}
