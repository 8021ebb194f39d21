import { useEffect, useState } from 'react';

/** For a button that asks twice. A press outside `selector` takes the first answer back, and so does waiting. */
export function useArmed(
  selector: string,
  milliseconds = 4000,
): [string | null, (key: string | null) => void] {
  const [armed, setArmed] = useState<string | null>(null);
  useEffect(() => {
    if (armed === null) return;
    const timer = setTimeout(setArmed, milliseconds, null);
    const onPress = ({ target }: PointerEvent) => {
      if (!(target instanceof Element && target.closest(selector))) setArmed(null);
    };
    document.addEventListener('pointerdown', onPress, true);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('pointerdown', onPress, true);
    };
  }, [armed, selector, milliseconds]);
  return [armed, setArmed];
}
