import { useEffect, useState } from 'react';

/** The current time in milliseconds, updated every `everyMs` while `isNeeded` is true. */
export function useNow(everyMs: number, isNeeded = true): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isNeeded) return;
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs, isNeeded]);
  return now;
}
