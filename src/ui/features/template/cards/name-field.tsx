import { useRef, useState } from 'react';
import { TextField } from '#ui/kit/controls/fields.tsx';

interface NameFieldProps {
  label: string;
  name: string;
  maxLength: number;
  /** `typed` is null when the user cancelled. `byKey`: the focus is still in the field. */
  onEnd(typed: string | null, byKey: boolean): void;
}

/** A field for editing a name in place. Enter and leaving the field save it, Escape cancels. */
export function NameField({ label, name, maxLength, onEnd }: NameFieldProps) {
  const [typed, setTyped] = useState(name);
  /** After a key has ended the editing, losing the focus must not end it again. */
  const isEnded = useRef(false);
  return (
    <TextField
      label={label}
      placeholder={label}
      value={typed}
      maxLength={maxLength}
      autoFocus
      onFocus={(event) => event.target.select()}
      onChange={(text) => {
        isEnded.current = false;
        setTyped(text);
      }}
      onBlur={() => isEnded.current || onEnd(typed || null, false)}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
        event.preventDefault();
        event.stopPropagation();
        isEnded.current = true;
        onEnd(event.key === 'Enter' ? typed : null, true);
      }}
    />
  );
}
