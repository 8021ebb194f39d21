/*
 * Shows the photos and clips as a row of tiles for picking, adding, reordering and removing. Shown
 * shots come first and those left out follow, and ids has the same order as the list's children,
 * so one place number serves dragging, keys, focus and scrolling. The component holds nothing but
 * the drag, which merely shifts tiles on the screen; the order and the pick belong to the work,
 * which is told when the tile is released.
 */
import { Film, Plus, Type } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import type { Shot } from '#church/photo-stage/planner/arrange.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clamp } from '#shared/numbers.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { pickedPaths } from '../flow/files-in.ts';
import { arrangementOf, nameOf } from '../flow/state.ts';
import type { Work } from '../flow/work.ts';
import { STRIP } from '../ko-photo.ts';
import styles from './work.module.css';

/** Distance between neighbouring tiles, in pixels. */
const PITCH = 72;
const ARROWS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

/**
 * Both places count within the shown shots, and px is the pointer's distance after clamping.
 */
interface Drag {
  from: number;
  to: number;
  px: number;
}

/** The dragged tile follows the pointer, and the tiles that it has passed move aside. */
function shiftOf(drag: Drag | null, place: number): number {
  if (!drag) return 0;
  if (place === drag.from) return drag.px;
  // Dragging tile 0 to place 2 moves tiles 1 and 2 by -72 pixels, and dragging tile 3 to place 1
  // moves them by 72. Tiles outside the passed range get 0.
  return (
    PITCH * (Number(place >= drag.to && place < drag.from) - Number(place <= drag.to && place > drag.from))
  );
}

export function Strip({ work, onPick }: { work: Work; onPick: (id: string) => void }) {
  const { shown, aside } = useStore(work.store, arrangementOf);
  const looks = useStore(work.store, (state) => state.looks);
  const picked = useStore(work.store, (state) => state.picked);
  const troubled = useStore(work.store, ({ notice }) => notice?.files);
  const list = useRef<HTMLOListElement>(null);
  const [drag, setDrag] = useState<Drag | null>(null);
  const thumbs = new Map(looks.map(({ file, thumbUrl }) => [file, mediaSrc(thumbUrl)]));
  const ids = [...shown, ...aside].map(({ cell }) => cell.id);
  // Is -1 when nothing is picked. The scrolling below then finds no child, and the first tile
  // takes the place in the tab order.
  const pickedAt = ids.indexOf(picked ?? '');
  const tileAt = (place: number) => list.current!.children[place]?.querySelector('button');
  useEffect(() => {
    list.current!.children[pickedAt]?.scrollIntoView({ inline: 'nearest', block: 'nearest' });
  }, [pickedAt]);

  function press(event: PointerEvent<HTMLElement>, from: number): void {
    // Kept in a variable of this press, because onEnd would see the drag state of the render in
    // which the press began.
    let to = from;
    startDrag(event, list.current!, {
      scrolls: 'x',
      onMove({ deltaPx }) {
        // Clamping keeps the tile among the shown shots. With 5 of them and a start at place 1, px
        // stays between -72 and 216; a pointer moved by 100 is 1.39 tiles away, which rounds to 1
        // and makes the target place 2.
        const px = clamp(deltaPx, -from * PITCH, (shown.length - 1 - from) * PITCH);
        to = from + Math.round(px / PITCH);
        setDrag({ from, to, px });
      },
      onEnd({ canceled }) {
        // The shift is cleared for a canceled drag too, which returns the tiles to their places
        // and leaves the order alone.
        setDrag(null);
        if (canceled) return;
        // Dragging removes the focus, but the arrow keys and Delete must act on the pressed tile.
        tileAt(from)?.focus();
        work.move(ids[from]!, ids[to]!);
        onPick(ids[from]!);
      },
    });
  }

  function onKey({ key }: KeyboardEvent, place: number): void {
    const step = ARROWS[key] ?? 0;
    // At either end there is no id beyond, so the arrow key does nothing. Tiles that were left out
    // can be reached this way as well.
    if (step !== 0 && ids[place + step]) {
      onPick(ids[place + step]!);
      tileAt(place + step)?.focus();
    } else if (key === 'Delete' || key === 'Backspace') {
      // The focus moves on before the removal, to the next tile or else the previous one, because
      // it would be lost with the removed button.
      (tileAt(place + 1) ?? tileAt(place - 1))?.focus();
      work.remove(ids[place]!);
    }
  }

  // A given reason marks a shot that was left out: it replaces the number, changes the spoken
  // label and takes away dragging, while picking and the keys still work. One tile alone is in the
  // tab order, and the arrow keys lead to the others.
  const tile = ({ cell: { id, kind, caption } }: Shot, place: number, why?: string) => (
    <li
      key={id}
      style={{ width: PITCH, translate: `${shiftOf(drag, place)}px` }}
      data-dragged={place === drag?.from || undefined}
    >
      <button
        type="button"
        aria-label={why ? STRIP.aside(nameOf(id)) : nameOf(id)}
        aria-pressed={id === picked}
        title={nameOf(id)}
        tabIndex={place === Math.max(0, pickedAt) ? 0 : -1}
        data-aside={why}
        data-troubled={troubled?.some(({ file }) => file === id) || undefined}
        onPointerDown={why ? undefined : (event) => press(event, place)}
        onClick={() => onPick(id)}
        onKeyDown={(event) => onKey(event, place)}
      >
        <img src={thumbs.get(id)} alt="" draggable={false} />
        <span className="figures">
          {why ?? place + 1}
          {kind === 'video' && <Film size={11} />}
          {caption?.trim() && <Type size={11} />}
        </span>
      </button>
    </li>
  );

  // The places of the left-out tiles continue after the shown ones, in step with ids. A wheel's
  // vertical turn scrolls the row sideways.
  return (
    <div className={styles.strip}>
      <button type="button" className={styles.add} onClick={async () => work.add(await pickedPaths())}>
        <Plus size={16} />
        {STRIP.add}
      </button>
      <ol
        ref={list}
        aria-label={STRIP.label}
        data-dragging={drag !== null || undefined}
        onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy(deltaY, 0)}
      >
        {[
          ...shown.map((shot, place) => tile(shot, place)),
          ...aside.map((shot, place) =>
            tile(shot, shown.length + place, shot.like ? STRIP.twin : STRIP.beyond),
          ),
        ]}
      </ol>
    </div>
  );
}
