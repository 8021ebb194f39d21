import { X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { KIT } from '#ui/kit/controls/ko-kit.ts';
import { type Box, placePopover, type Size } from '#ui/kit/popups/place-popover.ts';
import { meets, placeBalloon, textObstacles } from './balloon-place.ts';
import styles from './coach.module.css';
import { coach } from './coach.ts';
import type { PanelCoach } from './coach-steps.ts';
import { COACH_TEXTS } from './ko-coach.ts';

const WIDTHS = [280, 220];
const LOOK_MS = 200;
/** How many times a balloon looks for its target, because a panel may still be loading. */
const LOOKS_FOR_TARGET = 15;
const APART = 8;
/** Used when no place beside the anchor is free. A ring around the anchor then shows what is meant. */
const FAR = { reach: 480, step: 12, apart: APART };

function putBeside(balloon: HTMLElement, anchor: Box, obstacles: readonly Box[]): void {
  const sizes = WIDTHS.map((width): Size => {
    balloon.style.width = `${width}px`;
    return { width, height: balloon.offsetHeight };
  });
  const view = { width: innerWidth, height: innerHeight };
  const free =
    placeBalloon(anchor, sizes, obstacles, view, { apart: APART }) ??
    placeBalloon(anchor, sizes, obstacles, view, FAR);
  const size = sizes[free?.size ?? 0]!;
  const { top, left } = free ?? placePopover(anchor, size, view);
  Object.assign(balloon.style, { top: `${top}px`, left: `${left}px`, width: `${size.width}px` });
}

/** One step of a tour. The editor stays usable, so the balloon follows elements that move. */
export function Balloon({ tour: { steps, index } }: { tour: PanelCoach }) {
  const step = steps[index]!;
  const { target, text } = step;
  /** A step whose target is missing will be left out. */
  const shown = steps.filter((each) => each === step || document.querySelector(each.target));
  const place = shown.indexOf(step) + 1;
  const balloon = useRef<HTMLDivElement>(null);
  const ring = useRef<HTMLDivElement>(null);
  const next = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    let misses = 0;
    let placedFor = '';
    const look = () => {
      const [box, around] = [balloon.current!, ring.current!];
      const anchor = document.querySelector(target)?.getBoundingClientRect();
      const isThere =
        anchor !== undefined && anchor.width > 0 && anchor.bottom > 0 && anchor.top < innerHeight;
      box.hidden = !isThere;
      around.hidden = !isThere;
      misses = isThere ? 0 : misses + 1;
      if (misses === LOOKS_FOR_TARGET) coach.onCoachStep('missing');
      if (!isThere) return;
      const { top, left, width, height } = anchor;
      const now = [top, left, width, height, innerWidth, innerHeight].join();
      const obstacles = textObstacles(anchor);
      const stands = box.getBoundingClientRect();
      if (now === placedFor && !obstacles.some((each) => meets(each, stands))) return;
      Object.assign(around.style, {
        top: `${top}px`,
        left: `${left}px`,
        width: `${width}px`,
        height: `${height}px`,
      });
      putBeside(box, anchor, obstacles);
      // Takes the focus only when no other element has it.
      if (!placedFor && document.activeElement === document.body) next.current!.focus();
      placedFor = now;
      coach.onCoachStep('shown');
    };
    const onKeyDown = ({ key, isComposing }: KeyboardEvent) => {
      if (key === 'Escape' && !isComposing && !balloon.current!.hidden) coach.onCoachStep('close');
    };
    const timer = setInterval(look, LOOK_MS);
    window.addEventListener('keydown', onKeyDown);
    return () => {
      clearInterval(timer);
      window.removeEventListener('keydown', onKeyDown);
    };
  }, [target]);

  return (
    <>
      <div ref={ring} className={styles.ring} hidden />
      <div
        ref={balloon}
        className={styles.balloon}
        role="dialog"
        aria-label={COACH_TEXTS.name}
        data-balloon
        hidden
      >
        <p>{text}</p>
        <IconButton icon={<X size={14} />} label={KIT.close} onClick={() => coach.onCoachStep('close')} />
        <footer>
          <span className="figures">{shown.length > 1 && `${place}/${shown.length}`}</span>
          <Button kind="quiet" onClick={() => coach.onCoachStep('never')}>
            {COACH_TEXTS.never}
          </Button>
          <Button ref={next} onClick={() => coach.onCoachStep('ok')}>
            {place < shown.length ? COACH_TEXTS.next : COACH_TEXTS.done}
          </Button>
        </footer>
      </div>
    </>
  );
}
