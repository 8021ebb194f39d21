import { type CSSProperties, useRef, useState } from 'react';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Color } from '#shared/project/project-types.ts';
import { Popover } from '#ui/kit/popup.tsx';
import { ColorChoices } from './color-choices.tsx';
import { useDesign, useEditSteps } from './edit-look.ts';
import { faceOf } from './look-colours.ts';
import styles from './looks.module.css';

interface ColorButtonProps {
  label: string;
  value: Color;
  /** Tells its undo steps from those of other controls. */
  name: string;
  commandFor: (color: Color) => EditCommand;
}

/** A colour that opens its choices. Looking for one in the colour field is one undo step. */
export function ColorButton({ label, value, name, commandFor }: ColorButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const steps = useEditSteps();
  const { brand } = useDesign();
  return (
    // Presses in the popover pass through here, too.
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
