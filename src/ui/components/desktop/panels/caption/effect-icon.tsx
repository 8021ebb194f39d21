import { type ReactNode, useId } from 'react';
import type { EMPHASIS_EFFECTS } from '../../../../../shared/project-types.ts';

type Effect = (typeof EMPHASIS_EFFECTS)[number];

const RAYS = 18;

/** Wedges from outside the frame towards a clear oval middle. */
function focusLines(): ReactNode {
  return Array.from({ length: RAYS }, (_, index) => {
    const angle = (2 * Math.PI * index) / RAYS;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const near = index % 2 ? 13 : 16;
    const point = (reach: number, side: number) =>
      `${(24 + cos * reach - sin * side).toFixed(1)} ${(24 + sin * reach + cos * side).toFixed(1)}`;
    return <path key={angle} d={`M${point(near, 0)}L${point(36, 2)}L${point(36, -2)}Z`} />;
  });
}

/** Streaks from one side to the other. */
function speedLines(): ReactNode {
  const streaks = [
    [8, 4, 20],
    [13, 18, 44],
    [19, 2, 14],
    [25, 24, 46],
    [31, 4, 24],
    [36, 28, 44],
    [41, 8, 30],
  ] as const;
  return streaks.map(([y, from, to]) => <path key={y} d={`M${from} ${y}L${to} ${y - 1}L${to} ${y + 1}Z`} />);
}

const FIGURES: Record<Effect, () => ReactNode> = { 'focus-lines': focusLines, 'speed-lines': speedLines };

/** What an effect lays over the picture. */
export function EffectIcon({ effect }: { effect: Effect }) {
  const id = useId();
  return (
    <svg viewBox="0 0 48 48" aria-hidden="true" focusable="false">
      <defs>
        <radialGradient id={`${id}vignette`} r="0.72">
          <stop offset="0.55" stopOpacity="0" />
          <stop offset="1" stopOpacity="0.9" />
        </radialGradient>
        <clipPath id={`${id}ground`}>
          <rect width="48" height="48" rx="8" />
        </clipPath>
      </defs>
      <g clipPath={`url(#${id}ground)`}>
        <rect width="48" height="48" fill="#5d6772" />
        <rect width="48" height="48" fill={`url(#${id}vignette)`} />
        <g fill="#fff">{FIGURES[effect]()}</g>
      </g>
    </svg>
  );
}
