import { useLayoutEffect, useRef } from 'react';
import { keyOf } from '#ui/editor/controls/workspace-actions.ts';
import { script } from '#ui/editor/lines/script-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Key } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';
import styles from './script.module.css';

const GAP_PX = 6;

export function PickBubble({ onCut }: { onCut: () => void }) {
  const pick = useStore(script, (state) => (state.isPicking ? null : state.pick));
  const bubble = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = bubble.current;
    const content = element?.parentElement;
    const word = content?.querySelector(`[data-token="${pick?.focus}"]`);
    if (!element || !content || !word) return;
    const frame = content.getBoundingClientRect();
    const own = word.getBoundingClientRect();
    const { offsetWidth: width, offsetHeight: height } = element;
    const above = own.top - frame.top - height - GAP_PX;
    const left = Math.min(own.left - frame.left, frame.width - width - GAP_PX);
    element.style.left = `${left}px`;
    element.style.top = `${above >= content.parentElement!.scrollTop ? above : own.bottom - frame.top + GAP_PX}px`;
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
