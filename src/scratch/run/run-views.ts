/** Describes a flow for the page: its progress, its story board and its result. */
import { isOneOf } from '#ai/create/field-rules.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { PICKS } from '#shared/scratch/plan.ts';
import type {
  BoardCard,
  BoardGroup,
  SceneFacts,
  ScratchBoard,
  ScratchResult,
  ScratchRun,
  ScratchStep,
} from '#shared/scratch/run.ts';
import type { SwapTable } from '#shared/scratch/swap.ts';
import { spokenScenes, stepSceneOf } from './record/run-steps.ts';
import {
  fileOrNull,
  isFinished,
  isMaterialStep,
  materialOf,
  materialStepsOn,
  sceneMaterialOf,
  voiceLineScenes,
} from './scene-material.ts';

/**
 * An option that isn't in this map leaves videoSeconds at null in sceneFactsOf.
 */
const VIDEO_SECONDS = new Map([
  ['4s', 4],
  ['5s', 5],
  ['8s', 8],
]);

const scenesOf = (run: ScratchRun) => [...run.plan.scenes.keys()];
/**
 * Looks under the scene that stepSceneOf names, so a scene that shows another scene's picture is
 * judged by that scene's steps.
 */
const stepsBehind = (run: ScratchRun, scene: number) => materialStepsOn(run, stepSceneOf(run, scene));
/**
 * Counts scenes, not steps. A scene whose picture and video both failed counts once, but one
 * failed step behind two scenes counts twice.
 */
const countScenes = (run: ScratchRun, test: (step: ScratchStep) => boolean) =>
  scenesOf(run).filter((scene) => stepsBehind(run, scene).some(test)).length;

/**
 * A pick that is missing or not in PICKS becomes 'card'.
 */
function pickOf(run: ScratchRun, scene: number) {
  const pick = run.picks[scene];
  return isOneOf(PICKS, pick) ? pick : 'card';
}

export function runSummary(run: ScratchRun) {
  const steps = run.steps.filter(({ key }) => key !== 'project');
  const fellBack = countScenes(run, ({ status }) => status === 'failed');
  // A failed step counts as finished, so the progress still reaches its end when fallbacks are
  // used. With five steps besides 'project', three done and one failed, this gives 4 of 5.
  return { done: steps.filter(isFinished).length, all: steps.length, fellBack, status: run.status };
}

function cardOf(
  run: ScratchRun,
  scene: number,
  live: ReadonlySet<string>,
): BoardCard & { file: string | null } {
  const steps = stepsBehind(run, scene);
  const moving = steps.find(({ kind }) => kind === 'video');
  const first = steps.find(({ kind }) => kind !== 'video');
  // True or undefined, never false. Only the step that isn't a video counts, so a picture whose
  // video failed isn't marked.
  const fell = first?.status === 'failed' || undefined;
  // The order of the checks matters: a running step wins over the status in the record. After
  // that, only a fallback to a text card shows as 'failed'. A fallback to another material passes
  // on to the last check.
  const stateOf = (): BoardCard['state'] => {
    if (first && live.has(first.key)) return 'drawing';
    if (moving && live.has(moving.key)) return 'moving';
    if (fell && first?.fell?.kind === 'card') return 'failed';
    // The picture decides when there is one, so a card is 'done' while its video is still to come.
    // A scene without steps relies on its preview.
    const isThere =
      steps.length > 0 ? isFinished(first ?? moving) : run.scenes[stepSceneOf(run, scene)]?.preview;
    return isThere ? 'done' : 'wait';
  };
  const state = stateOf();
  const material = materialOf(run, scene);
  // Once the video has arrived, the card keeps showing the picture it started from, and `moved`
  // tells that there is a video.
  const startPicture = material?.kind === 'video' && first?.status === 'done' ? first.file : undefined;
  return {
    said: run.plan.scenes[scene]!.text.trim(),
    kind: pickOf(run, scene),
    state,
    file: state === 'wait' || state === 'drawing' ? null : fileOrNull(startPicture ?? material?.file),
    moved: moving?.status === 'done' || undefined,
    fell,
  };
}

/** `live` holds the keys of the steps that are running. `bake` is the progress of the bake from 0 to 1. */
export function progressBoardOf(
  run: ScratchRun,
  live: ReadonlySet<string>,
  bake = 0,
): ScratchBoard<{ file: string | null }> {
  // The groups stand in the order in which gather works through them, because the first unfinished
  // one becomes the current one.
  const groups: [BoardGroup, ScratchStep[]][] = [
    ['voice', run.steps.filter(({ kind }) => kind === 'scratch')],
    ['scene', run.steps.filter((step) => isMaterialStep(step) && step.kind !== 'video')],
    ['move', run.steps.filter(({ kind }) => kind === 'video')],
  ];
  // An empty group counts as finished. When nothing is open, `find` returns undefined, and the
  // defaults give 'build' with no open group.
  const [current = 'build', open] = groups.find(([, steps]) => !steps.every(isFinished)) ?? [];
  // The ratio covers the open group only and starts again with the next: 3 of 4 pictures give
  // 0.75. An open group has at least one step, so this never divides by zero. With none open, the
  // bake's progress is used.
  return {
    current: run.status === 'done' ? 'done' : current,
    ratio: roundTo(open ? open.filter(isFinished).length / open.length : clamp(bake, 0, 1), 2),
    rail: [
      ...groups.flatMap(([group, steps]) => (group !== 'move' || steps.length > 0 ? group : [])),
      'build',
    ],
    cards: scenesOf(run).map((scene) => cardOf(run, scene, live)),
  };
}

/**
 * `want` is the planned kind and `got` the one that is really shown. Without any material, the
 * plan stands in for both until a build says otherwise.
 */
export const sceneFactsOf = (run: ScratchRun, swaps?: SwapTable | null): SceneFacts[] =>
  scenesOf(run).map((scene) => {
    const material = sceneMaterialOf(run, scene, swaps);
    const want = pickOf(run, scene);
    const kind = material?.kind ?? want;
    // The film may show another scene's picture there.
    const got = kind === 'card' ? (run.build?.kinds[scene] ?? kind) : kind;
    // Searches the scene's own steps, not those behind stepSceneOf, so a borrowed video has no
    // length here.
    const video = materialStepsOn(run, scene).find(
      ({ kind, status }) => kind === 'video' && status === 'done',
    );
    // The final `||` turns both false and undefined into null. A finished '8s' video gives 8, but
    // null once a picture was swapped in for it.
    const videoSeconds = (got === 'video' && VIDEO_SECONDS.get(video?.option ?? '')) || null;
    return { want, got, file: fileOrNull(material?.file), videoSeconds };
  });

function silentScenesOf(run: ScratchRun): number[] {
  // A failed recording of all lines silences every scene it was to cover, while other voice steps
  // stand for one scene.
  const refused = run.steps
    .filter(({ kind, status }) => kind === 'scratch' && status === 'failed')
    .flatMap((step) => (step.option === 'voice-all' ? voiceLineScenes(run, step) : step.scene));
  return spokenScenes(run).filter((scene) => refused.includes(scene));
}

/**
 * Serves finished and paused runs alike, so `build` may be absent. The picks returned are the
 * kinds really shown, not those in run.picks, and equal credits are listed once, at their first
 * place.
 */
export function resultOf(run: ScratchRun): ScratchResult {
  const { done, all, fellBack } = runSummary(run);
  const sceneFacts = sceneFactsOf(run);
  const silent = silentScenesOf(run);
  const credits = scenesOf(run).flatMap((scene) => materialOf(run, scene)?.credit ?? []);
  const { flow, build, plan, language } = run;
  return {
    flow,
    build,
    plan,
    picks: sceneFacts.map(({ got }) => got),
    language,
    fellBack,
    silent: silent.length > 0 ? silent : undefined,
    credits: credits.filter(
      ({ text, sourceUrl }, at) =>
        credits.findIndex((other) => other.text === text && other.sourceUrl === sourceUrl) === at,
    ),
    done,
    all,
    sceneFacts,
    expired:
      countScenes(run, ({ status, reason }) => status === 'failed' && reason === 'expired') || undefined,
    projectId: run.projectId ?? undefined,
  };
}
