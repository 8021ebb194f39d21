/*
 * Shows the built-in samples as cards and reports a press by the sample's id. It holds no state of
 * its own: the parent says through the props whether an opening is running, which sample it
 * concerns and whether it failed.
 */
import { clockText } from '../../../shared/chapters.ts';
import { HOME, SAMPLE } from '../../copy/ko-home.ts';
import { SAMPLES } from '../../state/samples.ts';
import { Spinner } from '../kit/progress.tsx';
import styles from './home.module.css';

export interface SampleGalleryProps {
  onTry: (id: string) => void;
  /**
   * Disables all cards, not just the one being opened, so no second sample can be started
   * meanwhile.
   */
  busy: boolean;
  /** The sample that is being opened. */
  openingId: string | null;
  /**
   * Adds a line below the cards but does not disable them, so a sample can be pressed again.
   */
  failed: boolean;
  disabled?: boolean;
}

/** For those who have no video at hand. */
export function SampleGallery({ onTry, busy, openingId, failed, disabled = false }: SampleGalleryProps) {
  return (
    <section className={styles.area}>
      <h2 className={styles.title}>{HOME.samples}</h2>
      <div className={styles.cards}>
        {SAMPLES.map(({ id, title, kind, seconds, picture, origin }) => {
          // Needs both conditions: an `openingId` that is left over once `busy` is false shows no
          // spinner.
          const isOpening = busy && openingId === id;
          return (
            <button
              key={id}
              type="button"
              className={styles.card}
              disabled={busy || disabled}
              aria-busy={isOpening}
              onClick={() => onTry(id)}
            >
              <span className={styles.still}>
                <img src={picture} alt="" draggable={false} />
                <span className={styles.length}>{clockText(seconds)}</span>
                {isOpening && (
                  <span className={styles.opening}>
                    <Spinner /> {SAMPLE.opening}
                  </span>
                )}
              </span>
              <strong>{title}</strong>
              <small>
                {SAMPLE.badge} · {kind} · {origin.channelName}
              </small>
            </button>
          );
        })}
      </div>
      {failed && (
        <p className={styles.fault} role="status">
          {SAMPLE.failed}
        </p>
      )}
    </section>
  );
}
