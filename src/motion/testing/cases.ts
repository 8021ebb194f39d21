/** Lists the layers for checks and contact sheets: every template in the picker, with several kinds of input. */

import { documentText, layoutResLines } from '#ass/ass-lines.ts';
import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { MAX_MOTION_LINES, MOTION_GROUPS, motionLineLimit } from '../catalogue.ts';
import { motionDefaultPlace } from '../default-place.ts';
import type { MotionOptions, MotionSpec } from '../kit/motion-kit.ts';
import { times } from '../kit/paths.ts';
import { motionEvents } from '../motion-graphics.ts';
import { ROWS_BY_DRAWER } from '../rows.ts';

export const FRAMES = {
  '9:16': { x: 1080, y: 1920 },
  '1:1': { x: 1080, y: 1080 },
  '16:9': { x: 1920, y: 1080 },
};

/** Fields that change how a template is drawn. */
const VARIANTS: Record<string, Record<string, MotionSpec>> = {
  comment: { instagram: { look: 'instagram' }, tiktok: { look: 'tiktok' }, masked: { masked: true } },
  'nt-tail': { down: { tail: 'down' } },
};

interface MotionCase {
  /** Drawer, group, id and variant, separated by spaces. Cases are selected by this text. */
  name: string;
  id: string;
  layer: MotionSpec;
}

export const CASES: MotionCase[] = Object.entries(ROWS_BY_DRAWER).flatMap(([drawer, rows]) =>
  rows.flatMap(({ id }) => {
    const [group] = Object.entries(MOTION_GROUPS).find(([, ids]) => ids.includes(id)) ?? [];
    return Object.entries({ '': {}, ...VARIANTS[id] }).map(([variant, fields]) => ({
      name: `drawer:${drawer} group:${group} ${id} ${variant}`.trim(),
      id,
      layer: { template: id, from: 0, to: 6, ...motionDefaultPlace(id), ...fields },
    }));
  }),
);

const WORDS =
  '오늘은 정말 중요한 이야기를 여러분께 빠짐없이 전해 드리려고 아침부터 열심히 준비했습니다'.split(' ');

/** Contains letters and symbols that are much wider than most. */
const WIDE = ['MOMENT OF WOW', '❤️‍🔥🔥🔥', 'Homemade Waffle', '최대 50%…', 'BMW M4 MAX', '★★ WWDC'];

/** Returns as many different lines as the template accepts, up to six long ones, and an equally long small heading. */
function fullText(id: string, blank: string, ending = (_line: number) => ''): MotionSpec {
  const lines = times(MAX_MOTION_LINES, (line) => {
    const words = times(60, (word) => WORDS[(line + word) % WORDS.length]).join(blank);
    return words.slice(0, motionLineLimit(id) - ending(line).length) + ending(line);
  });
  return { lines, kicker: lines.at(-1) };
}

export const INPUTS = {
  samples: () => ({}),
  letter: () => ({ lines: ['가'] }),
  words: (id) => fullText(id, ' '),
  unbroken: (id) => fullText(id, ''),
  wide: () => ({ lines: WIDE, kicker: WIDE[1] }),
  numbers: (id) => fullText(id, ' ', (line) => ` ${[1284500, 920300, 45, 610000, 78200, 333000][line]}`),
} satisfies Record<string, (id: string) => MotionSpec>;

export function drawn(
  layer: MotionSpec,
  frame: PlayRes = FRAMES['9:16'],
  measure?: MotionOptions['measure'],
) {
  const options = { playResX: frame.x, playResY: frame.y, formatTime: formatAssTime, escapeAssText, measure };
  const { styles, events, settle = 0 } = motionEvents(layer, options);
  return { styles, events, settle };
}

export function documentOf(
  frame: PlayRes,
  { styles, events }: { styles: string[]; events: string[] },
): string {
  return documentText(frame, { info: ['WrapStyle: 2', ...layoutResLines(frame)], styles, events });
}

/** Seconds into a layer, computed from the length of its entrance and its own. */
export const MOMENTS = {
  entering: (settle) => settle * 0.4,
  settled: (settle, seconds) => Math.min(settle + 0.06, seconds - 0.3),
  leaving: (_, seconds) => seconds - 0.12,
} satisfies Record<string, (settle: number, seconds: number) => number>;

/** Shot n of a reel shows its moment at (n + 1) times these seconds. */
export const REEL_STEP = 20;

/** Puts many layers on one time line, so that a single run of a renderer draws them all. */
export function reel(
  shots: readonly { layer: MotionSpec; moment?: keyof typeof MOMENTS }[],
  frame: PlayRes,
  measure?: MotionOptions['measure'],
) {
  const parts = shots.map(({ layer, moment = 'settled' }, index) => {
    const seconds = Number(layer.to);
    const from = (index + 1) * REEL_STEP - MOMENTS[moment](drawn(layer, frame, measure).settle, seconds);
    return drawn({ ...layer, from, to: from + seconds }, frame, measure);
  });
  return { styles: parts[0]?.styles ?? [], events: parts.flatMap(({ events }) => events) };
}
