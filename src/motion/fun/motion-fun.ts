/** Draws the loud captions, boards and comment cards known from variety shows. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import { flap, newsTicker, progress, stack } from './boards.ts';
import { comment } from './comment.ts';
import { echo, extrude, punch, shout, zoomPunch } from './impact-texts.ts';
import { glitch, karaokePop, waveText } from './letter-texts.ts';
import { sweat, whisper } from './mood-texts.ts';
import { goldCaption, graffiti, sparkle } from './ornate-texts.ts';

/**
 * The keys are the template ids from ko-rows.ts, quoted where the id has a hyphen and the function
 * name does not.
 */
const DRAW: Readonly<Record<string, Drawing>> = {
  extrude,
  glitch,
  graffiti,
  'gold-caption': goldCaption,
  shout,
  punch,
  'wave-text': waveText,
  flap,
  stack,
  progress,
  'news-ticker': newsTicker,
  comment,
  echo,
  sparkle,
  'karaoke-pop': karaokePop,
  'zoom-punch': zoomPunch,
  sweat,
  whisper,
};

/**
 * `Object.hasOwn` keeps names inherited from Object.prototype, such as 'toString', from counting
 * as templates.
 */
export const draws = (template: string) => Object.hasOwn(DRAW, template);

/**
 * An id like 'foo' without an entry finds undefined, and the optional call then draws nothing and
 * throws nothing. Ask `draws` first where that matters.
 */
export function draw(template: string, kit: MotionKit): void {
  DRAW[template]?.(kit);
}
