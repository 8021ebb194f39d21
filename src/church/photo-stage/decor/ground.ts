/** Draws the decoration of the whole film: paper, candles, floating lights and the dark edges. */
import { type Random, seededRandom } from '#layers/effects/seeded-random.ts';
import { clamp, finiteNumber } from '#shared/numbers.ts';
import {
  boardOf,
  boxNode,
  grouped,
  hasDarkPaper,
  joined,
  r1,
  r3,
  still,
  tween,
  wholeOf,
} from '../kit/board.ts';
import { type Drawing, LEVELS, type NodeSpec, type Tween } from '../stage-nodes.ts';
import { type DecorSetting, decorPicture } from './decor-files.ts';

/** From the time `at`, the film shows a scene with only text, or no longer does. */
interface TextToggle {
  at: number;
  show: boolean;
}

const LIGHTS = 7;
const GLOW =
  'radial-gradient(circle, rgba(255, 214, 160, 0.9) 0%, rgba(255, 214, 160, 0.45) 38%, rgba(255, 214, 160, 0) 70%)';
const VIGNETTE = 'radial-gradient(75% 70% at 50% 48%, rgba(0, 0, 0, 0) 55%, rgba(0, 0, 0, 1) 100%)';

const tagOf = ({ aspect }: DecorSetting) => aspect.replace(':', 'x');

/** An opacity that alternates between two values until the film ends. */
function breathing(
  key: string,
  [high, low]: [number, number],
  start: number,
  total: number,
  nextLength: () => number,
) {
  const tweens: Tween[] = [];
  for (let at = start; at < total; at = r3(at + tweens.at(-1)!.dur)) {
    tweens.push(tween(key, 'opacity', tweens.length % 2 === 0 ? [high, low] : [low, high], at, nextLength()));
  }
  return tweens;
}

function paper(setting: DecorSetting): NodeSpec {
  const { theme, palette, base } = setting;
  const whole = wholeOf(boardOf(setting.aspect));
  const node = boxNode('decor-paper', whole, { zIndex: LEVELS.paper, background: palette.paper });
  const grain = theme.decor?.grain;
  if (grain !== 'paper-cream' && grain !== 'paper-dark') return node;
  const isDark = hasDarkPaper(palette);
  const style = {
    mixBlendMode: isDark ? 'luminosity' : 'multiply',
    opacity: isDark || grain === 'paper-cream' ? 0.55 : 0.12,
  };
  const file = `${isDark ? 'paper-dark' : grain}-${tagOf(setting)}.jpg`;
  return { ...node, children: [decorPicture('decor-grain', base, file, whole, style)] };
}

/** Candles show only behind scenes of text, because below photos the strip would look pasted on. */
function candles(setting: DecorSetting, random: Random, total: number, toggles: TextToggle[]): Drawing {
  const board = boardOf(setting.aspect);
  const picture = decorPicture(
    'decor-candles-img',
    setting.base,
    `candles-${tagOf(setting)}.webp`,
    wholeOf(board),
  );
  const changes = toggles
    .filter(({ show }, index) => index > 0 && show !== toggles[index - 1]!.show)
    .map(({ at, show }) => tween('decor-candles', 'opacity', show ? [0, 1] : [1, 0], at, 0.8));
  const flicker = breathing(picture.key, [1, 0.84], 0, total, () => 1.3 + 0.8 * random());
  const style = { zIndex: LEVELS.lights, opacity: toggles[0]?.show === false ? 0 : 1 };
  return grouped('decor-candles', board, { nodes: [picture], tweens: [...changes, ...flicker] }, style);
}

function floatingLight(
  { theme, aspect }: DecorSetting,
  random: Random,
  total: number,
  index: number,
): Drawing {
  const { width, height } = boardOf(aspect);
  const key = `decor-bokeh-${index}`;
  const size = r1((aspect === '16:9' ? 140 : 120) + 220 * random());
  const x = random() * (width - size);
  const y = (index % 2 === 1 ? 0.55 : 0.05) * height + random() * 0.38 * height;
  const peak = r3(theme.decor.light === 'candle' ? 0.16 + 0.08 * random() : 0.34 + 0.12 * random());
  const drift = tween(key, 'y', [0, r1(-(24 + 36 * random()))], 0, total, 'linear');
  const breath = breathing(
    key,
    [peak, r3(peak * 0.55)],
    r3(1.5 * random()),
    total,
    () => 2.4 + 1.6 * random(),
  );
  const style = {
    borderRadius: '50%',
    zIndex: LEVELS.lights,
    opacity: peak,
    mixBlendMode: 'screen',
    background: GLOW,
  };
  return { nodes: [boxNode(key, { x, y, w: size, h: size }, style)], tweens: [drift, ...breath] };
}

export function decorNodes(
  setting: DecorSetting,
  seed: number,
  total: number,
  textToggles: TextToggle[],
): Drawing {
  const random = seededRandom(seed ^ 0x5eed);
  const { light, vignette } = setting.theme.decor ?? {};
  const band = light === 'candle' ? candles(setting, random, total, textToggles) : null;
  const count = hasDarkPaper(setting.palette) && (light === 'candle' || light === 'bokeh') ? LIGHTS : 0;
  const lights = Array.from({ length: count }, (_, index) => floatingLight(setting, random, total, index));
  const edges = boxNode('decor-vignette', wholeOf(boardOf(setting.aspect)), {
    zIndex: LEVELS.vignette,
    opacity: r3(clamp(finiteNumber(vignette) ?? 0, 0, 0.25)),
    background: VIGNETTE,
  });
  return joined(still(paper(setting)), band, ...lights, still(edges));
}
