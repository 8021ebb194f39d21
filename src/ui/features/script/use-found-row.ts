import { useEffect, useState } from 'react';
import type { ScriptRow } from './script-rows.ts';
import { rowOf } from './use-heard-row.ts';

interface FoundRowOptions {
  rows: readonly ScriptRow[];
  /** The rows that contain the text that is searched for. */
  found: readonly number[];
  isSearching: boolean;
  reveal: (row: number) => void;
}

/** Steps through the rows that were found, and brings the current one into view. */
export function useFoundRow({ rows, found, isSearching, reveal }: FoundRowOptions) {
  const [wanted, setPlace] = useState(0);
  // When a row no longer matches, the next match takes its index.
  const place = Math.min(wanted, found.length - 1);
  const row = isSearching ? found[place] : undefined;
  useEffect(() => {
    if (row !== undefined) reveal(row);
  }, [row, reveal]);
  /** The next line to edit after a replacement. Its row is known only after the rows were updated. */
  const [nextId, setNextId] = useState<string | null>(null);
  useEffect(() => {
    const at = nextId === null ? -1 : found.indexOf(rowOf(rows, nextId));
    if (at >= 0) setPlace(at);
    setNextId(null);
  }, [nextId, rows, found]);
  return {
    place,
    row,
    restart: () => setPlace(0),
    step(by: 1 | -1) {
      if (found.length > 0) setPlace((place + by + found.length) % found.length);
    },
    showNext: setNextId,
  };
}
