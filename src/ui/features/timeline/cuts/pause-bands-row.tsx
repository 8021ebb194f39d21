import { type PauseBand, pauseLengthText } from '#editing/cuts/pause-batch.ts';
import type { SourceStretch } from '#editing/script/script-cuts.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { PAUSE_TEXTS } from '../ko-timeline.ts';
import { bandNarrow, type Zoom } from '../scale/timeline-layout.ts';
import styles from '../timeline.module.css';

const SLACK = 1e-6;
const NARROWEST_PX = 2;
const SHORT_PAUSE_SECONDS = 1;

interface PauseBandsRowProps {
  bands: readonly PauseBand[];
  offKeys: ReadonlySet<string>;
  zoom: Zoom;
  /** Returns where a part of the source appears on the timeline, in seconds of its axis. */
  place: (stretch: SourceStretch) => readonly { start: number; end: number }[];
  onToggle?: (key: string) => void;
  /** Returns why a pause can't be selected for cutting; null when it can. */
  lockOf?: (band: PauseBand) => string | null;
}

/** Shows the clip's pauses over its sound. Selected pauses are removed when the user cuts pauses. */
export function PauseBandsRow({ bands, offKeys, zoom, place, onToggle, lockOf }: PauseBandsRowProps) {
  const px = (seconds: number) => seconds * zoom.pxPerSecond;
  const wide = (start: number, end: number) => Math.max(NARROWEST_PX, px(end - start));
  // When zoomed out too far, single pauses can't be seen or pressed, so a line shows where some will be removed.
  const isFar = px(SHORT_PAUSE_SECONDS) < NARROWEST_PX;
  if (isFar) {
    const on = bands.flatMap((band) => (offKeys.has(band.key) ? [] : place(band)));
    const stretches = on.map(({ start, end }) => ({ from: start, to: end }));
    const merged = bandNarrow(stretches, zoom, 2 * NARROWEST_PX);
    return (
      <div className={styles.pauses}>
        {[...merged.wide, ...merged.bands].map(({ from, to }, number) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
            key={number}
            className={classes(styles.pause, styles.many)}
            style={{ left: px(from), width: wide(from, to) }}
          />
        ))}
      </div>
    );
  }
  const parts = bands.flatMap((band) => {
    const off = offKeys.has(band.key);
    const lock = off ? (lockOf?.(band) ?? null) : null;
    const quiet = band.loud && !off && band.cut ? place(band.cut) : [];
    return place(band).map(({ start, end }, number) => {
      const inner = quiet.find((part) => part.start >= start - SLACK && part.end <= end + SLACK);
      const look = {
        className: classes(styles.pause, off && styles.off, band.loud && styles.loud, lock && styles.locked),
        style: { left: px(start), width: wide(start, end) },
      };
      const content = inner && (
        <span style={{ left: px(inner.start - start), width: wide(inner.start, inner.end) }} />
      );
      const key = number === 0 ? band.key : `${band.key}#${number}`;
      if (!onToggle) {
        return (
          <span key={key} {...look}>
            {content}
          </span>
        );
      }
      return (
        <button
          key={key}
          type="button"
          {...look}
          aria-pressed={!off}
          aria-disabled={lock !== null || undefined}
          aria-label={PAUSE_TEXTS.band(pauseLengthText(band.pauseSeconds))}
          title={lock ?? PAUSE_TEXTS[off ? 'off' : 'on']}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={() => lock === null && onToggle(band.key)}
        >
          {content}
        </button>
      );
    });
  });
  return <div className={styles.pauses}>{parts}</div>;
}
