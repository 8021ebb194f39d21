import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Color } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { FieldRow, Switch } from '#ui/kit/controls/fields.tsx';
import { ColorButton } from './color-button.tsx';
import { EDGE_TEXTS } from './ko-looks.ts';
import { LookSlider } from './look-slider.tsx';
import styles from './looks.module.css';

interface Edge {
  color: Color;
  size: number;
}

interface EdgeFieldsProps {
  kind: keyof typeof EDGE_TEXTS;
  edge: Edge | undefined;
  first: Edge;
  max: number;
  /** Identifies this control, so that its changes form their own undo step. */
  name: string;
  commandFor(edge: Edge | null): EditCommand;
}

export function EdgeFields({ kind, edge, first, max, name, commandFor }: EdgeFieldsProps) {
  const texts = EDGE_TEXTS[kind];
  return (
    <>
      <FieldRow label={texts.name}>
        <div className={styles.marks}>
          {edge && (
            <ColorButton
              label={texts.color}
              value={edge.color}
              name={`${name}-${kind}-color`}
              commandFor={(color) => commandFor({ ...edge, color })}
            />
          )}
          <Switch
            label={texts.name}
            on={edge !== undefined}
            onToggle={(on) => editor.dispatch(commandFor(on ? first : null))}
          />
        </div>
      </FieldRow>
      {edge && (
        <LookSlider
          label={texts.size}
          value={edge.size}
          min={1}
          max={max}
          name={`${name}-${kind}-size`}
          commandFor={(size) => commandFor({ ...edge, size })}
        >
          {edge.size}
        </LookSlider>
      )}
    </>
  );
}
