import { type CSSProperties, type ReactNode, useState } from 'react';
import { Button } from '#ui/kit/button.tsx';
import { LOOK_TEXTS } from './ko-looks.ts';
import styles from './looks.module.css';

export interface LookCard<Id extends string> {
  id: Id;
  name: string;
  /** Names the card for pointers that help the user find it. */
  helpSpot?: string;
}

interface LookGridProps<Id extends string> {
  label: string;
  cards: readonly LookCard<Id>[];
  /** The card that the clip looks like now. */
  activeId: Id | null;
  /** How many are shown until the user wants to see more; all of them without it. */
  first?: number;
  /** Width over height of a picture. */
  aspect: number;
  /** How many stand beside each other; without it as many as there is room for. */
  columns?: number;
  /** The narrowest a card may become. */
  minWidth?: number;
  picture: (id: Id) => ReactNode;
  onPick: (id: Id) => void;
}

/** Looks to choose from by their pictures. */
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
  // The chosen one is always in sight.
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
