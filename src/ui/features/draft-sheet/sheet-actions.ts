import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { hasSignInEnded } from '#ui/account/auth-store.ts';
import { createBake, libraryRecord } from '#ui/editor/films/bake.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import type { InboxNotice } from '#ui/features/inbox/inbox-store.ts';
import { pushOwnNotices, scheduledId } from '#ui/features/posts/post-notices.ts';
import { sendGuard } from '#ui/features/posts/post-store.ts';
import { warned } from '#ui/features/stage/ko-stage.ts';
import {
  type DraftPublishContext,
  type DraftPublishDeps,
  type DraftScheduleRow,
  type Refusal,
  retryDraftPublishRow,
  startDraftPublish,
} from './draft-publish.ts';
import { ROW_REASONS, SHEET } from './ko-sheet.ts';
import { NO_RUN, sheetRun } from './sheet-store.ts';

const bake = createBake(editor, () => qxDesktop, Date.now);

export const rowLine = (row: DraftScheduleRow): string =>
  row.state === 'scheduled'
    ? [SHEET.scheduled(scheduleText(row.at)), warned(row.warnings)].filter(Boolean).join('. ')
    : (row.line ?? ROW_REASONS[row.reason]);

function draftPublishNotice(projectId: string, row: DraftScheduleRow, now: number): InboxNotice {
  const [key, at] = [`draft:${projectId}:${row.clipId}`, new Date(now).toISOString()];
  if (row.state === 'scheduled') {
    const kind = 'upload-scheduled';
    return { id: scheduledId(row.jobId), kind, at, text: rowLine(row), target: { screen: 'schedule' } };
  }
  const text =
    row.reason === 'failed' ? SHEET.notScheduled : `${SHEET.notScheduled} · ${ROW_REASONS[row.reason]}`;
  return {
    id: `upload-fail:${key}:${now}`,
    kind: 'upload-fail',
    at,
    text,
    target: { screen: 'project', id: projectId },
  };
}

function depsOf(projectId: string): DraftPublishDeps {
  const { draftPublish, renderBatch, social } = qxDesktop!.shorts;
  let project: Project;
  return {
    ...draftPublish,
    renderBatch,
    async publish(request) {
      const answer = await social.publish(request);
      const isSignedOut = !answer.ok && !answer.uncertain && (await hasSignInEnded());
      return isSignedOut ? { ...answer, status: 401 } : answer;
    },
    now: Date.now,
    async prepare(clipIds) {
      await timing.settled(projectId, clipIds);
      const prepared = await bake.prepareClipsForBake((await bake.projectOf(projectId))!, clipIds);
      project = prepared.project;
      return prepared.held;
    },
    plan: async (clipIds) => ({
      items: clipIds.map((clipId) => buildPayload(project, clipId)!),
      numbers: clipIds.map((clipId) => project.clips.findIndex(({ id }) => id === clipId) + 1),
      library: clipIds.map((clipId) => libraryRecord(project, clipId)),
    }),
    markExported: (clipId) => bake.noteExported(libraryRecord(project, clipId)),
    report(row) {
      sheetRun.set({ rows: { ...sheetRun.get().rows, [row.clipId]: row } });
      pushOwnNotices([draftPublishNotice(projectId, row, Date.now())]);
    },
  };
}

/** Set immediately on the press, before any waiting, so that a second press is ignored. */
async function alone(
  context: DraftPublishContext,
  working: string[],
  run: () => Promise<Refusal>,
): Promise<void> {
  if (sendGuard.get().isTaken) return;
  sendGuard.set({ isTaken: true });
  sheetRun.set({ context, working, isCapped: false });
  activity.set({ isScheduling: true });
  const refusal = await run().finally(() => sendGuard.set({ isTaken: false }));
  activity.set({ isScheduling: false });
  const hasRows = Object.keys(sheetRun.get().rows).length > 0;
  sheetRun.set({ ...(hasRows ? { working: [] } : NO_RUN), isCapped: refusal === 'cap' });
}

export function scheduleClips(press: Event, context: DraftPublishContext): void {
  // A run that has rows was already sent.
  if (sheetRun.get().context) return;
  const clipIds = context.clips.map(({ clipId }) => clipId);
  void alone(context, clipIds, () => startDraftPublish(press, context, depsOf(context.projectId)));
}

export function retryClip(press: Event, clipId: string): void {
  const { context: first, rows } = sheetRun.get();
  const row = rows[clipId];
  if (!first || !row) return;
  const context = { ...first, now: Date.now() };
  void alone(first, [clipId], () => retryDraftPublishRow(press, row, context, depsOf(context.projectId)));
}
