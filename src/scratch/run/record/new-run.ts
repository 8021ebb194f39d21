/** Creates a flow's record from the page's request. Every server step gets its request id before anything is sent. */
import { randomUUID } from 'node:crypto';
import { isAbsolute } from 'node:path';
import {
  isListedVoice,
  isListOf,
  isModelId,
  isOneOf,
  isWholeWithin,
  isWithin,
} from '#ai/create/field-rules.ts';
import { looseNumber } from '#shared/numbers.ts';
import { asRecord, listOf, textUpTo } from '#shared/record.ts';
import { isFlowFile, isMovie, scratchFlowOf } from '#shared/scratch/ids.ts';
import {
  FIT_SECONDS,
  LOOKS,
  PHOTO_KINDS,
  PICKS,
  SCENES_MAX,
  SCRATCH_LANGUAGES,
  type ScenePick,
  SPARE_KINDS,
} from '#shared/scratch/plan.ts';
import {
  CLIP_SECONDS_MAX,
  PRODUCT_REFS_MAX,
  type RunScene,
  type SceneClip,
  type ScratchRun,
  type ScratchRunRequest,
  SPARES_MAX,
} from '#shared/scratch/run.ts';
import type { RedrawStep } from '#shared/scratch/swap.ts';
import { isCreditLine } from '#shared/stock.ts';
import { isUuid } from '#shared/uuid.ts';
import { cleanPlan, cutOrNone } from './clean-plan.ts';
import { imageOptionOf, isServerStep, runSteps } from './run-steps.ts';

type Told = Record<string, unknown>;

const isPath = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 4096 && isAbsolute(value);
const onlyTrue = (value: unknown) => value === true || undefined;
export const unlessEmpty = <Entry>(list: Entry[]) => (list.length > 0 ? list : undefined);

function modelOf(value: unknown) {
  const model = asRecord(value)?.model;
  return isModelId(model) ? { model } : undefined;
}

export function clipOf(value: unknown): SceneClip | undefined {
  const { path, focus, ...told } = asRecord(value) ?? {};
  const [start, end] = [looseNumber(told.start), looseNumber(told.end)];
  if (!isPath(path) || !(start >= 0 && start < end && end <= CLIP_SECONDS_MAX)) return undefined;
  return { path, start, end, focus: isWithin(focus, 0, 1) ? focus : undefined };
}

/** A line that was changed after the user listened to it is recorded again. */
function voicePreviewOf(value: unknown, line: unknown) {
  const { file, text } = asRecord(value) ?? {};
  return isFlowFile(file) && typeof text === 'string' && text === line && text.trim()
    ? { file, text }
    : undefined;
}

function orderedOf(value: unknown): RunScene['ordered'] {
  const { image, voice } = asRecord(value) ?? {};
  return value
    ? { image: isUuid(image) ? image : undefined, voice: isUuid(voice) ? voice : undefined }
    : undefined;
}

function sparesOf(value: unknown) {
  const spares = listOf(value).flatMap((entry) => {
    const { photo, kind } = asRecord(entry) ?? {};
    return isPath(photo) && isOneOf(SPARE_KINDS, kind) ? { photo, kind } : [];
  });
  const firsts = spares.filter(({ photo }, at) => spares.findIndex((other) => other.photo === photo) === at);
  return unlessEmpty(firsts.slice(0, SPARES_MAX));
}

function scenesOf(body: Told, picks: ScenePick[], isPhotoLook: boolean): RunScene[] {
  const given = listOf(body.scenes).map((scene) => asRecord(scene) ?? {});
  const lines = listOf(asRecord(body.plan)?.scenes).map((scene) => asRecord(scene)?.text);
  /** A picture can only be borrowed from a scene that draws it, so borrowing never forms chains. */
  const drawsOwn = (at: unknown): at is number =>
    Number.isInteger(at) && picks[at as number] === 'image' && given[at as number]?.imageFrom === at;

  return given.map((scene, at) => {
    const pick = picks[at];
    const photo = isPath(scene.photo) ? scene.photo : null;
    const imageFrom = pick === 'image' && drawsOwn(scene.imageFrom) ? scene.imageFrom : undefined;
    const isBorrowed = imageFrom !== undefined && imageFrom !== at;
    const motion = isBorrowed && isWholeWithin(scene.motion, 0, 4) ? scene.motion : 0;
    const takesPreview = pick === 'video' ? isMovie(scene.preview) : pick === 'image' && !isBorrowed;
    const productScene = onlyTrue(isPhotoLook && pick === 'i2v' && scene.productScene);
    return {
      prompt: textUpTo(scene.prompt, 500),
      videoPrompt: textUpTo(scene.videoPrompt, 500),
      query: cutOrNone(scene.query, 60) ?? null,
      photo,
      imageFrom,
      motion: imageFrom === undefined ? undefined : motion,
      photoKind: pick === 'photo' && isOneOf(PHOTO_KINDS, scene.photoKind) ? scene.photoKind : undefined,
      clip: pick === 'own-video' ? clipOf(scene.clip) : undefined,
      preview: takesPreview && isFlowFile(scene.preview) ? scene.preview : undefined,
      credit: takesPreview && isCreditLine(scene.credit) ? scene.credit : undefined,
      voicePreview: body.voiceOne === true ? undefined : voicePreviewOf(scene.voicePreview, lines[at]),
      ordered: orderedOf(scene.ordered),
      productScene,
      place: onlyTrue(isPhotoLook && pick === 'image' && photo && scene.place),
      people: onlyTrue(isPhotoLook && (pick === 'image' || productScene) && scene.people),
    };
  });
}

/** Notes them like pictures that are drawn again in the editor, where the user then finds them. */
function drawnAheadOf(value: unknown, request: ScratchRunRequest): RedrawStep[] | undefined {
  const drawn = listOf(value).flatMap((entry) => {
    const { scene, requestId, file, at } = asRecord(entry) ?? {};
    if (!isWholeWithin(scene, 0, request.scenes.length - 1) || !isUuid(requestId)) return [];
    const received = isFlowFile(file) && ({ status: 'done', file, used: true } as const);
    return {
      scene,
      requestId,
      ...(received || { status: 'sent' as const, sentAt: looseNumber(at) || Date.now() }),
    };
  });
  const [option, ref] = [imageOptionOf(request), request.look !== 'photo'];
  return unlessEmpty(drawn.map((each, at) => ({ key: `redraw-${at}`, kind: 'image', option, ref, ...each })));
}

/** Returns null for an invalid request. */
export function newRun(value: unknown): ScratchRun | null {
  const body = asRecord(value) ?? {};
  const flow = scratchFlowOf(body.flow);
  const plan = cleanPlan(body.plan);
  const { length } = plan.scenes;
  const { picks } = body;
  if (!flow || !isWithin(length, 1, SCENES_MAX) || !isListOf(body.scenes, length, length)) return null;
  if (!isListOf(picks, length, length) || !picks.every((pick) => isOneOf(PICKS, pick))) return null;

  const look = isOneOf(LOOKS, body.look) ? body.look : 'photo';
  const template = asRecord(body.template);
  const request: ScratchRunRequest = {
    flow,
    look,
    language: isOneOf(SCRATCH_LANGUAGES, body.language) ? body.language : 'ko',
    voiceId: isListedVoice(body.voiceId) ? body.voiceId : undefined,
    mood: textUpTo(body.mood, 20),
    template: { id: textUpTo(template?.id, 40), label: textUpTo(template?.label, 20) },
    stockOn: body.stockOn === true,
    plan,
    picks,
    scenes: scenesOf(body, picks, look === 'photo'),
    bundle: onlyTrue(body.bundle),
    video: modelOf(body.video),
    i2v: picks.includes('i2v') ? modelOf(body.i2v) : undefined,
    planId: isUuid(body.planId) ? body.planId : undefined,
    voiceOne: onlyTrue(body.voiceOne),
    cheapImage: onlyTrue(body.cheapImage),
    productRefs: unlessEmpty(
      [...new Set(listOf(body.productRefs).filter(isPath))].slice(0, PRODUCT_REFS_MAX),
    ),
    spares: sparesOf(body.spares),
    check: onlyTrue(body.check),
    fit: isOneOf(FIT_SECONDS, body.fit) ? body.fit : undefined,
  };
  const redraws = drawnAheadOf(body.drawn, request);
  const steps = runSteps(request).map((step) => {
    if (!isServerStep(step)) return step;
    const { image, voice } = request.scenes[step.scene!]!.ordered ?? {};
    const requestId = { image, voice }[step.key.split('-')[0]!];
    return requestId ? { ...step, requestId, status: 'sent' as const } : { ...step, requestId: randomUUID() };
  });
  return {
    v: 1,
    at: Date.now(),
    status: 'running',
    ...request,
    steps,
    redraws,
    build: null,
    projectId: null,
  };
}

/**
 * Creates a new record in place of a damaged one, with the request ids that are still known of it. What was paid for with
 * them isn't bought again. Returns null for an invalid request.
 */
export function salvageRun(oldIds: ReadonlyMap<string, string>, body: unknown): ScratchRun | null {
  const run = newRun(body);
  for (const step of run?.steps.filter(isServerStep) ?? []) {
    if (oldIds.has(step.key)) Object.assign(step, { requestId: oldIds.get(step.key), status: 'sent' });
  }
  return run;
}
