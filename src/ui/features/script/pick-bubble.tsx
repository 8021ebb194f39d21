import { useLayoutEffect, useRef } from 'react';
import { keyOf } from '#ui/editor/controls/workspace-actions.ts';
import { script } from '#ui/editor/lines/script-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Key } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';
import styles from './script.module.css';

const GAP_PX = 6;

/** A button beside the selected words. It covers as few other words as possible. */
export function PickBubble({ onCut }: { onCut: () => void }) {
  const pick = useStore(script, (state) => (state.isPicking ? null : state.pick));
  const bubble = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = bubble.current;
    const content = element?.parentElement;
    const word = content?.querySelector(`[data-token="${pick?.focus}"]`)?.getBoundingClientRect();
    if (!element || !content || !word) return;
    const frame = content.getBoundingClientRect();
    const view = content.parentElement!.getBoundingClientRect();
    const { offsetWidth: width, offsetHeight: height } = element;
    const readable = [...content.querySelectorAll('[data-token], button')]
      .filter((each) => !element.contains(each))
      .map((each) => each.getBoundingClientRect());
    const covered = ({ left, top }: { left: number; top: number }) =>
      readable.filter(
        (rect) =>
          left < rect.right && left + width > rect.left && top < rect.bottom && top + height > rect.top,
      ).length;
    const last = frame.right - width - GAP_PX;
    const above = word.top - height - GAP_PX;
    const tops = [above, word.bottom + GAP_PX, (word.top + word.bottom - height) / 2];
    const [best] = tops
      .filter((top) => top >= view.top && top + height <= view.bottom)
      .flatMap((top) => [Math.min(word.left, last), last].map((left) => ({ left, top })))
      .sort((one, other) => covered(one) - covered(other));
    const { left, top } = best ?? { left: Math.min(word.left, last), top: above };
    element.style.left = `${left - frame.left}px`;
    element.style.top = `${top - frame.top}px`;
  }, [pick]);
  if (!pick) return null;
  return (
    <div ref={bubble} className={styles.bubble} onPointerDown={(event) => event.stopPropagation()}>
      <Button kind="quiet" onClick={onCut}>
        {SCRIPT_TEXTS.cutOut}
        <Key>{keyOf('removePick')}</Key>
      </Button>
    </div>
  );
}
