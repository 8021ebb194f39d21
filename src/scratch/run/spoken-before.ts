/** What was spoken for a film before its script was corrected is used again. Only the other lines are read anew. */
import { basename, dirname, join } from 'node:path';
import { isFlowFile } from '#shared/scratch/ids.ts';
import type { ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import { isUuid } from '#shared/uuid.ts';
import { doStep, Pause, type Running, type SceneStep } from './do-step.ts';
import { placeInto } from './materials/place.ts';
import { copyVoice, hasOwnName, hearAgain, heardIn, heardStem, type Sound } from './materials/voices.ts';
import { flowFoldersIn, SERVER_KEEP_MS } from './record/clean-up.ts';
import { loadRun } from './record/run-file.ts';
import { spokenIn, voiceLineScenes } from './scene-material.ts';

const isVoice = ({ kind }: ScratchStep) => kind === 'scratch';
const isHeld = ({ status, sentAt = 0 }: ScratchStep) =>
  status === 'sent' && Date.now() - sentAt < SERVER_KEEP_MS;

/** Copies a line's sound to this name. Returns the name, or null when the sound isn't there any more. */
async function copyPart(dir: string, part: string, name: string): Promise<string | null> {
  if (!isFlowFile(part) || part === name) return part || null;
  const placed = await placeInto(dir, join(dir, part), name);
  if (!placed.ok && placed.reason === 'space') throw new Pause('space');
  return placed.ok ? name : null;
}

/**
 * Gives the voices names of their own. They are named after scenes and lines, and the next ones would be written over
 * them.
 */
async function renameVoices({ steps }: ScratchRun, dir: string): Promise<void> {
  for (const step of steps.filter(isVoice)) {
    if (step.parts) {
      const stem = heardStem(step.requestId!);
      const parts = step.parts.map((part, line) => copyPart(dir, part, `${stem}-${line}.wav`));
      step.parts = (await Promise.all(parts)).map((part) => part ?? '');
    } else if (isFlowFile(step.file) && step.option !== 'voice-all' && !hasOwnName(step.file)) {
      const copied = await copyVoice(dir, dir, step.file);
      if (copied && !copied.ok && copied.reason === 'space') throw new Pause('space');
      step.file = copied?.ok ? copied.file : undefined;
    }
  }
}

/** Finds a line among those that were spoken in this voice. */
export function spokenLine(
  versions: readonly ScratchRun[],
  { text, voiceId, language }: { text: string; voiceId?: string; language: string },
) {
  for (const version of versions) {
    if ((version.voiceId ?? '') !== (voiceId ?? '') || version.language !== language) continue;
    for (const [scene, line] of version.plan.scenes.entries()) {
      const spoken = line.text === text && text.trim() ? spokenIn(version, scene) : null;
      if (spoken) return spoken;
    }
  }
  return null;
}

/** Returns the user's other films. */
async function otherFilms(dir: string, account: string | null): Promise<ScratchRun[]> {
  const root = dirname(dir);
  const known = await Promise.all((await flowFoldersIn(root)).map((flow) => loadRun(join(root, flow))));
  return known.flatMap((film) =>
    film && film.flow !== basename(dir) && (film.account ?? null) === account ? film : [],
  );
}

interface Hearing {
  text: string;
  voiceId?: string;
  language: string;
  account: string | null;
}

/** Finds the sound of a line that this user has had read for another film, or has heard before one was made. */
async function soundIn(films: readonly ScratchRun[], root: string, wish: Hearing): Promise<Sound | null> {
  for (const film of films) {
    const spoken = spokenLine([film], wish);
    if (spoken) return { path: join(root, film.flow, spoken.file), tempo: spoken.tempo };
  }
  for (const flow of await flowFoldersIn(root)) {
    const heard = await heardIn(join(root, flow), wish);
    if (heard) return heard;
  }
  return null;
}

/** Returns the sound of a line that was read before, in a file that only this request names. Null if there is none. */
export async function heardBefore(dir: string, wish: Hearing, requestId: unknown) {
  if (!isUuid(requestId)) return null;
  return hearAgain({ dir, requestId, said: wish }, async () => {
    const run = await loadRun(dir);
    const own = run && spokenLine([run, ...(run.earlier ?? [])], wish);
    if (own) return { path: join(dir, own.file), tempo: own.tempo };
    return soundIn(await otherFilms(dir, wish.account), dirname(dir), wish);
  });
}

/**
 * A line that is ordered by itself, such as a greeting at the end of every film, sounds the same in each. So its request is
 * answered by the sound that another film of this user has. A film whose lines are all read at once is a single order, and
 * is read as a whole.
 */
export async function takeSameVoices(run: ScratchRun, dir: string): Promise<void> {
  const ordered = run.steps.filter(({ option, status }) => option === 'voice' && status === 'todo');
  const films = ordered.length > 0 ? await otherFilms(dir, run.account ?? null) : [];
  for (const step of ordered) {
    const { text } = run.plan.scenes[step.scene!]!;
    const wish = { text, voiceId: run.voiceId, language: run.language, account: run.account ?? null };
    await hearAgain({ dir, requestId: step.requestId!, said: wish }, () =>
      soundIn(films, dirname(dir), wish),
    );
  }
}

export async function takeSpokenLines(running: Running): Promise<void> {
  const { run, dir, persist } = running;
  const { earlier = [], plan, voiceId, language } = run;
  if (earlier.length === 0) return;
  for (const before of earlier) {
    const coming = before.steps.filter((step) => isVoice(step) && isHeld(step)) as SceneStep[];
    for (const step of coming) await doStep({ ...running, run: before }, step);
    await renameVoices(before, dir);
  }
  for (const [at, scene] of run.scenes.entries()) {
    const { text } = plan.scenes[at]!;
    const spoken = scene.voicePreview ? null : spokenLine(earlier, { text, voiceId, language });
    if (spoken) scene.voicePreview = { ...spoken, text };
  }
  const isMissing = (scene: number) => !run.scenes[scene]!.voicePreview;
  run.steps = run.steps.flatMap((step) => {
    if (!isVoice(step) || step.status !== 'todo') return step;
    if (step.option !== 'voice-all') return isMissing(step.scene!) ? step : [];
    const lines = voiceLineScenes(run, step).filter(isMissing);
    return lines.length > 0 ? { ...step, scene: lines[0], lines } : [];
  });
  await persist();
}
