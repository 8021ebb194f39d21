import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { createCoreStills } from './core-stills.ts';

/** The longer side of a picture that covers a box is at most so many times the longer side of the box. */
const COVER = 16 / 9;

/** Also for a video that plays over its still. */
export const FILL: CSSProperties = {
  display: 'block',
  width: '100%',
  height: '100%',
  objectFit: 'cover',
  // In a flat box the middle of an upright video shows a chest without a head.
  objectPosition: '50% 25%',
};

/** Where a video shows what it is about: many begin in black. */
export const TELLING_SHARE = 0.1;

function isInView(element: Element | null): boolean {
  const { top, bottom, left, right } = element?.getBoundingClientRect() ?? new DOMRect();
  return bottom > 0 && top < innerHeight && right > 0 && left < innerWidth;
}

interface VideoStillProps {
  src: string;
  /** Seconds of the video. */
  at: number;
  className?: string;
  onPainted?: (canvas: HTMLCanvasElement) => void;
}

/** One frame of a video, filling its box; empty until it is there. Those in view come first. */
export function VideoStill({ src, at, className, onPainted }: VideoStillProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isPainted, setPainted] = useState(false);
  const heard = useRef(onPainted);
  heard.current = onPainted;
  const [first] = useState({ src, at });
  const [stills] = useState(() =>
    createCoreStills(
      (still) => {
        const target = canvas.current;
        if (!still || !target) return;
        target.width = still.width;
        target.height = still.height;
        target.getContext('2d')?.drawImage(still, 0, 0);
        still.close();
        setPainted(true);
        heard.current?.(target);
      },
      () => isInView(canvas.current),
    ),
  );
  useEffect(() => stills.stop, [stills]);
  useEffect(() => {
    if (!src) return stills.stop();
    const { clientWidth, clientHeight } = canvas.current!;
    const mostPixels = COVER * Math.max(clientWidth, clientHeight) * devicePixelRatio;
    // A picture that follows a slider or a player is soon another one.
    const keep = src === first.src && at === first.at;
    stills.show({ url: src, at, mostPixels, keep });
  }, [src, at, stills, first]);
  const shown = { opacity: isPainted ? 1 : 0, transition: 'opacity var(--calm)' };
  return <canvas ref={canvas} className={className} style={{ ...FILL, ...shown }} />;
}
