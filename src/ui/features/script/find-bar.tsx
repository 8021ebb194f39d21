import { ChevronDown, ChevronUp, Search, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { findWish } from './find-wish.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';
import styles from './script.module.css';

interface FindBarProps {
  query: string;
  onQuery: (query: string) => void;
  /** The number of rows that contain the text, and the index of the selected one, from 0. */
  count: number;
  place: number;
  onStep: (step: 1 | -1) => void;
}

export function FindBar({ query, onQuery, count, place, onStep }: FindBarProps) {
  const field = useRef<HTMLInputElement>(null);
  const isWished = useStore(findWish, (state) => state.isWished);
  useEffect(() => {
    if (!isWished) return;
    field.current?.focus();
    field.current?.select();
    findWish.set({ isWished: false });
  }, [isWished]);
  return (
    <search className={styles.find}>
      <TextField
        ref={field}
        label={SCRIPT_TEXTS.find}
        placeholder={SCRIPT_TEXTS.find}
        icon={<Search size={15} />}
        value={query}
        onChange={onQuery}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Enter') onStep(event.shiftKey ? -1 : 1);
          else if (event.key === 'Escape') {
            onQuery('');
            event.currentTarget.blur();
          } else return;
          event.preventDefault();
          event.stopPropagation();
        }}
      />
      {query.trim() && (
        <span className={styles.found}>
          <span className="figures" role="status">
            {count > 0 ? SCRIPT_TEXTS.found(place + 1, count) : SCRIPT_TEXTS.notFound}
          </span>
          {count > 0 && (
            <>
              <IconButton
                icon={<ChevronUp size={15} />}
                label={SCRIPT_TEXTS.previous}
                onClick={() => onStep(-1)}
              />
              <IconButton
                icon={<ChevronDown size={15} />}
                label={SCRIPT_TEXTS.next}
                onClick={() => onStep(1)}
              />
            </>
          )}
          <IconButton icon={<X size={15} />} label={SCRIPT_TEXTS.clear} onClick={() => onQuery('')} />
        </span>
      )}
    </search>
  );
}
