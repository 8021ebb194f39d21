import { useState } from 'react';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { clockText } from '#shared/time-text.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import styles from './home.module.css';
import { HOME, SAMPLE } from './ko-home.ts';

interface SampleLineProps {
  onTry: (id: string) => void;
  busy: boolean;
  failed: boolean;
  disabled?: boolean;
}

/** The samples in one line, for users who have own projects. */
export function SampleLine({ onTry, busy, failed, disabled = false }: SampleLineProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <section className={styles.samples}>
      <Button
        kind="quiet"
        busy={busy}
        off={disabled && SAMPLE.later}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {busy ? SAMPLE.opening : SAMPLE.line}
      </Button>
      {isOpen &&
        SAMPLES.map(({ id, title, kind }) => (
          <Button key={id} off={(busy || disabled) && SAMPLE.later} onClick={() => onTry(id)}>
            {kind} · {title}
          </Button>
        ))}
      {failed && <SampleFault />}
    </section>
  );
}

const SampleFault = () => (
  <p className={styles.fault} role="status">
    {SAMPLE.failed}
  </p>
);

interface SampleGalleryProps extends SampleLineProps {
  openingId: string | null;
}

export function SampleGallery({ onTry, busy, openingId, failed, disabled = false }: SampleGalleryProps) {
  return (
    <section className={styles.area}>
      <h2 className={styles.title}>{HOME.samples}</h2>
      <div className={styles.cards}>
        {SAMPLES.map(({ id, title, kind, seconds, picture, origin }) => {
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
      {failed && <SampleFault />}
    </section>
  );
}
