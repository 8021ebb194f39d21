/**
 * Entry of the motion engine. It converts a motion layer to subtitle events, which film and stage draw in the same way.
 */

import { styleLine } from '#ass/ass-lines.ts';
import { clamp } from '#shared/numbers.ts';
import { CENTERED_TEMPLATES, MOTION_TEMPLATES, WHOLE } from './catalogue.ts';
import * as data from './data/motion-data.ts';
import * as fun from './fun/motion-fun.ts';
import * as info from './info/motion-info.ts';
import {
  BOX_STYLE,
  createMotionKit,
  type MotionKit,
  type MotionOptions,
  type MotionSpec,
  TEXT_STYLE,
} from './kit/motion-kit.ts';
import { spanOfEvents } from './kit/read-events.ts';
import * as scene from './scene/motion-scene.ts';
import * as sets from './sets/motion-themes.ts';

interface Drawer {
  draws(template: string): boolean;
  draw(template: string, kit: MotionKit): unknown;
}

/** These drawers fit a drawing to the space around its anchor. Near an edge, the anchor is therefore moved. */
const PUSH_IN_DRAWERS: readonly Drawer[] = [fun, info, data, scene];
const MORE_DRAWERS: readonly Drawer[] = [...PUSH_IN_DRAWERS, sets];

/** Largest share of a layer's time that its entrance may take. A longer one plays faster, so that nothing is missing. */
const MAX_ENTRANCE = 0.8;

/** Distance in units that a moved drawing keeps from the frame's sides. */
const PUSH_EDGE = 40;

export interface MotionEvents {
  styles: string[];
  /** In drawing order. */
  events: string[];
  /** Seconds until the motion has completely appeared. Absent for a layer that was refused. */
  settle?: number;
}

/** Returns the x of the anchor at which the drawing keeps its size and stays inside the frame. */
function pushedX(drawer: Drawer, template: string, layer: MotionSpec, options: MotionOptions): number {
  const { kit } = createMotionKit(layer, options);
  if (!PUSH_IN_DRAWERS.includes(drawer) || WHOLE.includes(template)) return kit.X;
  const edge = PUSH_EDGE * kit.U;
  const roomiest = CENTERED_TEMPLATES.includes(template) ? kit.W / 2 : edge;
  drawer.draw(template, { ...kit, X: roomiest });
  const reach = spanOfEvents(kit.events, kit.widthOf);
  if (!reach) return kit.X;
  const lo = edge - (reach[0] - roomiest);
  const hi = kit.W - edge - (reach[1] - roomiest);
  return lo <= hi ? clamp(kit.X, lo, hi) : kit.X;
}

function motionStyles(font: string, U: number): string[] {
  const plain = {
    font,
    size: Math.round(44 * U),
    primary: '&H00FFFFFF',
    outlineColour: '&H00000000',
    backColour: '&H00000000',
    alignment: 7,
  };
  return [
    styleLine({ ...plain, name: TEXT_STYLE }),
    styleLine({ ...plain, name: BOX_STYLE, borderStyle: 3, outline: 12 }),
  ];
}

export function motionEvents(layer: MotionSpec, options: MotionOptions): MotionEvents {
  const template = MOTION_TEMPLATES.find((id) => id === layer.template);
  const drawer = MORE_DRAWERS.find((each) => template && each.draws(template));
  const seconds = Number(layer.to) - Number(layer.from);
  if (
    !template ||
    !drawer ||
    !Number.isFinite(seconds) ||
    seconds <= 0 ||
    typeof options.formatTime !== 'function'
  ) {
    return { styles: [], events: [] };
  }
  const { family = 'Pretendard' } = options;
  const X = pushedX(drawer, template, layer, options);
  function drawAt(pace: number) {
    const { kit, settleMs } = createMotionKit(layer, options, pace);
    drawer!.draw(template!, { ...kit, X });
    return { styles: motionStyles(family, kit.U), events: kit.events, settle: settleMs() / 1000 / pace };
  }
  const motion = drawAt(1);
  const pace = motion.settle / (MAX_ENTRANCE * seconds);
  return pace > 1 ? drawAt(pace) : motion;
}
