import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { createCoreStills } from './core-stills.ts';

/** When a picture covers a box, its longer side is at most this many times the box's longer side. */
const COVER = 16 / 9;

export const FILL: CSSProperties = {
  display: 'block',
  width: '100%',
  height: '100%',
  objectFit: 'cover',
  // Shows the upper part of upright videos: in a flat box, the middle would cut off people's heads.
  objectPosition: '50% 25%',
};

/** The share of a video at which its still is taken. Many videos begin with a black picture. */
export const TELLING_SHARE = 0.1;

function isInView(element: Element | null): boolean {
  const { top, bottom, left, right } = element?.getBoundingClientRect() ?? new DOMRect();
  return bottom > 0 && top < innerHeight && right > 0 && left < innerWidth;
}

interface VideoStillProps {
  src: string;
  /** The time in the video, in seconds. */
  at: number;
  className?: string;
  /** Shows the whole picture instead of filling the box. */
  whole?: boolean;
  onPainted?: (canvas: HTMLCanvasElement) => void;
}

/** One frame of a video that fills its box, empty until it has loaded. Stills in view load first. */
export function VideoStill({ src, at, className, whole, onPainted }: VideoStillProps) {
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
    // Only the first picture is stored: later ones follow a slider or a player and change quickly.
    const keep = src === first.src && at === first.at;
    stills.show({ url: src, at, mostPixels, keep });
  }, [src, at, stills, first]);
  const shown: CSSProperties = { opacity: isPainted ? 1 : 0, transition: 'opacity var(--calm)' };
  if (whole) shown.objectFit = 'contain';
  return <canvas ref={canvas} className={className} style={{ ...FILL, ...shown }} />;
}
