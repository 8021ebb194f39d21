import { useEffect, useMemo } from 'react';
import { earlierFilmOf, isToCome } from '#channel/publish/rules/earlier-films.ts';
import type { PostedFilm } from '#exports/library/requests.ts';
import type { SocialJob } from '#shared/social.ts';
import { useStateNow, useStatesOf } from '#ui/editor/films/clips-now.ts';
import { films } from '#ui/editor/project/activity.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { posts, refreshPosts } from './post-store.ts';

/** Returns a function that gives the film of a post that is still to go out, if it is from before a correction. */
export function useEarlierFilms(): (job: SocialJob | null) => PostedFilm | null {
  const { jobs, ledger } = useStore(posts, (all) => all);
  const clips = useMemo(() => {
    const toCome = new Set(jobs.filter((job) => isToCome(job, Date.now())).map(({ id }) => id));
    return ledger.entries.flatMap(({ jobId, film }) => (film && toCome.has(jobId) ? film : []));
  }, [jobs, ledger]);
  const stateNow = useStatesOf(clips);
  return (job) => job && earlierFilmOf(job, ledger, stateNow, Date.now());
}

/** The posts of the open clip that will go out with a film from before a correction. */
export function useOpenClipPosts(): SocialJob[] {
  const { jobs, ledger } = useStore(posts, (all) => all);
  const projectId = useEditor(({ project }) => project.id);
  const clipId = useEditor(({ clip }) => clip?.id);
  const stateNow = useStateNow();
  return jobs.filter((job) => {
    const film = job.status === 'failed' ? null : earlierFilmOf(job, ledger, stateNow, Date.now());
    return film?.projectId === projectId && film.clipId === clipId;
  });
}

/** Reads a project's posts, and again after each film. The server is asked only if this computer knows of any. */
export function useProjectPosts(projectId: string): void {
  const made = useStore(films, (state) => state.made);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new film may be the one that a post needs
  useEffect(() => {
    void qxDesktop!.shorts.social.ledger().then(
      (ledger) => {
        if (ledger.ok && ledger.entries.some(({ film }) => film?.projectId === projectId))
          void refreshPosts();
      },
      () => {},
    );
  }, [projectId, made]);
}
