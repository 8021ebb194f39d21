import { playhead } from '#ui/editor/playing/playhead.ts';
import { isMakingFilms } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { forgetHistories } from '#ui/editor/project/kept-histories.ts';
import { drafts, followDrafts, isAutoDraft } from '#ui/features/home/draft-store.ts';
import { pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { goHome, placeNow } from '#ui/places/place.ts';
import { startDraftRunner } from './draft-runner.ts';

function runDrafts(): void {
  const bridge = qxDesktop!;
  const { autoDraft } = bridge.shorts;
  followDrafts();
  const look = startDraftRunner(drafts, {
    autoDraft,
    held: bridge.held,
    pushNotices,
    work: async (item, projectId) => (await import('./draft-work.ts')).makeDraft(bridge, item, projectId),
  });
  // A draft that was interrupted by the user's work continues when that work has ended.
  let wasBusy = false;
  jobs.subscribe(() => {
    const isBusy = jobs.get().rows.some(({ endedAt }) => endedAt === null);
    if (wasBusy && !isBusy) void look();
    wasBusy = isBusy;
  });

  // While the window is hidden, only the runner is needed. Leaving a project saves it first.
  autoDraft.onWindowHidden(({ rendering }) => {
    playhead.pause();
    for (const player of document.querySelectorAll<HTMLMediaElement>('video, audio')) player.pause();
    if (rendering || isMakingFilms()) return;
    forgetHistories();
    if (placeNow().projectId) goHome();
  });
}

/** Marks a draft as seen when it is opened, in whatever way. */
function noteOpenedDrafts(): void {
  let openId = editor.get().project.id;
  editor.subscribe(() => {
    const projectId = editor.get().project.id;
    if (projectId === openId) return;
    openId = projectId;
    if (isAutoDraft(projectId)) qxDesktop!.shorts.autoDraft.viewed({ projectId }).catch(() => {});
  });
}

export const feature: Feature = {
  startUp: [
    { id: 'auto-drafts', order: 300, run: runDrafts },
    { id: 'opened-drafts', order: 301, run: noteOpenedDrafts },
  ],
};
