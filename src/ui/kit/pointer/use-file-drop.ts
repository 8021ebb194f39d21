import { useEffect, useRef, useState } from 'react';

type Drop = readonly [files: readonly File[], event: DragEvent];

/** What was dropped while the screen that takes it was still loading. */
let early: Drop | null = null;

/** Keeps dropped files for the screen that is about to appear. */
export const useEarlyDrop = () =>
  useFileDrop((...drop) => {
    early = drop;
  });

function takeEarlyDrop(): Drop | null {
  const drop = early;
  early = null;
  return drop;
}

/** Call this once the screen is there. If it hasn't taken the files, no later one may. */
export const endEarlyDrop = () => void takeEarlyDrop();

/**
 * Accepts files dropped anywhere on the page, unless a drop zone has handled them. Returns whether files are being
 * dragged over the page.
 */
export function useFileDrop(onDrop: (...drop: Drop) => unknown): boolean {
  const [depth, setDepth] = useState(0);
  const latest = useRef(onDrop);
  latest.current = onDrop;
  useEffect(() => {
    const stop = new AbortController();
    const on = (name: 'dragenter' | 'dragleave' | 'dragover' | 'drop', handle: (event: DragEvent) => void) =>
      document.addEventListener(name, handle, { signal: stop.signal });
    const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files');
    on('dragenter', (event) => {
      if (!holdsFiles(event)) return;
      // What lies under the pointer may have changed just before the drop, which is refused then without this.
      event.preventDefault();
      // The browser sends enter and leave events for every nested element, so they are counted.
      setDepth((at) => at + 1);
    });
    on('dragleave', (event) => holdsFiles(event) && setDepth((at) => Math.max(0, at - 1)));
    on('dragover', (event) => holdsFiles(event) && event.preventDefault());
    on('drop', (event) => {
      setDepth(0);
      if (event.defaultPrevented || !holdsFiles(event)) return;
      event.preventDefault();
      latest.current([...event.dataTransfer!.files], event);
    });
    const before = takeEarlyDrop();
    if (before) latest.current(...before);
    return () => stop.abort();
  }, []);
  return depth > 0;
}
