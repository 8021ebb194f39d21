import { type CSSProperties, useRef, useState } from 'react';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Color } from '#shared/project/project-types.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { ColorChoices } from './color-choices.tsx';
import { useDesign, useEditSteps } from './edit-look.ts';
import { faceOf } from './look-colours.ts';
import styles from './looks.module.css';

interface ColorButtonProps {
  label: string;
  value: Color;
  /** Identifies this control, so that its changes form their own undo step. */
  name: string;
  commandFor: (color: Color) => EditCommand;
}

export function ColorButton({ label, value, name, commandFor }: ColorButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const steps = useEditSteps();
  const { brand } = useDesign();
  return (
    // React also sends presses in the popover through this element.
    <span className={styles.colorButton} onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
      <button
        ref={button}
        type="button"
        style={{ '--face': faceOf(value) } as CSSProperties}
        title={label}
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <Popover anchor={button} label={label} onClose={() => setOpen(false)}>
          <div className={styles.colorBox}>
            <ColorChoices
              value={value}
              fallback={faceOf(value)}
              brand={brand?.color}
              onPick={(color) => steps.send(commandFor(color), name)}
            />
          </div>
        </Popover>
      )}
    </span>
  );
}
