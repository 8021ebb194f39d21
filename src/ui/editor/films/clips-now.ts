// The clips as they are now, which tells whether a film still shows its clip.
import { useEffect } from 'react';
import type { StateNow } from '#channel/publish/rules/earlier-films.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { type ClipState, clipState, isOutdated } from '#shared/project/clip-digest.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { latestProject } from '../project/change-project.ts';
import { useEditor } from '../project/editor-store.ts';

/** Milliseconds without an edit until the open clip is looked at again. */
const REST_MS = 500;

interface ClipRef {
  projectId: string;
  clipId: string;
}

const keyOf = ({ projectId, clipId }: ClipRef) => `${projectId}/${clipId}`;
const known = createStore({ states: {} as Readonly<Record<string, ClipState | null>> });

/**
 * Reads one project after another, because each may contain a long transcript. Clips at which nobody has looked come
 * first, since a long list begins anew with each part that the user scrolls to.
 */
async function lookAt(clips: readonly ClipRef[], signal?: AbortSignal): Promise<void> {
  const { states } = known.get();
  const isNew = (clip: ClipRef) => !(keyOf(clip) in states);
  const ordered = [...clips.filter(isNew), ...clips];
  for (const projectId of new Set(ordered.map((clip) => clip.projectId))) {
    if (signal?.aborted) return;
    const project = await latestProject(projectId);
    const own = clips.filter((clip) => clip.projectId === projectId);
    const found = own.map((clip) => {
      const state = project && clipState(project, clip.clipId);
      return [keyOf(clip), state?.digest ? state : null];
    });
    known.set({ states: { ...known.get().states, ...Object.fromEntries(found) } });
  }
}

/** Knows the clips at which somebody has looked. */
export function useStateNow(): StateNow {
  const states = useStore(known, (all) => all.states);
  return (clip) => states[keyOf(clip)];
}

/** Looks at the clips when a screen opens, and when it shows others. */
export function useStatesOf(clips: readonly ClipRef[]): StateNow {
  const key = clips.map(keyOf).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the clips
  useEffect(() => {
    const left = new AbortController();
    void lookAt(clips, left.signal);
    return () => left.abort();
  }, [key]);
  return useStateNow();
}

/** Looks at the open clip after each edit, while somebody wants to know. */
export function useFollowedClip(isWanted: boolean): void {
  const project = useEditor((state) => state.project);
  const clipId = useEditor(({ clip }) => clip?.id);
  useEffect(() => {
    if (!isWanted || !clipId) return;
    const timer = setTimeout(lookAt, REST_MS, [{ projectId: project.id, clipId }]);
    return () => clearTimeout(timer);
  }, [project, clipId, isWanted]);
}

/** Returns a function that tells whether a film shows an earlier state of its clip. */
export function useOutdatedFilms(films: readonly LibraryItem[]): (film: LibraryItem) => boolean {
  // Nothing tells the state of a film without a digest, so its project needn't be read.
  const clipOf = ({ projectId, clipId, digest }: LibraryItem) =>
    projectId && clipId && digest ? [{ projectId, clipId }] : [];
  const stateNow = useStatesOf(films.flatMap(clipOf));
  return (film) => clipOf(film).some((clip) => isOutdated(film, stateNow(clip)));
}
