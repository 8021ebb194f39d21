/** Connects the scenes: with frames that several photo scenes share, and with transitions and their lights. */
import { cornerNode, leakNode, matNode } from '../decor/ornaments.ts';
import { boxNode, joined, r1, r3, still, tween } from '../kit/board.ts';
import { enterSecondsOf } from '../kit/scene-context.ts';
import type { StageScene } from '../plan/stage-plan.ts';
import { trackValue } from '../runtime/tween-values.ts';
import { allNodes, type Drawing, LEVELS, type NodeSpec } from '../stage-nodes.ts';
import { type Film, hasMedia } from './film.ts';
import type { SceneBox } from './scene-box.ts';
import { roleOf, transitionTweens } from './transitions.ts';

/** The scenes from `first` to the one before `end`. Their photos change inside one frame that doesn't move. */
export interface Sequence {
  first: number;
  end: number;
  nodes: NodeSpec[];
  /** Keys of the nodes that enter and leave with the sequence: its frame, and name plates that stay until the close. */
  keys: string[];
}

const LIGHT =
  'radial-gradient(50% 50% at 50% 50%, rgba(255, 240, 214, 0.9) 0%, rgba(255, 214, 160, 0.45) 34%, rgba(255, 190, 120, 0) 72%)';

export function sequencesOf(film: Film, boxes: SceneBox[]): Sequence[] {
  const plateKeys = film.plates.flatMap((plate, index) => (plate.seconds > 0 ? [] : [`fx-plate${index}`]));
  return boxes.flatMap(({ sharesFrame }, first) => {
    if (!sharesFrame || boxes[first - 1]?.sharesFrame) return [];
    let end = first;
    while (boxes[end]?.sharesFrame) end += 1;
    const nodes = [matNode(`mat${first}`, film), cornerNode(`mat${first}-corners`, film)].filter(
      (node) => node !== null,
    );
    return [{ first, end, nodes, keys: [...nodes.map(({ key }) => key), ...plateKeys] }];
  });
}

function layerKeys({ nodes }: SceneBox): string[] {
  const [own, ...inner] = allNodes(nodes).map(({ key }) => key);
  return [own!, ...inner.filter((key) => roleOf(key) !== 'layer')];
}

/**
 * Returns when the scene's text is a quarter visible. A photo may stay until then. Texts must leave as soon as the new
 * ones begin to appear.
 */
function cutTime({ scene, tweens }: SceneBox, last: StageScene): number {
  const enough = hasMedia(last) ? 0.25 : 0;
  const moments = tweens
    .filter(({ prop, from, to }) => prop === 'opacity' && from === 0 && to >= 0.25)
    .map((fade) => {
      for (let step = 0; step / 120 <= fade.dur; step++) {
        if (trackValue([fade], fade.at + step / 120) >= enough) return fade.at + step / 120;
      }
      return fade.at + fade.dur;
    });
  return moments.length > 0 ? r3(Math.min(...moments)) : scene.start;
}

function passingLight({ board }: Film, place: number): NodeSpec {
  const [w, h] = [r1(board.width * 0.6), r1(board.height * 1.4)];
  const style = { zIndex: LEVELS.passingLight, opacity: 0, mixBlendMode: 'screen', background: LIGHT };
  return boxNode(`lp${place}-light`, { x: (board.width - w) / 2, y: (board.height - h) / 2, w, h }, style);
}

function leak(film: Film, place: number, start: number, seconds: number): Drawing {
  const node = leakNode(`lk${place}-leak`, film, film.seed * 17 + place);
  const tweens = [
    tween(node.key, 'opacity', [0, 0.32], start, seconds * 0.5),
    tween(node.key, 'opacity', [0.32, 0], start + seconds * 0.5, seconds * 0.8),
  ];
  return { nodes: [node], tweens };
}

const kindOf = (scene: StageScene) => (hasMedia(scene) ? 'media' : scene.part);

/** Returns the transition into the scene at `place`. */
export function linkInto(film: Film, boxes: SceneBox[], sequences: Sequence[], place: number): Drawing {
  const [last, box] = [boxes[place - 1]!, boxes[place]!];
  const { scene } = box;
  const { theme } = film;
  const seconds = enterSecondsOf(scene);
  const light = scene.enter === 'light-pass' ? passingLight(film, place) : null;
  const outKeys = [...layerKeys(last), ...(sequences.find(({ end }) => end === place)?.keys ?? [])];
  const inKeys = [...layerKeys(box), ...(sequences.find(({ first }) => first === place)?.keys ?? [])];
  if (light) inKeys.push(light.key);

  const photosDissolve = scene.enter === 'dissolve' && hasMedia(scene) && hasMedia(last.scene);
  const swap = scene.enter !== 'beat-cut' && kindOf(scene) !== kindOf(last.scene);
  const textIn = !hasMedia(scene) && !(swap && scene.part === 'chapter');
  const tweens = transitionTweens(scene.enter, outKeys, inKeys, scene.start, seconds, theme, {
    quickOut: last.scene.part === 'chapter',
    textIn,
    lightTravel: light ? r1((film.board.width + Number(light.style.width)) / 2) : 0,
    swap,
    dip: photosDissolve && theme.feel === 'calm',
    cutAt: swap && textIn ? cutTime(box, last.scene) : undefined,
  });
  const leaks = photosDissolve && theme.decor?.ornaments?.leak && seconds >= 0.35;
  return joined(light && still(light), leaks ? leak(film, place, scene.start, seconds) : null, {
    nodes: [],
    tweens,
  });
}
