import { useEffect, useRef } from 'react';
import { useStore } from '../state/store.ts';
import { failedPress } from './failed-press.ts';
import styles from './popup.module.css';
import { Toast } from './popup.tsx';

const SHOWN_MS = 8000;

/** Lies above open dialogs, because the button may be in one. */
export function FailedPressToast() {
  const told = useStore(failedPress, (state) => state.told);
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!told) return;
    box.current!.showPopover();
    const timer = setTimeout(() => failedPress.set({ told: null }), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [told]);
  return (
    told && (
      <div ref={box} popover="manual" className={styles.onTop}>
        <Toast text={told.text} tone="fail" />
      </div>
    )
  );
}
