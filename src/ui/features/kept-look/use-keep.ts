import { useEffect, useRef, useState } from 'react';
import type { KeepView } from '#projects/keep-store.ts';
import { createPoller, type PollState } from '#ui/kit/state/poller.ts';

/** Reads the user's saved defaults: immediately, when the window gets the focus, and when `refreshKey` changes. */
export function useKeep(refreshKey: unknown, onRead: (kept: KeepView) => void): PollState {
  const [state, setState] = useState<PollState>('loading');
  const latest = useRef(onRead);
  latest.current = onRead;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key only asks for another read
  useEffect(() => {
    const { keep } = qxDesktop!.shorts;
    const poller = createPoller({
      async get() {
        const answer = await keep.get();
        if (!answer.ok) throw new Error(answer.reason);
        return answer;
      },
      onRead: (kept) => latest.current(kept),
      onState: setState,
    });
    const shown = new AbortController();
    window.addEventListener('focus', poller.poke, shown);
    document.addEventListener('visibilitychange', () => document.hidden || poller.poke(), shown);
    poller.start();
    return () => {
      shown.abort();
      poller.stop();
    };
  }, [refreshKey]);
  return state;
}
