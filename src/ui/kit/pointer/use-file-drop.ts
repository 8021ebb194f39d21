import { useEffect, useRef, useState } from 'react';

/**
 * Accepts files dropped anywhere on the page, unless a drop zone has handled them. Returns whether files are being
 * dragged over the page.
 */
export function useFileDrop(onDrop: (files: readonly File[], event: DragEvent) => unknown): boolean {
  const [depth, setDepth] = useState(0);
  const latest = useRef(onDrop);
  latest.current = onDrop;
  useEffect(() => {
    const stop = new AbortController();
    const on = (name: 'dragenter' | 'dragleave' | 'dragover' | 'drop', handle: (event: DragEvent) => void) =>
      document.addEventListener(name, handle, { signal: stop.signal });
    const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files');
    // The browser sends enter and leave events for every nested element, so they are counted.
    on('dragenter', (event) => holdsFiles(event) && setDepth((at) => at + 1));
    on('dragleave', (event) => holdsFiles(event) && setDepth((at) => Math.max(0, at - 1)));
    on('dragover', (event) => holdsFiles(event) && event.preventDefault());
    on('drop', (event) => {
      setDepth(0);
      if (event.defaultPrevented || !holdsFiles(event)) return;
      event.preventDefault();
      latest.current([...event.dataTransfer!.files], event);
    });
    return () => stop.abort();
  }, []);
  return depth > 0;
}
