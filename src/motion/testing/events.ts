import type { MotionSpec } from '../kit/motion-kit.ts';
import { readEvent } from '../kit/read-events.ts';
import { drawn } from './cases.ts';

/** Returns the events of a layer that ends within a minute, with their times in seconds. */
export function timedEvents(layer: MotionSpec) {
  return drawn(layer).events.map((line) => {
    const [start, end] = line
      .split(',', 3)
      .slice(1)
      .map((time) => Number(time.slice(-5)));
    return { ...readEvent(line)!, start: start!, end: end!, fades: /\\fad\(0,(\d+)/.exec(line)![1] !== '0' };
  });
}
