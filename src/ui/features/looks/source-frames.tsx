import { type ReactNode, useEffect, useRef, useState } from 'react';
import { VideoStill } from '#ui/kit/video-still.tsx';
import styles from './looks.module.css';

/** Pictures of the source by their seconds. */
export type SourceFrames = ReadonlyMap<number, HTMLCanvasElement>;

const NO_FRAMES: SourceFrames = new Map();
/** As long as nothing comes, the source may still be opening. */
const PATIENCE_MS = 4000;
const SIZE = { width: 320, height: 180 };

/** Somebody before a wall, where the video itself can't be shown. */
function standIn(index: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, SIZE);
  const pen = canvas.getContext('2d')!;
  const [wall, person] = index % 2 ? ['#7c6a5d', '#b8a08c'] : ['#55636f', '#93a4b3'];
  pen.fillStyle = wall;
  pen.fillRect(0, 0, SIZE.width, SIZE.height);
  pen.fillStyle = person;
  pen.beginPath();
  pen.arc(160, 72, 34, 0, 2 * Math.PI);
  pen.ellipse(160, 186, 74, 70, 0, 0, 2 * Math.PI);
  pen.fill();
  return canvas;
}

/**
 * Takes pictures out of the source at some moments. `frames` is empty until all of them are there; `taker` has to stand
 * on the page meanwhile. Each list of moments is a scene, which counts when the video itself can't be shown.
 */
export function useSourceFrames(
  src: string,
  scenes: readonly (readonly number[])[],
): { frames: SourceFrames; taker: ReactNode } {
  const key = `${src} ${scenes.join('|')}`;
  const [taken, setTaken] = useState({ key: '', frames: NO_FRAMES });
  const painted = useRef({ key: '', frames: new Map<number, HTMLCanvasElement>() });
  if (painted.current.key !== key) painted.current = { key, frames: new Map() };
  const times = [...new Set(scenes.flat())];
  const latest = useRef(scenes);
  latest.current = scenes;

  const isTaken = taken.key === key;
  useEffect(() => {
    if (isTaken) return;
    const giveUp = () => {
      const drawn = latest.current.flatMap((scene, index) =>
        scene.map((time) => [time, standIn(index)] as const),
      );
      setTaken({ key, frames: new Map(drawn) });
    };
    const timer = setTimeout(giveUp, src ? PATIENCE_MS : 0);
    return () => clearTimeout(timer);
  }, [isTaken, key, src]);

  const onPainted = (time: number, canvas: HTMLCanvasElement) => {
    const { frames } = painted.current;
    frames.set(time, canvas);
    if (frames.size === times.length) setTaken({ key, frames: new Map(frames) });
  };
  const taker = (
    <div className={styles.taker} aria-hidden="true">
      {src !== '' &&
        times.map((time) => (
          <VideoStill
            key={`${src} ${time}`}
            src={src}
            at={time}
            onPainted={(canvas) => onPainted(time, canvas)}
          />
        ))}
    </div>
  );
  return { frames: isTaken ? taken.frames : NO_FRAMES, taker };
}
