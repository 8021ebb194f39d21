import { makeJobs } from '#ui/editor/workspace-actions.ts';
import { pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { renderNotices } from '#ui/features/inbox/render-notices.ts';

/** The bell keeps a failed export for a user who has left the editor. */
export function noticeFailedExports(): void {
  let told: unknown = null;
  makeJobs.subscribe(() => {
    const { failure } = makeJobs.get();
    if (failure?.kind !== 'one' || failure === told) return;
    told = failure;
    const { projectId, title, detail: why } = failure;
    pushNotices(renderNotices({ projectId, runKey: Date.now(), made: 0, failed: 1, why, title }, Date.now()));
  });
}
