import { type RefObject, useEffect, useRef, useState } from 'react';
import type { QxDesktop } from '#bridge/contract.ts';
import { type DictionaryPair, readDictionary } from '#editing/script/dictionary-prompt.ts';

const LATE_MS = 1500;

/**
 * Waits briefly for the user's dictionary before a transcription. Entries that arrive late are used for the next one.
 */
export function useDictionaryWait(dictionary: QxDesktop['shorts']['dictionary']): {
  ready: boolean;
  entries: RefObject<readonly DictionaryPair[]>;
} {
  const first = useRef(dictionary).current;
  const [ready, setReady] = useState(false);
  const entries = useRef<readonly DictionaryPair[]>([]);
  useEffect(() => {
    const startedAt = performance.now();
    let isWaiting = true;
    let isShown = true;
    const end = (note?: 'failed' | 'slow') => {
      if (!isWaiting) return;
      isWaiting = false;
      clearTimeout(timer);
      setReady(true);
      if (!note) return;
      const ms = Math.round(performance.now() - startedAt);
      qxDesktop!.shorts.speed('dictionary', { late: note === 'slow', ms }).catch(() => {});
    };
    const timer = setTimeout(end, LATE_MS, 'slow');
    first
      .list()
      .catch(() => null)
      .then((answer) => {
        if (!isShown) return;
        const isGood = (answer as { ok?: boolean } | null)?.ok === true;
        if (isGood) entries.current = readDictionary(answer);
        end(isGood ? undefined : 'failed');
      });
    return () => {
      isShown = false;
      isWaiting = false;
      clearTimeout(timer);
    };
  }, [first]);
  return { ready, entries };
}
