/** Draws the picture of a reel without cuts. Every scene shows one picture or video from start to end. */
import type { ReelPlan } from '#shared/scratch/bake.ts';
import { onlyView } from '../cuts/views.ts';
import { CENTRED, progressOf, type ZoomExpr } from '../moves/move-expr.ts';
import { REEL, round3, sceneFrames } from '../reel-plan.ts';
import { isVideoKind, type ReelScene, showsPicture } from '../reel-scene.ts';
import { kindPictureGraph } from './kind-motions.ts';
import { type Chain, concatOf, fitFilter, type ReelGraph, through, zoompan } from './reel-graph.ts';
import { drawWord } from './word-card.ts';

/** Movements by a scene's `motion` number. All but the first are for a picture that is shown again. */
const PLAIN_MOTIONS: readonly ((time: string) => ZoomExpr)[] = [
  (time) => ({ ...CENTRED, z: `1+${round3(REEL.zoomTo - 1)}*${time}` }),
  (time) => ({ ...CENTRED, z: `1.12-0.08*${time}`, y: '(ih-ih/zoom)*0.3' }),
  (time) => ({ ...CENTRED, z: '1.15', x: `(iw-iw/zoom)*${time}` }),
  (time) => ({ ...CENTRED, z: `1.08+0.08*${time}`, y: '(ih-ih/zoom)*0.75' }),
  (time) => ({ z: '1.15', x: `(iw-iw/zoom)*(1-${time})`, y: '(ih-ih/zoom)*0.4' }),
];

export const plainMotion = (frames: number, motion = 0): ZoomExpr =>
  (PLAIN_MOTIONS[motion] ?? PLAIN_MOTIONS[0]!)(progressOf(frames));

/** Returns the part of a video from its start that the scene can show. */
export function wholeClip({ clip = { start: 0, end: Infinity }, focus }: ReelScene, frames: number) {
  return { start: clip.start, length: Math.min(frames / REEL.fps, clip.end - clip.start), focus };
}

export const cardPicture = (graph: ReelGraph, card: Pick<ReelScene, 'color' | 'word' | 'fontPath'>): Chain =>
  through(graph.plane(card.color, REEL), ...drawWord(card.word, card.fontPath || graph.fontPath));

function sceneChain(graph: ReelGraph, scene: ReelScene, index: number, frames: number): Chain {
  if (showsPicture(scene)) {
    const { photoKind, fill, motion } = scene;
    if (photoKind) return kindPictureGraph(graph, { ...scene, photoKind }, index, frames);
    const { path, fit, alignY, crop } = onlyView(scene).place;
    const picture = graph.still(path, fitFilter(fit, fill, alignY, crop));
    return through(picture, zoompan(plainMotion(frames, motion), frames));
  }
  const { kind, path } = scene;
  return isVideoKind(kind) && path
    ? graph.video({ path, clip: wholeClip(scene, frames) })
    : cardPicture(graph, scene);
}

export function plainReel(graph: ReelGraph, plan: ReelPlan, scenes: readonly ReelScene[]): Chain {
  return concatOf(
    scenes.map((scene, index) => {
      const frames = sceneFrames(plan.scenes[index]!);
      return graph.exactly(sceneChain(graph, scene, index, frames), frames);
    }),
  );
}
