import { readFile } from 'node:fs/promises';
import type { FailedAnswer } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import { projectFile } from './project-id.ts';
import type { ProjectStore } from './project-store.ts';
import type { SourceStore } from './sources/source-store.ts';

export interface RemovedProject {
  id: string;
  /** The project's last document; null when it was missing or damaged. */
  project: Record<string, unknown> | null;
}

interface ProjectRemovalServices {
  projectsDir: string;
  store: Pick<ProjectStore, 'remove'>;
  sources: Pick<SourceStore, 'mentionedIn'>;
  /**
   * Functions that delete what other concerns store for the project. They run in the background, and their errors are
   * ignored.
   */
  followers: readonly ((removed: RemovedProject) => unknown)[];
}

export type RemoveProject = ReturnType<typeof createProjectRemoval>;

/**
 * Deletes a project and everything that belongs to it. Its videos stay in the library. The result names them, so that
 * the page can offer to delete them.
 */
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
