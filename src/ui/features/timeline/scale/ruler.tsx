/*
 * Writes times along the rendered part of the track and sets the spacing of the ticks between
 * them. Labels and ticks are derived from the same step, which depends on the zoom, so they stay
 * aligned.
 */
import { memo } from 'react';
import { clockText, tenthsText } from '#shared/time-text.ts';
import styles from '../timeline.module.css';
import type { Scale } from './use-scale.ts';

/** Possible seconds between two labels. */
const STEPS = [0.2, 0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 1800];
const LABEL_PX = 72;
const TEXT_PX = 44;
const TICKS = 5;

interface RulerProps {
  scale: Scale;
  /** The end of the track. */
  end: number;
}

export const Ruler = memo(function Ruler({ scale, end }: RulerProps) {
  const { pxPerSecond, from, to } = scale;
  // At 50 px per second, 1 second is narrower than 72 px, so labels stand 2 seconds apart and
  // ticks 20 px. Below 0.04 px per second no step is wide enough, and the largest is used.
  const step = STEPS.find((seconds) => seconds * pxPerSecond >= LABEL_PX) ?? STEPS.at(-1)!;
  const labels = [];
  for (let place = Math.floor(from / step); place * step <= Math.min(to, end); place++) {
    const seconds = place * step;
    // The last label would be cut off.
    if (place > 0 && (end - seconds) * pxPerSecond < TEXT_PX) break;
    const label = step < 1 ? tenthsText(seconds) : clockText(seconds);
    labels.push(
      <span key={place} style={{ left: seconds * pxPerSecond }}>
        {label}
      </span>,
    );
  }
  const tick = (step * pxPerSecond) / TICKS;
  return (
    <div className={styles.ruler} style={{ backgroundSize: `${tick}px 4px` }} aria-hidden="true">
      {labels}
    </div>
  );
});
