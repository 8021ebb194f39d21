/**
 * Draws the picture of a reel with cuts. Each cut has its own filter chain. They are joined directly or by a whip
 * transition.
 */
import { type ReelPlan, SLIDE_SECONDS } from '#shared/scratch/bake.ts';
import type { PictureShot, ReelShot, ShotContent, Travel } from '#shared/scratch/shots.ts';
import { motionExpr } from '../moves/move-expr.ts';
import { framesOf, REEL, round3, sceneFrames, sumOf } from '../reel-plan.ts';
import { isVideoKind, type ReelScene, showsPicture } from '../reel-scene.ts';
import { cardPicture, plainMotion, wholeClip } from './plain-reel.ts';
import {
  BY_NUMBER,
  CANVAS,
  type Chain,
  concatOf,
  coverFilter,
  fitFilter,
  type ReelGraph,
  scaleStill,
  through,
  zoompan,
} from './reel-graph.ts';
import { colorOf } from './word-card.ts';

const WHIP_FRAMES = framesOf(SLIDE_SECONDS);
/** Widths of the strip. More would pass too fast to be read, and a very long strip would exceed ffmpeg's memory. */
const SCROLL_MAX = 12;
const MIDDLE: Travel = [0.5, 0.5];

const centredZoom = (z: Travel, frames: number) =>
  zoompan(motionExpr({ z, cx: MIDDLE, cy: MIDDLE }, frames), frames);

function scrollChain(graph: ReelGraph, { path }: PictureShot, frames: number): Chain {
  const { width, height } = CANVAS;
  return through(
    graph.still(path, `crop=iw:'min(ih,iw*${SCROLL_MAX})':0:0,${scaleStill(`${width}:-2`)}`),
    `loop=loop=${frames - 1}:size=1:start=0`,
    BY_NUMBER,
    `crop=${width}:${height}:0:(ih-oh)*n/${Math.max(1, frames - 1)}`,
    `scale=${REEL.width}:${REEL.height}`,
  );
}

function splitChain(graph: ReelGraph, upper: string, lower: string, frames: number): Chain {
  const half = (path: string, cx: Travel) =>
    graph.add(
      through(
        graph.still(path, coverFilter(CANVAS.width, CANVAS.height / 2)),
        zoompan(motionExpr({ z: [1.15, 1.15], cx, cy: MIDDLE }, frames), frames, REEL.height / 2),
      ),
    );
  return {
    from: [half(upper, [0.435, 0.565]), half(lower, [0.565, 0.435])],
    filters: ['vstack=inputs=2', `drawbox=x=0:y=${REEL.height / 2 - 3}:w=iw:h=6:color=white@0.9:t=fill`],
  };
}

/**
 * Cuts the product out of its plain background and moves it closer, while a shaded background of the same colour moves
 * away.
 */
function parallaxChain(graph: ReelGraph, { path, fill, alignY }: PictureShot, frames: number): Chain {
  const cutOut = `${fitFilter('contain', fill, alignY)},format=rgba,colorkey=${colorOf(fill)}:0.1:0.08,format=yuva420p`;
  const product = through(graph.still(path, cutOut), centredZoom([1, 1.08], frames));
  const backdrop = through(
    graph.plane(fill, CANVAS),
    'format=rgb24,vignette=angle=0.75,format=yuv420p',
    centredZoom([1.16, 1], frames),
  );
  return { from: [graph.add(backdrop), graph.add(product)], filters: ['overlay=0:0'] };
}

function shotChain(graph: ReelGraph, shot: ShotContent, frames: number): Chain {
  if (shot.kind === 'video') return graph.video(shot);
  const pushIn = zoompan(plainMotion(frames), frames);
  if (shot.kind === 'card')
    return through(cardPicture(graph, shot), `scale=${CANVAS.width}:${CANVAS.height}`, pushIn);

  const { path, fit, fill, alignY, crop, motion, pair } = shot;
  if (motion?.id === 'scroll') return scrollChain(graph, shot, frames);
  if (motion?.id === 'parallax') return parallaxChain(graph, shot, frames);
  if (motion?.id === 'split' && pair) return splitChain(graph, path, pair.path, frames);
  const move = motion && 'z' in motion ? zoompan(motionExpr(motion, frames), frames) : pushIn;
  return through(graph.still(path, fitFilter(fit, fill, alignY, crop)), move);
}

function sceneAsShot(scene: ReelScene, frames: number): ReelShot {
  const { kind, path, fill, crop, color, word, fontPath } = scene;
  if (showsPicture(scene)) return { kind: 'picture', path: scene.path, fit: 'cover', fill, crop, frames };
  if (isVideoKind(kind) && path) return { kind: 'video', path, clip: wholeClip(scene, frames), frames };
  return { kind: 'card', color, word, fontPath, frames };
}

/**
 * Uses the planned cuts when they fill the reel, even if a beat moved a scene's border. Otherwise each scene is filled
 * separately.
 */
function shotsOf(plan: ReelPlan, scenes: readonly ReelScene[]): ReelShot[] {
  const spans = plan.scenes.map(sceneFrames);
  const planned = scenes.flatMap(({ cuts = [] }) => cuts);
  const fills = sumOf(planned.map(({ frames }) => frames)) === sumOf(spans);
  if (fills && scenes.every(({ cuts }) => cuts?.length)) return planned;

  return scenes.flatMap((scene, index) => {
    let left = spans[index]!;
    const shots = scene.cuts?.length ? scene.cuts : [sceneAsShot(scene, left)];
    return shots.flatMap((shot, k) => {
      const later = shots.length - 1 - k;
      const frames = later === 0 ? left : Math.max(1, Math.min(left - later, shot.frames));
      left -= frames;
      return frames > 0 ? [{ ...shot, frames }] : [];
    });
  });
}

/**
 * The cut before a whip transition is extended by the frames that the transition uses up, so that nothing later moves.
 */
export function cutReel(graph: ReelGraph, plan: ReelPlan, scenes: readonly ReelScene[]): Chain {
  const shots = shotsOf(plan, scenes);
  const groups: { start: number; labels: string[] }[] = [];
  let position = 0;
  for (const [index, shot] of shots.entries()) {
    if (index === 0 || shot.whip) groups.push({ start: position, labels: [] });
    const frames = shot.frames + (shots[index + 1]?.whip ? WHIP_FRAMES : 0);
    groups.at(-1)!.labels.push(graph.exactly(shotChain(graph, shot, frames), frames));
    position += shot.frames;
  }

  return groups.slice(1).reduce(
    (before: Chain, { start, labels }) => ({
      from: [before, concatOf(labels)].map((chain) => graph.add(through(chain, 'settb=AVTB'))),
      // The slide begins half a frame early, which needs a finer time base: in one that is only just beginning, ffmpeg
      // draws the first column from outside the picture, bright green. It leaves a gap of one frame, which would delay
      // all later cuts, so frames are timed by their number.
      filters: [
        `xfade=transition=slideleft:duration=${SLIDE_SECONDS}:offset=${round3((start - 0.5) / REEL.fps)}`,
        BY_NUMBER,
      ],
    }),
    concatOf(groups[0]!.labels),
  );
}
