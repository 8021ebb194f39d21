/** Draws a button that a cursor presses. Its two states are separate sets of events that change at the click. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  BLACK,
  during,
  INK,
  type InfoTextOptions,
  infoLook,
  infoText,
  NO_FADE,
  type Pair,
  scale,
  stroke,
  WHITE,
  whole,
} from '../style/index.ts';
import { org, overshoot, popIn } from './pieces.ts';

/**
 * Returns the text of a pressed button: 구독중 for 구독 and 구독하기, and 팔로잉 for 팔로우. Other words and whole sentences
 * stay unchanged.
 */
export function pressedText(label: string): string {
  const [, noun] = /^([가-힣]+?)(?:\s?하기)?$/.exec(label) ?? [];
  if (noun === '팔로우') return '팔로잉';
  return noun && !/[요줘자]$/.test(noun) ? `${noun}중` : label;
}

/** The click comes shortly after the middle of the layer, but at the latest after `latest` ms. */
export function pressOf(k: MotionKit, latest: number) {
  const click = Math.min(0.55 * k.ms, latest);
  return {
    click,
    before: during(k, 0, click),
    after: during(k, click),
    shrink: whole`\\t(${click - 70},${click},${scale(94)})`,
  };
}

interface CursorWay {
  /** Units. */
  size: number;
  from: Pair;
  to: Pair;
  start: number;
  click: number;
  shadow?: boolean;
}

export function cursor(k: MotionKit, { size, from, to, start, click, shadow }: CursorWay): void {
  const { U } = k;
  const tags = [
    stroke(k, BLACK, 3 * U),
    shadow ? whole`\\4c&H000000&\\shad${4 * U}` : '',
    `\\alpha&HFF&\\t(${start},${start + 120},\\alpha&H00&${shadow ? '\\4a&H90&' : ''})`,
    whole`\\t(${click - 60},${click},${scale(85)})\\t(${click},${click + 90},${scale(100)})`,
    whole`\\t(${click + 260},${click + 460},\\alpha&HFF&)`,
  ];
  k.shape(...to, k.cursor(size * U), {
    color: WHITE,
    move: [...from, ...to, start, Math.round(click - 80)],
    tags: tags.join(''),
  });
}

interface Label {
  text: string;
  px: number;
}

interface FollowButton {
  right: number;
  cy: number;
  w: number;
  h: number;
  radius: number;
  /** Time at which the button pops in. */
  delay: number;
  font: InfoTextOptions['font'];
  fill: string;
  label: Label & { color: string };
  pressedLabel: Label;
  /**
   * Start of the cursor, in units from the middle of the button's right edge, and the place of the click as a share of
   * the width.
   */
  cursorFrom: Pair;
  clickShare: number;
}

/** The button pops in, is clicked and turns grey. Returns the time of the click. */
export function followButton(k: MotionKit, button: FollowButton): number {
  const { right, cy, w, h, delay, font, label, pressedLabel, cursorFrom } = button;
  const { light } = infoLook(k);
  const { click, before, after, shrink } = pressOf(k, 1200);
  const [cx, path] = [right - w / 2, k.rrect(w, h, button.radius)];
  const pop = NO_FADE + org(cx, cy) + popIn(k, delay);
  k.shape(cx, cy, path, { ...before, an: 5, color: button.fill, tags: pop + shrink });
  infoText(k, cx, cy, label.text, label.px, {
    ...before,
    an: 5,
    font,
    color: label.color,
    delay: delay + 20,
    tags: pop,
  });
  const pressed = { ...after, an: 5, tags: org(cx, cy) + overshoot(k, 0, [94, 102], [160, 260]) };
  k.shape(cx, cy, path, { ...pressed, color: light ? '#e8eaee' : '#30333b' });
  infoText(k, cx, cy, pressedLabel.text, pressedLabel.px, { ...pressed, font, color: light ? INK : WHITE });
  cursor(k, {
    size: 54,
    from: [right + cursorFrom[0] * k.U, cy + cursorFrom[1] * k.U],
    to: [right - w + button.clickShare * w, cy + 0.2 * h],
    start: 500,
    click,
  });
  k.entered(click + 260);
  return click;
}
