import { type KeyboardEvent, useState } from 'react';
import { TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { readTitleSize } from '#ui/editor/looks/title-looks.ts';
import styles from './title.module.css';

interface TitleSizeFieldProps {
  /** In percent. */
  value: number;
  onValue: (value: number) => void;
  /** Tells whether the last text was no possible size. */
  onWrong: (isWrong: boolean) => void;
}

export function TitleSizeField({ value, onValue, onWrong }: TitleSizeFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation();
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') event.currentTarget.blur();
    const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    setTyped(null);
    const next = readTitleSize(String(value + step));
    if (next !== null) onValue(next);
  };
  return (
    <label className={styles.size}>
      <input
        inputMode="numeric"
        placeholder="100"
        aria-label={TITLE_TEXTS.sizeNumber}
        value={typed ?? value}
        onFocus={(event) => event.target.select()}
        onChange={(event) => {
          setTyped(event.target.value);
          onWrong(false);
          const size = readTitleSize(event.target.value);
          if (size !== null) onValue(size);
        }}
        onKeyDown={onKeyDown}
        onBlur={() => {
          onWrong(Boolean(typed?.trim()) && readTitleSize(typed!) === null);
          setTyped(null);
        }}
      />
      %
    </label>
  );
}
