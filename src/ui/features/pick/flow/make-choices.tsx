import { Film, FoldHorizontal, type LucideIcon, Scissors, Sparkles } from 'lucide-react';
import { useState } from 'react';
import { type Howto, readChoices } from '#ui/editor/films/remembered-choices.ts';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { MAKE } from '../ko-pick.ts';
import styles from './flow.module.css';

const ICONS: Record<Howto, LucideIcon> = {
  ai: Sparkles,
  long: FoldHorizontal,
  whole: Film,
  hand: Scissors,
};
/** How long a method takes to produce a draft. */
function makeChoiceTime(kind: Howto, longUsesAi: boolean): string {
  if (kind === 'ai' || (kind === 'long' && longUsesAi)) return MAKE.aiTime;
  return kind === 'long' ? MAKE.longTime : MAKE.now;
}

interface MakeChoicesProps {
  ways: readonly Howto[];
  way: Howto;
  longUsesAi: boolean;
  onChange: (way: Howto) => void;
}

export function MakeChoices({ ways, way, longUsesAi, onChange }: MakeChoicesProps) {
  const [last] = useState(() => readChoices().howto);
  return (
    <ul className={styles.ways} aria-label={MAKE.title}>
      {ways.map((one) => {
        const Icon = ICONS[one];
        return (
          <li key={one}>
            <button
              type="button"
              aria-label={MAKE.ways[one].name}
              aria-pressed={one === way}
              onClick={() => onChange(one)}
            >
              <Icon size={18} />
              <strong>{MAKE.ways[one].name}</strong>
              {one === last && <Chip>{MAKE.last}</Chip>}
              <small>{makeChoiceTime(one, longUsesAi)}</small>
            </button>
          </li>
        );
      })}
    </ul>
  );
}
