import { useEffect, useRef } from 'react';
import { playhead } from '#ui/editor/playing/playhead.ts';
import styles from './looks.module.css';

/**
 * A looping preview of a look. It pauses out of view, during playback and drags, and for users who prefer reduced
 * motion. `src` ends with the start time, which is also the time of the still: `name.webm#t=1`.
 */
export function LookLoop({ src }: { src: string }) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const element = video.current!;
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
  return <video ref={video} className={styles.loop} src={src} muted loop playsInline preload="auto" />;
}
