// Loads the pictures of emoji cells. They share a few connections with the stage's video and may be slow, so only some
// load at once, and cells that scroll out of view give up their turn.
import { useEffect, useState } from 'react';
import { createStore, useStore } from '#ui/kit/state/store.ts';

const AT_ONCE = 3;

const arrived = new Set<string>();
const waiting = new Set<() => void>();
let loading = 0;

/** `missing` counts the visible cells whose picture failed to load. `round` increases with each retry. */
export const cellPictures = createStore({ missing: 0, round: 0 });
export const retryCellPictures = () => cellPictures.set({ round: cellPictures.get().round + 1 });
const countMissing = (step: number) => cellPictures.set({ missing: cellPictures.get().missing + step });

function startNext(): void {
  for (const start of waiting) {
    if (loading >= AT_ONCE) return;
    waiting.delete(start);
    start();
  }
}

/** Returns a function that cancels the loading. */
function load(src: string, onEnd: (hasCome: boolean) => void): () => void {
  let image: HTMLImageElement | null = null;
  function release() {
    waiting.delete(start);
    if (!image) return;
    image.onload = image.onerror = null;
    if (!image.complete) image.removeAttribute('src');
    image = null;
    loading -= 1;
    // Several cells leave together, so the next in line may be leaving as well.
    queueMicrotask(startNext);
  }
  function start() {
    loading += 1;
    image = new Image();
    image.onload = image.onerror = (event) => {
      release();
      onEnd((event as Event).type === 'load');
    };
    image.src = src;
  }
  waiting.add(start);
  startNext();
  return release;
}

export function useCellPicture(src: string): 'waiting' | 'there' | 'missing' {
  const round = useStore(cellPictures, (state) => state.round);
  const attempt = `${round} ${src}`;
  const [ended, setEnded] = useState('');
  const isMissing = ended === attempt && !arrived.has(src);
  useEffect(() => {
    if (arrived.has(src)) return;
    return load(src, (hasCome) => {
      if (hasCome) arrived.add(src);
      setEnded(attempt);
    });
  }, [src, attempt]);
  useEffect(() => {
    if (!isMissing) return;
    countMissing(1);
    return () => countMissing(-1);
  }, [isMissing]);
  return arrived.has(src) ? 'there' : isMissing ? 'missing' : 'waiting';
}
