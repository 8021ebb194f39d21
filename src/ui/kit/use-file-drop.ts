import { useEffect, useRef, useState } from 'react';

/**
 * Takes the files that are dropped anywhere on the page, unless a drop zone in it has taken them. Answers whether files are
 * held over the page.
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
    // Every element that the pointer crosses is entered and left.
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
