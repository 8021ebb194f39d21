import { type KeyboardEvent, type PointerEvent, useEffect, useLayoutEffect, useRef } from 'react';
import type { Box } from '#geometry/crop-framing.ts';
import type { Point } from '#shared/render/caption-types.ts';
import { VIEW_TEXTS } from './ko-view.ts';
import { minimapKey } from './stage-zoom.ts';
import styles from './view.module.css';

const LONG_SIDE_PX = 112;
/** Milliseconds between updates. The minimap only shows the position, so a few per second are enough. */
const COPY_MS = 200;

interface StageMinimapProps {
  /** Width divided by height. */
  aspect: number;
  view: Box;
  /** The stage's canvases, from bottom to top. */
  layers: () => (HTMLCanvasElement | null)[];
  onMove: (middle: Point) => void;
  onFocusBack: () => void;
}

export function StageMinimap({ aspect, view, layers, onMove, onFocusBack }: StageMinimapProps) {
  const box = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const width = Math.round(LONG_SIDE_PX * Math.min(1, aspect));
  const height = Math.round(width / aspect);

  useEffect(() => {
    const target = canvas.current!.getContext('2d');
    const copy = () => {
      for (const layer of layers())
        if (layer?.width && layer.height) target?.drawImage(layer, 0, 0, 2 * width, 2 * height);
    };
    copy();
    const timer = setInterval(copy, COPY_MS);
    return () => clearInterval(timer);
  }, [layers, width, height]);
  useLayoutEffect(() => {
    const element = box.current;
    return () => {
      if (element === document.activeElement) onFocusBack();
    };
  }, [onFocusBack]);

  const follow = ({ currentTarget, pointerId, clientX, clientY }: PointerEvent) => {
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    const { left, top } = currentTarget.getBoundingClientRect();
    onMove({ x: (clientX - left) / width, y: (clientY - top) / height });
  };
  const onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    follow(event);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, metaKey, ctrlKey, altKey } = event;
    const middle = metaKey || ctrlKey || altKey ? null : minimapKey(view, key, shiftKey);
    if (!middle) return;
    event.preventDefault();
    onMove(middle);
  };
  return (
    <div
      ref={box}
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the view
      tabIndex={0}
      aria-label={VIEW_TEXTS.minimap}
      title={VIEW_TEXTS.minimapTip}
      className={styles.minimap}
      style={{ width, height }}
      onPointerDown={onPointerDown}
      onPointerMove={follow}
      onKeyDown={onKeyDown}
    >
      <canvas ref={canvas} width={2 * width} height={2 * height} />
      <span
        style={{ left: view.x * width, top: view.y * height, width: view.w * width, height: view.h * height }}
      />
    </div>
  );
}
