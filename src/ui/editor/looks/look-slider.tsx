import type { ReactNode } from 'react';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { Slider } from '#ui/kit/controls/fields.tsx';
import { useEditSteps } from './edit-look.ts';
import styles from './looks.module.css';

export interface LookSliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  off?: string | null;
  /** Identifies this control, so that its changes form their own undo step. */
  name: string;
  commandFor: (value: number) => EditCommand;
  children: ReactNode;
}

/** A labelled slider whose changes are visible immediately. One drag is one undo step. */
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
