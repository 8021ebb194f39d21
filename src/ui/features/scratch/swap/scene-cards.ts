// Keeps the words on a made film's text cards the same as those of their lines. They are part of the reel, so it is made
// again after a correction.
import { filmLines } from '#editing/scratch/made/film-lines.ts';
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { applyCards, saidOf, swapsOf } from '#editing/scratch/made/swap-panel.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { CardsAnswer } from '#shared/scratch/swap.ts';
import { amendProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { ClipsAtWork } from '#ui/places/steps.ts';
import { cardWork } from './card-work.ts';
import { swapView } from './swap-flow.ts';

/** A correction is typed in several steps. */
const REST_MS = 1500;

/** The latest reel that was asked for, by project. The film that is exported meanwhile waits for the same one. */
const latest = new Map<string, { wish: string; answer: Promise<CardsAnswer> }>();

/** Returns null when the cards already say what their lines say. */
async function cardsCommand(project: Project): Promise<AutomaticCommand | null | 'failed'> {
  const { id, source } = project;
  const { scratch, fingerprint } = source ?? {};
  if (!scratch?.scenes.some(({ pick }) => pick === 'card')) return null;
  const said = saidOf(scratch);
  // The card of a scene that was cut out stays as it is, since the scene may come back.
  const lines = filmLines(project).map((line, at) => line || said[at]!);
  const asked = { projectId: id, swaps: swapsOf(scratch), said, lines };
  const wish = JSON.stringify([asked, fingerprint]);
  const known = latest.get(id);
  const answer =
    known?.wish === wish
      ? known.answer
      : qxDesktop!.shorts.scratch.cards(asked).catch(() => ({ ok: false, reason: 'failed' }) as const);
  latest.set(id, { wish, answer });
  const cards = await answer;
  cardWork.set({ percent: null });
  if (cards.ok)
    return { type: 'set-source', source: applyCards(source!, cards.build, lines), base: fingerprint };
  if (cards.reason === 'same') return null;
  latest.delete(id);
  return 'failed';
}

/** Brings the cards of a film up to date before it is exported. */
export async function renewCards({ project }: ClipsAtWork) {
  const command = await cardsCommand(project);
  return { measured: command && command !== 'failed' ? [command] : [] };
}

/** Runs while a made project is open. Returns the function that ends it. */
export function followCards(projectId: string): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let seen = filmLines(editor.get().project);
  /** The source for whose lines no reel could be made. */
  let failedFor: Project['source'];
  /** A reel that was made beside another one would be for a source that is no longer there. */
  let isMaking = false;

  async function look(): Promise<void> {
    const { project } = editor.get();
    // The result of a swap belongs to the reel for which it was ordered.
    if (project.id !== projectId || swapView.get().work || isMaking) return;
    const lines = filmLines(project).map((line, at) => line || (seen[at] ?? ''));
    const edited = lines.flatMap((line, at) => (line === seen[at] ? [] : at));
    // Making a reel takes long, so after a failure it waits for another line, or for the film.
    if (edited.length === 0 && failedFor && failedFor === project.source) return;
    seen = lines;
    isMaking = true;
    const command = await cardsCommand(project);
    isMaking = false;
    if (editor.get().project !== project) later();
    failedFor = command === 'failed' ? project.source : undefined;
    if (!command || swapView.get().work) return;
    if (command !== 'failed') await amendProject(projectId, () => [command]);
    if (edited.length === 0 || editor.get().project.id !== projectId) return;
    if (command !== 'failed') editor.say(SWAP_TEXTS.cardsNew);
    else if (edited.some((at) => project.source!.scratch!.scenes[at]!.pick === 'card'))
      editor.say(SWAP_TEXTS.cardsOld, { tone: 'fail' });
  }

  const later = () => {
    clearTimeout(timer);
    timer = setTimeout(look, REST_MS);
  };
  let shown = editor.get().project;
  const stopWatching = editor.subscribe(() => {
    const { project } = editor.get();
    if (project !== shown) later();
    shown = project;
  });
  const stopWaiting = swapView.subscribe(() => void (swapView.get().work || later()));
  later();
  return () => {
    clearTimeout(timer);
    stopWatching();
    stopWaiting();
  };
}
