import type { CSSProperties } from 'react';
import styles from './range-slider.module.css';

interface RangeSliderProps {
  /** Accessible names of both knobs. */
  labels: { from: string; to: string };
  from: number;
  to: number;
  max: number;
  /** The smallest distance between the two values. */
  gap: number;
  /** Formats a value for screen readers, such as a time. */
  textOf?: (value: number) => string;
  onChange: (range: { from: number; to: number }) => void;
}

export function RangeSlider({ labels, from, to, max, gap, textOf = String, onChange }: RangeSliderProps) {
  const place = { '--from': `${(100 * from) / max}%`, '--to': `${(100 * to) / max}%` } as CSSProperties;
  const end = (name: 'from' | 'to', value: number, move: (value: number) => void) => (
    <input
      type="range"
      min={0}
      max={max}
      value={value}
      aria-label={labels[name]}
      aria-valuetext={textOf(value)}
      onChange={(event) => move(event.target.valueAsNumber)}
    />
  );
  return (
    <span className={styles.range} style={place}>
      {end('from', from, (value) => onChange({ from: Math.min(value, to - gap), to }))}
      {end('to', to, (value) => onChange({ from, to: Math.max(value, from + gap) }))}
    </span>
  );
}
