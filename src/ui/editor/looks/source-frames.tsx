import { type ReactNode, useEffect, useRef, useState } from 'react';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import styles from './looks.module.css';

/** Pictures of the source, keyed by second. */
export type SourceFrames = ReadonlyMap<number, HTMLCanvasElement>;

const NO_FRAMES: SourceFrames = new Map();
/** How long to wait for the first picture, because the source may still be opening. */
const PATIENCE_MS = 4000;
const SIZE = { width: 320, height: 180 };

/** Draws a person before a wall, for sources that can't be shown. */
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
 * Takes pictures of the source at certain moments, grouped in scenes. The first picture of each scene comes first and
 * stands in for the others; until then, `frames` is empty. `taker` must be rendered meanwhile.
 */
export function useSourceFrames(
  src: string,
  scenes: readonly (readonly number[])[],
): { frames: SourceFrames; taker: ReactNode } {
  const key = `${src} ${scenes.join('|')}`;
  const [taken, setTaken] = useState({ key: '', frames: NO_FRAMES });
  const painted = useRef({ key: '', frames: new Map<number, HTMLCanvasElement>() });
  if (painted.current.key !== key) painted.current = { key, frames: new Map() };
  const firsts = scenes.flatMap((scene) => scene.slice(0, 1));
  const times = [...new Set([...firsts, ...scenes.flat()])];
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
    const isDue = frames.size === times.length || firsts.includes(time);
    if (!isDue || !firsts.every((first) => frames.has(first))) return;
    const pictures = scenes.flatMap((scene) =>
      scene.map((at) => [at, frames.get(at) ?? frames.get(scene[0]!)!] as const),
    );
    setTaken({ key, frames: new Map(pictures) });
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
