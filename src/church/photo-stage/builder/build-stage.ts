/**
 * Turns a plan into data that describes the whole film, without needing a page. Throws errors with a word and a detail,
 * such as "part:wipe".
 */
import { DEFAULT_DECOR_BASE } from '../decor/decor-files.ts';
import { decorNodes } from '../decor/ground.ts';
import { boxNode, fadeIn, joined, still, tween, wholeOf } from '../kit/board.ts';
import type { StageAssets, StagePlan } from '../plan/stage-plan.ts';
import { familyIn, fontFileOf } from '../stage-fonts.ts';
import { allNodes, type BuiltStage, type Drawing, LEVELS, type NodeSpec } from '../stage-nodes.ts';
import { type Film, filmOf, hasMedia } from './film.ts';
import { fixedLayer } from './fixed-layer.ts';
import { linkInto, sequencesOf } from './links.ts';
import { sceneBox } from './scene-box.ts';

/** The paper gets brighter at the start. The title above it is sharp from the first frame. */
function openDim({ scenes: [first], board, palette }: Film): Drawing | null {
  if (!first || first.start > 0 || !first.part.startsWith('open-')) return null;
  const style = { zIndex: LEVELS.openDim, background: palette.ink, opacity: 0.22 };
  return {
    nodes: [boxNode('open-dim', wholeOf(board), style)],
    tweens: [tween('open-dim', 'opacity', [0.22, 0], 0, 0.8)],
  };
}

/** The film darkens for two seconds and ends with 0.4 s of black, so that its last frame is never half dark. */
function endDim({ board, total }: Film): Drawing {
  const node = boxNode('end-dim', wholeOf(board), {
    zIndex: LEVELS.endDim,
    background: '#000000',
    opacity: 0,
  });
  return { nodes: [node], tweens: [fadeIn(node.key, Math.max(0, total - 2.4), Math.min(2, total))] };
}

function fontsOf(nodes: NodeSpec[]): string[] {
  const families = new Set(
    allNodes(nodes).flatMap(({ style }) => (style.fontFamily ? familyIn(style.fontFamily) : [])),
  );
  for (const family of families) fontFileOf(family);
  return [...families].sort();
}

export function buildStage(
  plan: StagePlan,
  assets: StageAssets,
  { decorBase = DEFAULT_DECOR_BASE } = {},
): BuiltStage {
  const film = filmOf(plan, assets, decorBase);
  const textToggles = film.scenes.map((scene) => ({ at: scene.start, show: !hasMedia(scene) }));
  const decor = decorNodes(film, film.seed, film.total, textToggles);
  const boxes = film.scenes.map((_, place) => sceneBox(film, place));
  const sequences = sequencesOf(film, boxes);
  const { nodes, tweens } = joined(
    decor,
    openDim(film),
    ...boxes,
    ...sequences.map((sequence) => still(...sequence.nodes)),
    ...boxes.slice(1).map((_, index) => linkInto(film, boxes, sequences, index + 1)),
    fixedLayer(film, plan.fixed ?? [], sequences),
    endDim(film),
  );
  return { nodes, tweens, board: film.board, duration: film.total, fonts: fontsOf(nodes) };
}
