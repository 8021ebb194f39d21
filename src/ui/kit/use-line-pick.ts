import { type SyntheticEvent, useState } from 'react';

interface LinePick {
  line: number;
  start: number;
  end: number;
  /** The line as it was when the selection was made. */
  text: string;
}

/**
 * What is selected in one of several text fields. React tells a selection once the key or the mouse button is up,
 * wherever in the window that happens. The pick outlasts the field's focus: what acts on it is pressed next.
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
