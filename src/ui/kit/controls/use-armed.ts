import { useEffect, useState } from 'react';

const FORGOTTEN_MS = 4000;

/**
 * For a button that must be pressed twice. The first press is forgotten after a while, or when the user presses outside
 * `selector`.
 */
export function useArmed(selector: string): [string | null, (key: string | null) => void] {
  const [armed, setArmed] = useState<string | null>(null);
  useEffect(() => {
    if (armed === null) return;
    const timer = setTimeout(setArmed, FORGOTTEN_MS, null);
    const onPress = ({ target }: PointerEvent) => {
      if (!(target instanceof Element && target.closest(selector))) setArmed(null);
    };
    document.addEventListener('pointerdown', onPress, true);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('pointerdown', onPress, true);
    };
  }, [armed, selector]);
  return [armed, setArmed];
}
