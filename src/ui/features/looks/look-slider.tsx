import type { ReactNode } from 'react';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { Slider } from '#ui/kit/fields.tsx';
import { useEditSteps } from './edit-look.ts';
import styles from './looks.module.css';

export interface LookSliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  /** Why it can't be moved now. */
  off?: string | null;
  /** Tells its undo steps from those of other controls. */
  name: string;
  commandFor: (value: number) => EditCommand;
  /** What stands behind the slider: the value in words, or a field to type it. */
  children: ReactNode;
}

/** A labelled slider whose every move is seen at once; one drag is one undo step. */
export function LookSlider({ label, name, off, commandFor, children, ...range }: LookSliderProps) {
  const steps = useEditSteps();
  return (
    <div className={styles.slider} title={off ?? undefined} onPointerDownCapture={steps.begin}>
      <span className={styles.label}>{label}</span>
      <Slider
        {...range}
        label={label}
        disabled={Boolean(off)}
        onChange={(value) => steps.send(commandFor(value), name)}
        onRelease={steps.end}
      />
      <span className={styles.value}>{children}</span>
    </div>
  );
}
