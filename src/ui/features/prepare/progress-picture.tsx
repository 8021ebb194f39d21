import type { CSSProperties } from 'react';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { PREPARE } from './ko-prepare.ts';
import styles from './prepare.module.css';
import type { ProgressCell, TranscribeProgressView } from './prepare.ts';

/** Shows the pieces that a server transcribes in parallel, or one bar for this computer. */
export function ProgressPicture({
  view,
  percent,
}: {
  view: TranscribeProgressView | null;
  percent: number | null;
}) {
  if (view?.mode !== 'cells') return <ProgressBar percent={percent} label={PREPARE.title} />;
  return (
    <div className={styles.cells} role="img" aria-label={PREPARE.pieces(view.done, view.of)}>
      {view.cells.map(({ key, ...cell }) => (
        <Cell key={key} {...cell} />
      ))}
    </div>
  );
}

function Cell({ from, to, state, peaks }: Omit<ProgressCell, 'key'>) {
  return (
    <span className={styles.cell} data-state={state} style={{ flexGrow: to - from }}>
      {[...(peaks ?? '')].map((peak, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a peak is its place
        <i key={place} style={{ '--peak': Number(peak) / 9 } as CSSProperties} />
      ))}
    </span>
  );
}
