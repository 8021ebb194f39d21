import type { ReactNode } from 'react';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { type SongStep, songs } from './song-store.ts';
import styles from './songs.module.css';

interface StepProps {
  step: SongStep;
  title: string;
  hint?: string;
  children: ReactNode;
}

/** One of the screen's three steps. An error appears below the button that caused it. */
export function Step({ step, title, hint, children }: StepProps) {
  const failure = useStore(songs, (state) => state.failure);
  return (
    <section className={styles.step} aria-label={title}>
      <div>
        <h2>{title}</h2>
        {hint && <p>{hint}</p>}
      </div>
      {children}
      {failure?.step === step && <OutcomeLine outcome={{ text: failure.text, failed: true }} />}
    </section>
  );
}
