import { type CSSProperties, type ReactNode, useState } from 'react';
import { Button } from '#ui/kit/controls/button.tsx';
import { LOOK_TEXTS } from './ko-looks.ts';
import styles from './looks.module.css';

export interface LookCard<Id extends string> {
  id: Id;
  name: string;
  helpSpot?: string;
}

interface LookGridProps<Id extends string> {
  label: string;
  cards: readonly LookCard<Id>[];
  /** The card that matches the clip's current look. */
  activeId: Id | null;
  /** How many cards are shown until the user asks for more. Without it, all are shown. */
  first?: number;
  /** A picture's width divided by its height. */
  aspect: number;
  /** Number of columns. Without it, as many as fit. */
  columns?: number;
  minWidth?: number;
  picture: (id: Id) => ReactNode;
  onPick: (id: Id) => void;
}

export function LookGrid<Id extends string>({
  label,
  cards,
  activeId,
  first = cards.length,
  aspect,
  columns,
  minWidth = 86,
  picture,
  onPick,
}: LookGridProps<Id>) {
  const [isOpen, setOpen] = useState(false);
  const isLong = cards.length > first;
  const shown = isOpen || !isLong ? cards : cards.slice(0, first);
  // The selected card is always included.
  const active = cards.find(({ id }) => id === activeId);
  const seen = active && !shown.includes(active) ? [...shown.slice(0, -1), active] : shown;
  return (
    <div className={styles.looks}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine */}
      <div
        className={styles.grid}
        data-columns={columns}
        role="group"
        aria-label={label}
        style={{ '--aspect': aspect, '--card': `${minWidth}px`, '--columns': columns } as CSSProperties}
      >
        {seen.map(({ id, name, helpSpot }) => (
          <button
            key={id}
            type="button"
            className={styles.card}
            aria-pressed={id === activeId}
            data-help-spot={helpSpot}
            onClick={() => onPick(id)}
          >
            <span className={styles.picture}>{picture(id)}</span>
            <span className={styles.name}>{name}</span>
          </button>
        ))}
      </div>
      {isLong && (
        <Button kind="quiet" onClick={() => setOpen(!isOpen)}>
          {isOpen ? LOOK_TEXTS.less : LOOK_TEXTS.more(cards.length - first)}
        </Button>
      )}
    </div>
  );
}
