import { useEffect, useRef } from 'react';
import type { PreviewShot, TransitionState } from '#editing/cuts/cut-transitions.ts';
import type { SourceFrames } from '#ui/editor/looks/source-frames.tsx';
import { createSurface, fitSurface, type Surface } from '#ui/features/stage/picture/draw-plan.ts';
import { drawTransition } from '#ui/features/stage/picture/draw-transition.ts';
import styles from './transitions.module.css';

const SIZE = { width: 160, height: 90 };
/** Milliseconds for which the new cut is shown before the preview repeats. */
const REST_MS = 500;
/** Previews this close to the visible part of the list already play. */
const NEAR = '40px';

/** Draws one picture of a preview. `held` is the last picture of the previous cut, for transitions that blend it in. */
function drawPreviewFrame(
  target: Surface,
  frame: HTMLCanvasElement,
  held: HTMLCanvasElement | null,
  transition: TransitionState | null,
  scratch: Surface,
  width: number,
  height: number,
): void {
  target.fillStyle = 'black';
  target.fillRect(0, 0, width, height);
  target.drawImage(frame, 0, 0, width, height);
  if (transition) drawTransition(target, held, transition, scratch);
}

const scratch = createSurface();
const old = createSurface();

/** Repeats a transition with pictures of the clip while it is visible. */
export function TransitionPreview({ shot, frames }: { shot: PreviewShot; frames: SourceFrames }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const target = canvas.current!.getContext('2d')!;
    const { width, height } = SIZE;
    const draw = (place: number) => {
      const { still, transition } = shot.frames[place]!;
      const frame = frames.get(still);
      if (!frame) return;
      // The previous cut continues during the transition, if there is more of it.
      const held = frames.get(shot.tails[place] ?? shot.held ?? Number.NaN);
      if (held) {
        fitSurface(old, width, height);
        old.drawImage(held, 0, 0, width, height);
      }
      drawPreviewFrame(target, frame, held ? old.canvas : null, transition, scratch, width, height);
    };
    // The still shows the middle of the transition, where its effect is most visible.
    const middle = shot.frames.findIndex(({ transition }) => transition && transition.amount <= 0.6);
    draw(Math.max(0, middle));
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;

    let timer: ReturnType<typeof setTimeout> | undefined;
    const step = (place: number) => {
      draw(place);
      const isLast = place === shot.frames.length - 1;
      timer = setTimeout(step, isLast ? REST_MS : shot.frameMs, isLast ? 0 : place + 1);
    };
    const watcher = new IntersectionObserver(
      ([entry]) => {
        clearTimeout(timer);
        if (entry!.isIntersecting) step(0);
      },
      { rootMargin: NEAR },
    );
    watcher.observe(canvas.current!);
    return () => {
      watcher.disconnect();
      clearTimeout(timer);
    };
  }, [shot, frames]);
  return <canvas ref={canvas} className={styles.preview} {...SIZE} />;
}
