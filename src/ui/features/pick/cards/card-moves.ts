import { type RefObject, useLayoutEffect, useRef } from 'react';
import { roundTo } from '#shared/numbers.ts';

type CardBox = Record<'left' | 'top' | 'width' | 'height', number>;

const MOVE = { duration: 180, easing: 'ease-out' };

function cardMoveFrames(was: CardBox, is: CardBox): Keyframe[] {
  const scaleOf = (side: 'width' | 'height') => (was[side] > 0 && is[side] > 0 ? was[side] / is[side] : 1);
  const transformAt = (rest: number) => {
    const [x, y] = [was.left - is.left, was.top - is.top].map((shift) => roundTo(shift * rest, 3));
    const [wide, high] = [scaleOf('width'), scaleOf('height')].map((scale) =>
      roundTo(1 + (scale - 1) * rest, 3),
    );
    return `translate(${x}px, ${y}px) scale(${wide}, ${high})`;
  };
  const transformOrigin = 'top left';
  return [
    { transformOrigin, transform: transformAt(1), opacity: 0.35 },
    { transformOrigin, transform: transformAt(0.25), opacity: 0.9, offset: 0.7 },
    { transformOrigin, transform: 'none', opacity: 1 },
  ];
}

/** `order` must change whenever the order of the list's children may have changed. */
export function useCardMoves(list: RefObject<HTMLElement | null>, order: string): void {
  const boxes = useRef(new WeakMap<Element, CardBox>());
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const { offsetLeft = 0, offsetTop = 0 } = list.current ?? {};
    for (const card of (list.current?.children ?? []) as Iterable<HTMLElement>) {
      const was = boxes.current.get(card);
      const is = {
        left: card.offsetLeft - offsetLeft,
        top: card.offsetTop - offsetTop,
        width: card.offsetWidth,
        height: card.offsetHeight,
      };
      boxes.current.set(card, is);
      if (was && !isCalm && (was.left !== is.left || was.top !== is.top))
        card.animate(cardMoveFrames(was, is), MOVE);
    }
  }, [order]);
}
