/*
 * Reports whether an element is in view; the caller must attach the ref on the first render, when
 * observing starts.
 */
import { useEffect, useRef, useState } from 'react';

export function useInView<Shown extends Element>() {
  const ref = useRef<Shown>(null);
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const watcher = new IntersectionObserver((entries) => setSeen(entries.at(-1)!.isIntersecting));
    watcher.observe(ref.current!);
    return () => watcher.disconnect();
  }, []);
  return [ref, isSeen] as const;
}
