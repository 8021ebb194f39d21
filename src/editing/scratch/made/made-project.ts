// Turns a finished reel into an ordinary project with its source, its words, and one clip that has a cut for each
// scene.
import { positiveOr } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { TITLE_DEFAULTS } from '#shared/project/looks/templates.ts';
import { captionHomeOf } from '#shared/project/looks/text-home.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  DEFAULT_BGM_VOLUME,
  type Design,
  emptyProject,
  isMemberOf,
  type Layer,
  type Project,
  type ProjectSource,
  roundSeconds,
  type SfxCue,
  type TitleBlock,
  type Transcript,
} from '#shared/project/project-types.ts';
import { CUT_SFX, type ScratchBuild, VOICE_EDGE } from '#shared/scratch/bake.ts';
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import type { ScratchResult } from '#shared/scratch/run.ts';
import { sourceMeasures } from '../../proposals/new-project.ts';
import { wantsNoCaptions } from '../asking/wishes.ts';
import { FIRST_TEMPLATE, templateOf } from '../ko-templates.ts';
import { withCardWords } from './film-lines.ts';
import { MOTION_ID, type ReelScene, templateLayers } from './template-motion.ts';
import { isFuneralNotice, isObituary, lookOf } from './title-card.ts';
import { titleLinesOf } from './title-lines.ts';

const SHORTEST_SPAN_SECONDS = 0.4;
const SOUNDS_MAX = 6;
const PLAIN_CARD_Y = 0.4;
const DING = { sound: 'ding', after: 0.35, volume: 0.35 };
/** The reel has only a voice as sound, so music may be louder than under filmed speech. */
const LOUD_BGM_VOLUME = 0.26;

/**
 * Estimates how long a word takes to say, in syllables. A digit counts more than one, a Latin letter less, and
 * punctuation adds a pause.
 */
function weightOf(word: string): number {
  const count = (signs: RegExp) => word.match(signs)?.length ?? 0;
  const [latin, digits] = [count(/[a-z]/gi), count(/\d/g)];
  return Math.max(1, count(/\p{L}/gu) - 0.6 * latin + 1.2 * digits) + (/[,.!?…]$/.test(word) ? 1 : 0);
}

export function spreadWords(
  lines: readonly { text: string; at: number; voiceSeconds: number }[],
  language: string,
): Transcript {
  const { words, sentences }: Pick<Transcript, 'words' | 'sentences'> = { words: [], sentences: [] };
  for (const { text, at, voiceSeconds } of lines) {
    const said = text.split(/\s+/).filter(Boolean);
    if (said.length === 0) continue;
    const begins = positiveOr(at, 0) + VOICE_EDGE;
    const span = Math.max(SHORTEST_SPAN_SECONDS, voiceSeconds - 2 * VOICE_EDGE);
    const total = said.reduce((sum, word) => sum + weightOf(word), 0);
    const wordStart = words.length;
    let before = 0;
    for (const word of said) {
      const start = roundSeconds(begins + (span * before) / total);
      before += weightOf(word);
      const end = roundSeconds(Math.max(start + 0.001, begins + (span * before) / total));
      words.push({ index: words.length, text: word, start, end, p: 1 });
    }
    const [start, end] = [words[wordStart]!.start, words.at(-1)!.end];
    sentences.push({
      index: sentences.length,
      text: said.join(' '),
      start,
      end,
      wordStart,
      wordEnd: words.length - 1,
    });
  }
  return { language, words, sentences };
}

/** The reel starts the sound of a scene this many seconds early at most. */
const LONGEST_LEAD = 0.15;

function reelSounds(
  layers: readonly Layer[],
  scenes: readonly ReelScene[],
  cuts: ScratchBuild['cuts'],
): SfxCue[] {
  if (!cuts || cuts.cuts < 1) return [];
  // A sound belongs to the cut in which it starts. In the pause before its scene, it would stay behind or be cut out.
  const ownMoment = (at: number) =>
    roundSeconds(scenes.find(({ start }) => at < start && start - at <= LONGEST_LEAD)?.start ?? at);
  const cues: SfxCue[] = (cuts.cues ?? [])
    .filter(({ sound }) => isMemberOf(CUT_SFX, sound))
    .map((cue) => ({ ...cue, at: ownMoment(cue.at) }));
  const price = layers.find((layer) => layer.kind === 'motion' && layer.template === 'price-tag');
  const ding = price
    ? [{ sound: DING.sound, at: roundSeconds(price.from + DING.after), volume: DING.volume }]
    : [];
  return [...cues, ...ding]
    .sort((one, other) => one.at - other.at)
    .slice(0, SOUNDS_MAX)
    .map(({ sound, at, volume }, place) => ({ id: `scratch-sfx-${place + 1}`, sound, at, volume }));
}

interface ReelParts {
  id: string;
  name: string;
  now: string;
  source: ProjectSource;
  plan: ScratchPlan;
  transcript: Transcript;
  design: Design;
  layers: readonly Layer[];
  reel: { scenes: readonly ReelScene[] };
}

function reelProject({ id, name, now, source, plan, transcript, design, layers, reel }: ReelParts): Project {
  const clipId = `${id}-clip`;
  const segments = reel.scenes.map(({ start, end }, at) => ({
    id: `${id}-s${at + 1}`,
    sourceStart: start,
    sourceEnd: end,
  }));
  const commands: EditCommand[] = [
    { type: 'set-source', source },
    { type: 'set-transcript', transcript },
    { type: 'add-clip', clipId, title: plan.title, hook: plan.hook, segments },
    { type: 'set-design', clipId, design },
    ...layers.map((layer) => ({ type: 'add-layer', clipId, layer }) as const),
  ];
  const project = commands.reduce(applyCommand, emptyProject(id, name, now));
  // The cuts keep their edges, because the picture changes there. Better word times must not move them.
  const clips = project.clips.map((clip) => ({
    ...clip,
    segments: clip.segments.map((segment) => ({ ...segment, boundaryEditedByUser: true })),
  }));
  return { ...project, clips };
}

const reelScenesOf = ({ reel, voiceSeconds, spots, kinds }: ScratchBuild): ReelScene[] =>
  reel.scenes.map((scene, at) => ({
    ...scene,
    voiceSeconds: voiceSeconds[at] ?? 0,
    // Nothing on a plain colour can be covered.
    cardY: spots?.[at] ?? (kinds[at] === 'card' ? PLAIN_CARD_Y : spots?.[at]),
    isPlain: kinds[at] === 'card',
  }));

/** A death isn't announced in the colours of a template. */
const MOURNING: Partial<TitleBlock> = { background: 'box', boxColor: '#1f2a44', line2Color: 'white' };

function designOf(plan: ScratchPlan, build: ScratchBuild, sfx: SfxCue[]): Design {
  const template = templateOf(lookOf(plan)) ?? FIRST_TEMPLATE;
  const lines = titleLinesOf(plan.hook || plan.title);
  const design: Design = {
    ...template.design,
    layout: 'blur-background',
    fillCaptionGaps: true,
    captionOffsetY: captionHomeOf({ layout: 'blur-background' }),
    title: {
      ...TITLE_DEFAULTS,
      positionPreset: 'title-top-caption-bottom',
      ...template.title,
      ...(isObituary(plan) && MOURNING),
      ...lines,
    },
  };
  if (wantsNoCaptions(plan)) design.captionStyle = 'none';
  if (sfx.length > 0) design.sfx = sfx;
  if (build.bgmId)
    design.bgm = {
      id: build.bgmId,
      volume: build.loudBgm ? LOUD_BGM_VOLUME : DEFAULT_BGM_VOLUME,
      fade: true,
      ducking: true,
    };
  return design;
}

type Built = Pick<ScratchResult, 'plan' | 'picks' | 'language' | 'credits'> & { build: ScratchBuild };

export function projectFromRun(
  { plan, picks, language, credits, build }: Built,
  id: string,
  now: string,
): Project {
  const scenes = reelScenesOf(build);
  const { path, name, playbackUrl, mediaInfo } = build.file;
  const measures = sourceMeasures(mediaInfo);
  const source: ProjectSource = {
    path,
    name,
    playbackUrl,
    fingerprint: build.fingerprint,
    ...measures,
    durationSeconds: measures.durationSeconds || build.reel.duration,
    scratch: {
      template: plan.template,
      ai:
        scenes.some(({ voiceSeconds }) => voiceSeconds > 0) ||
        picks.some((pick) => ['image', 'video', 'i2v'].includes(pick)),
      scenes: withCardWords(
        scenes.map(({ start, end }, at) => ({ start, end, pick: build.kinds[at] ?? 'card' })),
        build.words,
      ),
      ...(credits.length > 0 && { credits }),
      ...(build.cuts && { cuts: true as const }),
    },
  };
  // A line whose voice recording was refused still shows, for as long as its scene lasts.
  const lines = scenes.map(({ voiceAt, voiceSeconds, end }, at) => ({
    text: plan.scenes[at]?.text ?? '',
    at: voiceAt,
    voiceSeconds: voiceSeconds || end - voiceAt,
  }));
  const transcript = spreadWords(lines, language);
  const layers = templateLayers(plan, scenes, id + MOTION_ID);
  return reelProject({
    id,
    name: plan.title,
    now,
    source,
    plan,
    transcript,
    design: designOf(plan, build, isFuneralNotice(plan) ? [] : reelSounds(layers, scenes, build.cuts)),
    layers,
    reel: { scenes },
  });
}
