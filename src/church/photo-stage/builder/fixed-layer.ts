/** Draws the header, the page counter and the name plates. They never move when scenes change, but only fade. */
import {
  boardOf,
  fadeIn,
  fadeOut,
  framedWindow,
  grouped,
  joined,
  MARGIN,
  r3,
  ruleNode,
  still,
  windowBox,
} from '../kit/board.ts';
import { enterSecondsOf, isWritten } from '../kit/scene-context.ts';
import { ON_PHOTO } from '../kit/scrims.ts';
import { textBlock } from '../kit/text-block.ts';
import { MEDIA_PARTS, PARTS } from '../parts/parts.ts';
import type { StageAspect, StageText, ThemeTokens } from '../plan/stage-plan.ts';
import { type Drawing, LEVELS } from '../stage-nodes.ts';
import { type Film, partContext } from './film.ts';
import type { Sequence } from './links.ts';

export const HEADER = { leftShare: 0.62, tracking: 0.06, height: 56 };

export function headerPlace(theme: ThemeTokens, aspect: StageAspect, hasPlates: boolean) {
  const across = { x: MARGIN, w: boardOf(aspect).width - 2 * MARGIN };
  if (!framedWindow(theme, aspect)) return { ...across, y: 64 };
  const frame = windowBox(theme, aspect);
  const { x, w } = hasPlates ? across : frame;
  return { x, w, y: Math.max(36, frame.y - 112) };
}

const closeAtOf = ({ scenes, total }: Film) => scenes.find(({ part }) => part === 'close')?.start ?? total;

/** The header appears after the name plates have gone, so that they never show together. */
function header(film: Film, fixed: StageText[]): Drawing | null {
  const { theme, plates, isFramed } = film;
  const head = fixed.filter(isWritten).slice(0, 2);
  const firstOfBody = film.scenes.find(({ part }) => !part.startsWith('open-') && part !== 'close');
  if (head.length === 0 || !firstOfBody || !plates.every(({ seconds }) => seconds > 0)) return null;

  const { x, y, w } = headerPlace(theme, film.aspect, plates.length > 0);
  const ink = isFramed ? { color: film.palette.ink } : ON_PHOTO;
  const look = { ...ink, x, y, theme, role: 'micro' as const, opacity: 0.8, tracking: HEADER.tracking };
  const texts = head.map(({ key, text }, index) => {
    const side = index === 0 ? { width: w * HEADER.leftShare } : { width: w, align: 'right' as const };
    return textBlock({ ...look, ...side, key: `fx-head-${index}`, text, textKey: key });
  });
  const rule = isFramed ? still(ruleNode('fx-head-rule', x, y + 54, w, ink.color, 0.16)) : null;

  const [cue, cueSeconds] =
    plates.length > 0
      ? [Math.max(...plates.map(({ start, seconds }) => start + seconds)), 1.2]
      : [firstOfBody.start, enterSecondsOf(firstOfBody)];
  const { nodes } = grouped('fx-head', film.board, joined(...texts, rule), { opacity: 0 });
  const tweens = [fadeIn('fx-head', cue, Math.max(0.3, cueSeconds * 0.5))];
  if (closeAtOf(film) < film.total) tweens.push(fadeOut('fx-head', closeAtOf(film), 0.5));
  return { nodes, tweens };
}

/** Draws counters such as "03 / 20". The number changes in the middle of a transition. */
function pageCounters(film: Film): Drawing[] {
  const { theme, scenes, board } = film;
  if (!film.isFramed || theme.feel === 'calm') return [];
  const frame = windowBox(theme, film.aspect);
  const counted = [...scenes.entries()].filter(([, { part }]) => MEDIA_PARTS.includes(part));
  return counted.map(([place, scene], index) => {
    const key = `fx-n${index}`;
    const number = textBlock({
      key: `${key}-t`,
      text: [index + 1, counted.length].map((count) => String(count).padStart(2, '0')).join(' / '),
      role: 'micro',
      unit: 'line',
      use: 'num',
      theme,
      x: frame.x,
      y: Math.min(board.height - 80, frame.y + frame.h + 40),
      width: frame.w,
      align: 'right',
      color: film.palette.ink,
      opacity: 0.7,
      tracking: 0.08,
    });
    const [delay, fade] = place === 0 ? [0, 0] : [Math.max(0.2, enterSecondsOf(scene) * 0.5), 0.3];
    const tweens = [fadeIn(key, scene.start + delay, fade)];
    const next = scenes[place + 1];
    if (next) tweens.push(fadeOut(key, next.start + Math.max(0, enterSecondsOf(next) * 0.5 - 0.25), 0.25));
    return grouped(key, board, { nodes: number.nodes, tweens }, { opacity: 0 });
  });
}

function namePlates(film: Film, sequences: Sequence[]): Drawing[] {
  const closeAt = closeAtOf(film);
  const sequencesFade = sequences.some(
    ({ keys, first, end }) => keys.length > 0 && (first > 0 || end < film.scenes.length),
  );
  return film.plates.map((scene, index) => {
    const key = `fx-plate${index}`;
    const isTimed = scene.seconds > 0;
    const until = isTimed ? r3(scene.start + scene.seconds) : closeAt;
    const seed = film.seed + 97 + index;
    const plate = PARTS['name-plate'](partContext(film, { scene, key: `${key}-p`, seed, until }));

    const comesLater = isTimed && scene.start > 0;
    if (comesLater) plate.tweens.push(fadeIn(key, scene.start, Math.max(0.3, enterSecondsOf(scene) || 0.8)));
    if (until < closeAt) plate.tweens.push(fadeOut(key, until, 0.8));
    else if (!sequencesFade && closeAt < film.total) plate.tweens.push(fadeOut(key, closeAt, 0.6));
    return grouped(key, film.board, plate, comesLater ? { opacity: 0 } : {});
  });
}

export function fixedLayer(film: Film, fixed: StageText[], sequences: Sequence[]): Drawing {
  const inside = joined(header(film, fixed), ...pageCounters(film), ...namePlates(film, sequences));
  const layer = grouped('fx', film.board, inside, { zIndex: LEVELS.fixed });
  layer.nodes[0]!.cls = 'fixed';
  return layer;
}
