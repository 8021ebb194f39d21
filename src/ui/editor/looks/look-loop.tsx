import { type ReactNode, useEffect, useRef, useState } from 'react';
import { playhead } from '#ui/editor/playing/playhead.ts';
import styles from './looks.module.css';

interface LookLoopProps {
  /** The URL with the start time, which is also the time of the still: `name.webm#t=1`. */
  src: string;
  /** Shown when the video can't be played. */
  children?: ReactNode;
}

/**
 * A looping preview of a look. It pauses out of view, during playback and drags, and for users who prefer reduced
 * motion.
 */
export function LookLoop({ src, children }: LookLoopProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [isBroken, setBroken] = useState(false);
  useEffect(() => {
    const element = video.current;
    if (!element) return;
    const still = matchMedia('(prefers-reduced-motion: reduce)');
    let isSeen = false;
    let isPressed = false;
    const settle = () => {
      const runs = isSeen && !isPressed && !still.matches && !playhead.get().playing;
      if (runs) element.play().catch(() => {});
      else if (!element.paused) element.pause();
    };
    const watcher = new IntersectionObserver(([entry]) => {
      isSeen = entry!.isIntersecting;
      settle();
    });
    watcher.observe(element);
    const end = playhead.subscribe(settle);
    const hand = new AbortController();
    const notePress = ({ type }: Event) => {
      isPressed = type === 'pointerdown';
      settle();
    };
    for (const name of ['pointerdown', 'pointerup', 'pointercancel'])
      window.addEventListener(name, notePress, { capture: true, signal: hand.signal });
    return () => {
      watcher.disconnect();
      end();
      hand.abort();
    };
  }, []);
  if (isBroken) return children;
  return (
    <video
      ref={video}
      className={styles.loop}
      src={src}
      muted
      loop
      playsInline
      preload="auto"
      onError={() => setBroken(true)}
    />
  );
}
