import { useRef, useState } from 'react';
import { TextField } from '#ui/kit/fields.tsx';

interface NameFieldProps {
  label: string;
  name: string;
  maxLength: number;
  /** Null when the user has given up. `byKey`: the keyboard is still in the field. */
  onEnd(typed: string | null, byKey: boolean): void;
}

/** A name that is typed in place: Enter and leaving keep it, Escape doesn't. */
export function NameField({ label, name, maxLength, onEnd }: NameFieldProps) {
  const [typed, setTyped] = useState(name);
  /** What a key has ended, the loss of the focus must not end again. */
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
