import { readFile } from 'node:fs/promises';
import type { FailedAnswer } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import { projectFile } from './project-id.ts';
import type { ProjectStore } from './project-store.ts';
import type { SourceStore } from './sources/source-store.ts';

export interface RemovedProject {
  id: string;
  /** Its last document; null when that was missing or damaged. */
  project: Record<string, unknown> | null;
}

interface ProjectRemovalServices {
  projectsDir: string;
  store: Pick<ProjectStore, 'remove'>;
  sources: Pick<SourceStore, 'mentionedIn'>;
  /** What others keep for a project outside its folder. Nobody waits for them, and their failures change nothing. */
  followers: readonly ((removed: RemovedProject) => unknown)[];
}

export type RemoveProject = ReturnType<typeof createProjectRemoval>;

/** Removes a project with all that belongs to it. Its videos stay: they are named, so that the page can offer to clean. */
export function createProjectRemoval({ projectsDir, store, sources, followers }: ProjectRemovalServices) {
  return async (request: { id?: unknown }): Promise<{ ok: true; sources: string[] } | FailedAnswer> => {
    const { id } = request;
    const text = isValidId(id) ? await readFile(projectFile(projectsDir, id), 'utf8').catch(() => '') : '';
    const answer = await store.remove(request);
    if (!answer.ok) return answer;

    const removed: RemovedProject = { id: id as string, project: parse(text) };
    for (const follow of followers)
      void Promise.resolve(removed)
        .then(follow)
        .catch(() => {});
    return { ok: true, sources: sources.mentionedIn(text) };
  };
}

function parse(text: string): Record<string, unknown> | null {
  try {
    return asRecord(JSON.parse(text));
  } catch {
    return null;
  }
}
