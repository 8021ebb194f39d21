import type { EditCommand } from '#shared/project/edit-commands.ts';
import { useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { TextField } from '#ui/kit/controls/fields.tsx';

interface LookTextProps {
  label: string;
  value: string | undefined;
  maxLength: number;
  /** Null for an empty field. */
  commandFor: (text: string | null) => EditCommand;
}

/**
 * A text of the clip that is updated on the stage while the user types. All typing until the field loses focus is one
 * undo step.
 */
export function LookText({ label, value = '', maxLength, commandFor }: LookTextProps) {
  const steps = useEditSteps();
  return (
    <TextField
      label={label}
      placeholder={label}
      value={value}
      maxLength={maxLength}
      onFocus={steps.begin}
      onBlur={steps.end}
      onChange={(text) => steps.send(commandFor(text || null), label)}
    />
  );
}
