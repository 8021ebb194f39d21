import { useCallback, useMemo, useState } from 'react';
import type { Clip, Transcript, WordRange } from '#shared/project/project-types.ts';
import { findable, findSentences } from './script-find.ts';
import { grownReach, type ScriptFold, type ScriptRow, scriptRows } from './script-rows.ts';

/** How many sentences one press on a folded part shows. */
const OPENED_AT_ONCE = 10;
/** Limits matches outside the clip, which would otherwise hide the clip's own text. */
const MOST_FOUND_OUTSIDE = 40;

interface Memory {
  reach: WordRange | null;
  opened: ReadonlySet<number>;
}

/** By clip, until the page closes, so that opening other panels loses nothing. */
const memories = new Map<string, Memory>();
const NOTHING: Memory = { reach: null, opened: new Set() };

function remember(clipId: string, change: Partial<Memory>): Memory {
  const memory = { ...(memories.get(clipId) ?? NOTHING), ...change };
  memories.set(clipId, memory);
  return memory;
}

interface ScriptList {
  rows: ScriptRow[];
  found: number[];
  open: (fold: ScriptFold) => void;
}

export function useScriptRows(clip: Clip, transcript: Transcript | undefined, query: string): ScriptList {
  /** Only triggers a render. The opened sentences are stored in the memory. */
  const [, setOpened] = useState(0);
  const opened = memories.get(clip.id)?.opened ?? NOTHING.opened;
  return {
    ...useMemo(() => {
      const reach = grownReach(clip, transcript, memories.get(clip.id)?.reach ?? null);
      remember(clip.id, { reach });
      const isOpen = (sentence: number) => opened.has(sentence);
      const rows = scriptRows(clip, transcript, { reach, isOpen });
      const found = rowsWith(rows, query);
      if (found.length > 0 || !query.trim()) return { rows, found };
      // The search also finds speech in the video that the clip doesn't contain.
      const outside = findSentences(transcript?.sentences ?? [], query);
      if (outside.size === 0 || outside.size > MOST_FOUND_OUTSIDE) return { rows, found };
      const all = scriptRows(clip, transcript, {
        reach,
        isOpen: (place) => isOpen(place) || outside.has(place),
      });
      return { rows: all, found: rowsWith(all, query) };
    }, [clip, transcript, query, opened]),
    open: useCallback(
      ({ from, to, place }: ScriptFold) => {
        const first = place === 'before' ? Math.max(from, to - OPENED_AT_ONCE + 1) : from;
        const next = new Set(memories.get(clip.id)?.opened);
        for (let at = first; at <= to && at < first + OPENED_AT_ONCE; at++) next.add(at);
        remember(clip.id, { opened: next });
        setOpened(next.size);
      },
      [clip.id],
    ),
  };
}

function rowsWith(rows: readonly ScriptRow[], query: string): number[] {
  const wanted = findable(query);
  if (!wanted) return [];
  return rows.flatMap((row, place) => {
    if (row.kind === 'fold') return [];
    const text = row.parts.map((part) => (part.kind === 'said' ? part.caption.text : part.text)).join(' ');
    return findable(text).includes(wanted) ? place : [];
  });
}
