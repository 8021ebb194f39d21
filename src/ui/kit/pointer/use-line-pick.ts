import { type SyntheticEvent, useState } from 'react';

interface LinePick {
  line: number;
  start: number;
  end: number;
  /** The field's text at the time of the selection. */
  text: string;
}

/**
 * The text selected in one of several text fields. It is kept when the field loses focus, because the user then presses
 * a button that uses it.
 */
export function useLinePick() {
  const [picked, setPicked] = useState<LinePick | null>(null);
  const pickProps = (line: number) => ({
    onSelect({ currentTarget: { selectionStart, selectionEnd, value } }: SyntheticEvent<HTMLInputElement>) {
      setPicked({ line, start: selectionStart ?? 0, end: selectionEnd ?? 0, text: value });
    },
  });
  return { picked, pickProps };
}
