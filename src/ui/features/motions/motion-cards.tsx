// Cards for animations. They show stills; only the card with the pointer or the focus plays.
import { type KeyboardEvent, type ReactNode, type SyntheticEvent, useEffect, useRef } from 'react';
import { motionRow } from '#motion/rows.ts';
import { type LookCard, LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { LookLoop } from '#ui/editor/looks/look-loop.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';

/** The card that plays, identified by its picture, because a template may have two cards. */
const playing = createStore<{ picture: Element | null }>({ picture: null });

export const motionCard = (id: string): LookCard<string> => ({ id, name: motionRow(id)!.name });

function MotionPicture({ id }: { id: string }) {
  const still = useRef<HTMLImageElement>(null);
  const plays = useStore(playing, ({ picture }) => picture !== null && picture === still.current);
  return (
    <>
      <img
        ref={still}
        data-motion={id}
        src={`./looks/motions/${id}.webp`}
        alt=""
        loading="lazy"
        decoding="async"
      />
      {plays && <LookLoop src={`./looks/motions/${id}.webm`} />}
    </>
  );
}

interface MotionGridProps {
  label: string;
  cards: readonly LookCard<string>[];
  activeId?: string;
  minWidth?: number;
  columns?: number;
  onPick: (template: string) => void;
}

export function MotionGrid({ activeId, minWidth = 130, ...grid }: MotionGridProps) {
  return (
    <LookGrid
      {...grid}
      activeId={activeId ?? null}
      aspect={4 / 3}
      minWidth={minWidth}
      picture={(id) => <MotionPicture id={id} />}
    />
  );
}

export const cardsIn = (area: Element) => [
  ...area.querySelectorAll<HTMLElement>('button:has([data-motion])'),
];

/** Returns the next card in reading order, or the nearest one in the next row. */
function neighbourOf(card: HTMLElement, cards: HTMLElement[], key: string): HTMLElement | undefined {
  const at = cards.indexOf(card);
  if (key === 'ArrowLeft' || key === 'ArrowRight') return cards[at + (key === 'ArrowLeft' ? -1 : 1)];
  const topOf = (other: Element) => Math.round(other.getBoundingClientRect().top);
  const aside = (other: Element) =>
    Math.abs(other.getBoundingClientRect().left - card.getBoundingClientRect().left);
  const ahead = key === 'ArrowDown' ? cards.slice(at + 1) : cards.slice(0, at).reverse();
  const first = ahead.find((other) => topOf(other) !== topOf(card));
  return ahead
    .filter((other) => first && topOf(other) === topOf(first))
    .sort((a, b) => aside(a) - aside(b))[0];
}

const stop = () => playing.set({ picture: null });
const play = ({ target }: SyntheticEvent) =>
  playing.set({ picture: (target as Element).closest('button')?.querySelector('[data-motion]') ?? null });

interface CardAreaProps {
  className?: string;
  /** Called when the user presses the up arrow in the first row. */
  onLeaveTop?: () => void;
  children: ReactNode;
}

/** Wraps grids of animations, plays their cards and lets the arrow keys move between them. */
export function CardArea({ className, onLeaveTop, children }: CardAreaProps) {
  useEffect(() => stop, []);
  const walk = (event: KeyboardEvent<HTMLElement>) => {
    const cards = cardsIn(event.currentTarget);
    const card = event.target as HTMLElement;
    if (!event.key.startsWith('Arrow') || !cards.includes(card)) return;
    event.preventDefault();
    event.stopPropagation();
    const next = neighbourOf(card, cards, event.key);
    if (next) next.focus();
    else if (event.key === 'ArrowUp') onLeaveTop?.();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what happens on its cards
    <div
      className={className}
      onPointerMove={play}
      onPointerLeave={stop}
      onFocus={play}
      onBlur={stop}
      onKeyDown={walk}
    >
      {children}
    </div>
  );
}
