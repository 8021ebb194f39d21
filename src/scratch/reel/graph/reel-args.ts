/**
 * Builds the arguments of the ffmpeg run that makes a reel. Its sound has only the voices, since the project plays the
 * music.
 */
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { ReelPlan } from '#shared/scratch/bake.ts';
import { framesOf, REEL } from '../reel-plan.ts';
import type { ReelScene } from '../reel-scene.ts';
import { cutReel } from './cut-reel.ts';
import { plainReel } from './plain-reel.ts';
import { createReelGraph, type GraphSetting, type ReelGraph } from './reel-graph.ts';

const X264_PRESET = 'medium';
/** Movements are drawn in one thread, so more encoder threads or a longer look-ahead would only use more memory. */
const X264_MEMORY = ['-threads:v', '4', '-rc-lookahead', '15'];
const AUDIO_RATE = 48_000;

export interface ReelRecipe extends GraphSetting {
  plan: ReelPlan;
  /** One entry for each scene of the plan. */
  scenes: readonly ReelScene[];
}

/** Places each voice with its own volume on silence that is as long as the reel. */
function addSound(graph: ReelGraph, { plan, scenes }: ReelRecipe): void {
  const bed = graph.input(
    '-f',
    'lavfi',
    '-t',
    `${plan.duration}`,
    '-i',
    `anullsrc=r=${AUDIO_RATE}:cl=stereo`,
  );
  const voices = scenes.flatMap(({ voice }, index) => {
    if (!voice) return [];
    const delay = Math.round(plan.scenes[index]!.voiceAt * 1000);
    return graph.add({
      from: [`[${graph.input('-i', voice)}:a]`],
      filters: [`aresample=${AUDIO_RATE}`, IN_STEREO, `adelay=${delay}:all=1`],
    });
  });
  const mix = `amix=inputs=${voices.length + 1}:normalize=0:duration=first`;
  graph.add({ from: [`[${bed}:a]`, ...voices], filters: [mix] }, '[a]');
}

export function reelGraph(recipe: ReelRecipe): { inputs: string[]; graph: string } {
  const { plan, scenes } = recipe;
  const builder = createReelGraph(recipe);
  const draw = scenes.some(({ cuts }) => cuts?.length) ? cutReel : plainReel;
  const picture = builder.exactly(draw(builder, plan, scenes), framesOf(plan.duration));
  addSound(builder, recipe);
  const { inputs, graph } = builder.finish();
  return { inputs, graph: toFilmColours(`${graph};${picture}null[v]`) };
}

/** `graph` holds the arguments that pass the filter graph. */
export const reelArgs = (inputs: readonly string[], graph: readonly string[], outPath: string): string[] => [
  ...[
    '-y',
    '-hide_banner',
    '-nostats',
    '-loglevel',
    'error',
    ...inputs,
    ...graph,
    '-map',
    '[v]',
    '-map',
    '[a]',
  ],
  ...[
    '-c:v',
    'libx264',
    '-preset',
    X264_PRESET,
    '-crf',
    `${REEL.crf}`,
    '-pix_fmt',
    'yuv420p',
    '-r',
    `${REEL.fps}`,
  ],
  ...X264_MEMORY,
  ...['-c:a', 'aac', '-b:a', `${REEL.audioKbps}k`, '-ar', `${AUDIO_RATE}`],
  // Metadata is removed, because a phone's clip would reveal where it was filmed.
  ...['-map_metadata', '-1', '-movflags', '+faststart', '-progress', 'pipe:1', '-f', 'mp4', outPath],
];
