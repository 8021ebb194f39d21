/** How somebody moves who speaks or listens. The same moment always gives the same pose. */
import { clamp, ease, mix } from './pen.mjs';
import { mouthAt } from './person.mjs';

/** Returns a random number from 0 to 1, which is always the same for the same index. */
const chance = (index) => {
  const value = Math.sin(index * 127.1) * 43758.5453;
  return value - Math.floor(value);
};

function blinkAt(time, seed) {
  const round = Math.floor(time / 3.4);
  const start = 3.4 * (round + 0.2 + 0.6 * chance(round + seed));
  return 1 - Math.abs(clamp((time - start) / 0.2) * 2 - 1);
}

/** Returns how far the hands are raised, from 0 to 1. They rise when a line begins and fall when it ends. */
const during = ({ start, end }, time) =>
  ease(time, start - 0.1, start + 0.5) * (1 - ease(time, end, end + 0.5));

/**
 * Returns a person's pose at a moment. `lines` are all lines of the film, `gaze` is where the person looks while
 * listening, and `counts` sets how many fingers are shown during certain lines.
 */
export function poseOf(lines, who, time, { gaze = 0, counts = {} } = {}) {
  const seed = who.charCodeAt(0);
  const own = lines.filter((line) => line.who === who);
  const sounds = own.flatMap((line) => line.sounds);
  const mouth = mouthAt(sounds, time);
  const current = own.find((line) => time >= line.start - 0.1 && time <= line.end + 0.5);
  const speaks = current ? during(current, time) : 0;
  const asks = current?.words.at(-1).text.endsWith('?') ? ease(time, current.end - 0.7, current.end) : 0;

  const hands = own.flatMap((line, index) => {
    const lift = during(line, time);
    const count = counts[lines.indexOf(line)];
    const isLong = line.end - line.start > 1.6;
    if (lift === 0 || !(count || (isLong && index % 2 === 1))) return [];
    const swing = Math.sin(time * 3.1 + seed);
    return [
      {
        side: count || index % 4 === 1 ? 1 : -1,
        lift,
        count,
        x: 12 * swing,
        y: 16 * Math.sin(time * 4.3),
        turn: 0.07 * swing,
      },
    ];
  });
  const listens = 1 - speaks;
  return {
    mouth,
    blink: blinkAt(time, seed),
    brows: Math.max(asks, 0.35 * speaks * (0.5 + 0.5 * Math.sin(time * 2.3 + seed))),
    gaze: gaze + 0.12 * speaks * Math.sin(time * 0.8 + seed),
    tilt: 0.022 * Math.sin(time * 0.9 + seed) + mix(0.012, 0.03, speaks) * Math.sin(time * 2.1 + seed * 2),
    nod:
      speaks * (0.9 * Math.sin(time * 5.2) + 0.8 * mouth.open) +
      listens * 1.4 * Math.max(0, Math.sin(time * 2.6)) ** 6,
    breath: Math.sin(time * 1.7 + seed),
    hands,
  };
}
