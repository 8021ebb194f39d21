/**
 * Builds one scene with everything that enters and leaves with it: its content, its ornaments and possibly its own
 * frame.
 */
import { seededRandom } from '#layers/effects/seeded-random.ts';
import { roundTo } from '#shared/numbers.ts';
import type { DecorSetting } from '../decor/decor-files.ts';
import { cornerNode, matNode, ornamentNodes } from '../decor/ornaments.ts';
import { boxNode, r1, r3, tween, wholeOf, withWindow } from '../kit/board.ts';
import { leadingOf, sizeOf } from '../kit/text-block.ts';
import { PARTS } from '../parts/parts.ts';
import type { Rect, StageScene } from '../plan/stage-plan.ts';
import { allNodes, type Drawing, LEVELS, type NodeSpec } from '../stage-nodes.ts';
import { type Film, hasMedia, partContext } from './film.ts';
import { overlapOf, roleOf } from './transitions.ts';

export interface SceneBox extends Drawing {
  scene: StageScene;
  /** True when the photos lie in a frame that several scenes share. */
  sharesFrame: boolean;
}

/**
 * Returns the photo window, or the smaller frame of a single print. Returns null when scenes have no frames of their
 * own.
 */
function ownFrameOf({ theme, aspect, isFramed }: Film, scene: StageScene): Rect | null {
  if (!(theme.decor?.tilt || theme.decor?.ownFrame) || !isFramed || !hasMedia(scene)) return null;
  const window = theme.frameRect[aspect];
  const { rect } = scene.media[0]!;
  const isSmaller = rect.w < window.w - 0.001 || rect.h < window.h - 0.001;
  return scene.media.length === 1 && isSmaller ? rect : window;
}

/** Returns the ribbon's top: below the last line of the closing date, or below the rule. */
function ribbonTop({ theme }: Film, key: string, nodes: NodeSpec[]): number | null {
  const [date, rule] = ['date', 'rule'].map((name) => nodes.find((node) => node.key === `${key}-${name}`));
  if (!date) return rule ? r1(Number(rule.style.top) + 48) : null;
  const lines = 1.5 + (date.children!.length - 1) * leadingOf('small');
  return r1(Number(date.style.top) + sizeOf(theme, 'small') * lines + 48);
}

/** Tilts the frame, the photos and the tapes of a scene together. Texts stay upright. */
function inOwnFrame(film: Film, setting: DecorSetting, place: number, nodes: NodeSpec[]): NodeSpec[] {
  const key = `s${place}`;
  const random = seededRandom((film.seed * 13 + place) ^ 0x7117);
  const angle = roundTo((random() < 0.5 ? -1 : 1) * (0.3 + 1.2 * random()), 2);
  const { x, y, w, h } = setting.theme.frameRect[film.aspect];
  const centre = [(x + w / 2) * film.board.width, (y + h / 2) * film.board.height];
  const tilt = {
    transform: `rotate(${angle}deg)`,
    transformOrigin: centre.map((each) => `${r1(each)}px`).join(' '),
  };

  const mat = matNode(`${key}-mat`, setting);
  if (mat) mat.style.zIndex = 0;
  const isText = (node: NodeSpec) => roleOf(node.key) === 'text';
  const block = [mat, ...nodes.filter((node) => !isText(node)), cornerNode(`${key}-corners`, setting)];
  const style = film.theme.decor.tilt ? tilt : {};
  return [
    boxNode(
      `${key}-tilt`,
      wholeOf(film.board),
      style,
      block.filter((node) => node !== null),
    ),
    ...nodes.filter(isText),
  ];
}

export function sceneBox(film: Film, place: number): SceneBox {
  const [scene, next] = [film.scenes[place]!, film.scenes[place + 1]];
  const key = `s${place}`;
  const until = next ? r3(next.start + overlapOf(next.enter, next.enterSeconds)) : film.total;
  const part = PARTS[scene.part](partContext(film, { scene, key, seed: film.seed + place, until }));

  const ownFrame = ownFrameOf(film, scene);
  const setting = ownFrame ? { ...film, theme: withWindow(film.theme, film.aspect, ownFrame) } : film;
  const card = part.nodes.find((node) => node.key === `${key}-card`);
  const ornaments = ornamentNodes(setting, {
    scene,
    key,
    seed: film.seed * 31 + place,
    card: card ? { w: Number(card.style.width), h: Number(card.style.height), note: part.note } : null,
    closeY: scene.part === 'close' ? ribbonTop(film, key, allNodes(part.nodes)) : null,
  });
  card?.children?.push(...ornaments.card);
  const nodes = [...part.nodes, ...ornaments.nodes];

  const tweens = [...part.tweens];
  // The ribbon waits until the closing words are visible, because it would otherwise cover faces on the last photo.
  const ribbon = ornaments.nodes.find((node) => node.key === `${key}-orn-ribbon`);
  if (ribbon)
    tweens.push(tween(ribbon.key, 'opacity', [0, Number(ribbon.style.opacity)], scene.start + 0.5, 0.5));
  if (scene.start > 0) tweens.push(tween(key, 'visible', [0, 1], scene.start, 0, 'linear'));
  if (until < film.total) tweens.push(tween(key, 'visible', [1, 0], until, 0, 'linear'));
  const style = {
    zIndex: Math.min(LEVELS.lastScene, LEVELS.firstScene + place),
    visibility: scene.start > 0 ? 'hidden' : undefined,
  };
  const box = boxNode(
    key,
    wholeOf(film.board),
    style,
    ownFrame ? inOwnFrame(film, setting, place, nodes) : nodes,
  );
  const sharesFrame = hasMedia(scene) && scene.part !== 'bleed' && !ownFrame;
  return { nodes: [{ ...box, cls: 'scene' }], tweens, scene, sharesFrame };
}
