import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { renderNotices } from '#ui/features/inbox/render-notices.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const BEGUN_KEY = 'films-begun';

/** Adds a failed export to the inbox if the user has left the editor. */
export async function noticeFailedExports(): Promise<void> {
  let told: unknown = null;
  makeJobs.subscribe(() => {
    const { failure } = makeJobs.get();
    if (failure?.kind !== 'one' || failure === told) return;
    told = failure;
    const { projectId, title, detail: why } = failure;
    pushNotices(renderNotices({ projectId, runKey: Date.now(), made: 0, failed: 1, why, title }, Date.now()));
  });
  // Exports continue while the page reloads. After this response, the page knows about them.
  await qxDesktop!.jobs.get().catch(() => {});
  noticeCutOffFilms();
}

const beingMade = () => [
  ...new Set(
    jobs
      .get()
      .rows.flatMap(({ kind, projectId, endedAt }) =>
        kind === 'render' && projectId && endedAt === null ? projectId : [],
      ),
  ),
];

/** Reports at the next start that quitting had interrupted exports. */
export function noticeCutOffFilms(): void {
  const begun = readKept(BEGUN_KEY);
  const goesOn = beingMade();
  const at = new Date().toISOString();
  const cutOff = (Array.isArray(begun) ? begun : []).filter((id) => !goesOn.includes(id));
  pushNotices(
    cutOff.map((id: string) => ({
      id: `render-fail:${id}:${at}`,
      kind: 'render-fail',
      at,
      text: MAKE_TEXTS.cutOff,
      target: { screen: 'project', id },
    })),
  );
  let known = '';
  const remember = () => {
    const now = beingMade();
    if (known === now.join()) return;
    known = now.join();
    writeKept(BEGUN_KEY, now);
  };
  writeKept(BEGUN_KEY, goesOn);
  jobs.subscribe(remember);
}
