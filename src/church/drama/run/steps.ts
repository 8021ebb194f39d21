// Reads the state of an episode from its steps.
import { join } from 'node:path';
import { KEPT_MS } from '#server/orders/order-store.ts';
import { asRecord } from '#shared/record.ts';
import {
  type DramaItem,
  type DramaPlan,
  type DramaScene,
  type DramaStep,
  MOTIONS,
  type PlanScene,
  REDRAW_CAP,
  type SendStatus,
  type StepKind,
} from '../drama-types.ts';

/** Neighbours from which a scene without a picture may borrow one, in this order. */
const LENDERS = [-1, 1, -2, 2];

export const stepsOf = (item: DramaItem, kind: StepKind, index?: number) =>
  item.steps.filter((step) => step.step === kind && (index === undefined || step.index === index));

export const isOpen = ({ status }: DramaStep) => status === 'todo' || status === 'sent';

export const stepKey = ({ step, index, try: attempt }: DramaStep) => `${step}${index}.${attempt}`;

/** Whether the server may still hold the result of a request. */
export const isHeld = (status: SendStatus, now: number, sentAt = 0) =>
  status === 'sent' && now - sentAt < KEPT_MS;

/** Parts that were ordered and haven't arrived, while the server may hold them. */
export const sentSteps = ({ steps }: DramaItem, now: number) =>
  steps.filter(({ status, sentAt, stale }) => isHeld(status, now, sentAt) && !stale);

/** The same of a finished episode, for which the user has had them made anew. */
export const lostRedraws = (item: DramaItem, now: number) =>
  item.status === 'done' ? sentSteps(item, now) : [];

/** Whether something isn't in the finished video yet. */
export const mustRebuild = (item: DramaItem, now: number) =>
  item.rebuild === true || lostRedraws(item, now).length > 0;

export const nextTry = (item: DramaItem, kind: StepKind, index: number) =>
  Math.max(-1, ...stepsOf(item, kind, index).map((step) => step.try)) + 1;

export type Usable = DramaStep & { file: string };

/** Whether the user may have this part made anew no more. What was never ordered doesn't count. */
export const isUsedUp = (item: DramaItem, kind: StepKind, index: number) =>
  nextTry(item, kind, index) > REDRAW_CAP[kind] && stepsOf(item, kind, index).at(-1)?.status !== 'todo';

/** Returns the newest portrait, picture or clip that may be shown. */
export const usable = (item: DramaItem, kind: StepKind, index: number) =>
  stepsOf(item, kind, index)
    .filter((step): step is Usable => step.status === 'done' && Boolean(step.file) && !step.stale)
    .sort((one, other) => other.try - one.try)[0];

/** Returns what a scene can show without another order: each of its pictures, with each clip that was made from it. */
export function versionsOf(item: DramaItem, index: number): DramaStep[][] {
  const made = (kind: StepKind) => stepsOf(item, kind, index).filter(({ file }) => file);
  const clips = made('clip');
  return made('scene').flatMap((picture) => {
    const moving = clips.filter(({ from }) => from?.[0] === stepKey(picture));
    return moving.length > 0 ? moving.map((clip) => [picture, clip]) : [[picture]];
  });
}

/**
 * Lets a scene show what it showed before, and after its first version the last one. Returns false when a redraw isn't in
 * the video yet.
 */
export function takeSceneBack(item: DramaItem, index: number, now: number): boolean {
  const versions = versionsOf(item, index);
  if (versions.length < 2 || mustRebuild(item, now)) return false;
  const shown = versions.findIndex((version) =>
    version.every((step) => step === usable(item, step.step, step.index)),
  );
  const wanted = versions.at(shown - 1)!;
  for (const step of versions.flat()) step.stale = !wanted.includes(step) || undefined;
  item.rebuild = true;
  return true;
}

/**
 * Notes that this redraw must get into the video. It takes the place of an earlier one of the same picture, which may
 * arrive later.
 */
export function noteRedrawn(item: DramaItem, step: DramaStep): void {
  if (usable(item, step.step, step.index) !== step) return;
  const others = item.steps.filter((each) => each.step !== step.step || each.index !== step.index);
  const keys = others.map(stepKey);
  item.redrawn = [...(item.redrawn ?? []).filter((key) => keys.includes(key)), stepKey(step)];
  item.rebuild = true;
}

/** Returns the portraits of the people in a scene, for its picture, or the picture from which a clip is made. */
export function originsOf(item: DramaItem, { step, index }: Pick<DramaStep, 'step' | 'index'>): string[] {
  if (step === 'cast') return [];
  const { cast } = item.plan!.scenes[index]!;
  const origins =
    step === 'clip' ? [usable(item, 'scene', index)] : cast.map((member) => usable(item, 'cast', member));
  return origins.flatMap((origin) => (origin ? stepKey(origin) : []));
}

export function usablePath(item: DramaItem, dir: string, kind: StepKind, index: number): string | null {
  const step = usable(item, kind, index);
  return step ? join(dir, step.file) : null;
}

export const becomesClip = (plan: DramaPlan, scene: PlanScene) =>
  plan.mode !== 'still' && scene.video === true;

/** Whether the server's plan contains everything that the later steps need. */
export function isPlan(value: unknown): value is DramaPlan {
  const { cast, scenes } = asRecord(value) ?? {};
  const isScene = (scene: unknown) => {
    const { start, end, cast: members } = asRecord(scene) ?? {};
    return Number.isFinite(start) && Number.isFinite(end) && Array.isArray(members);
  };
  return Array.isArray(cast) && cast.every(asRecord) && Array.isArray(scenes) && scenes.every(isScene);
}

export function planSteps(plan: DramaPlan, makeId: () => string): DramaStep[] {
  const first = (step: StepKind, index: number): DramaStep => ({
    step,
    index,
    try: 0,
    req: makeId(),
    status: 'todo',
  });
  return [
    ...plan.cast.map((_, index) => first('cast', index)),
    ...plan.scenes.map((_, index) => first('scene', index)),
    ...plan.scenes.flatMap((scene, index) => (becomesClip(plan, scene) ? first('clip', index) : [])),
  ];
}

/** Returns which scenes borrow a picture. A borrowed picture moves differently than in its own scene. */
export function sceneFallbacks(item: DramaItem): DramaItem['fallbacks'] {
  const { scenes } = item.plan!;
  const fallbacks = { ...item.fallbacks };
  for (const index of scenes.keys()) {
    if (usable(item, 'scene', index)) continue;
    const from = LENDERS.map((offset) => index + offset).find(
      (near) => scenes[near] && usable(item, 'scene', near),
    );
    if (from === undefined) continue;
    fallbacks[index] = {
      from,
      motion: MOTIONS[(MOTIONS.indexOf(scenes[from]!.motion) + 3) % MOTIONS.length]!,
    };
  }
  return fallbacks;
}

export function buildScenes(item: DramaItem, dir: string): DramaScene[] {
  return item.plan!.scenes.map(({ start, end, motion }, index) => {
    const borrowed = usable(item, 'scene', index) ? undefined : item.fallbacks?.[index];
    return {
      index,
      start,
      end,
      image: usablePath(item, dir, 'scene', borrowed?.from ?? index),
      clip: usablePath(item, dir, 'clip', index),
      motion: borrowed?.motion ?? motion,
    };
  });
}
