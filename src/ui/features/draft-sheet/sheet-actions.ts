import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { aborted, stoppedWith } from '#kit/stoppable.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { clipDigest } from '#shared/project/clip-digest.ts';
import type { Project } from '#shared/project/project-types.ts';
import { hasSignInEnded } from '#ui/account/auth-store.ts';
import { createBake, libraryRecord } from '#ui/editor/films/bake.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import type { InboxNotice } from '#ui/features/inbox/inbox-store.ts';
import { replaceNotices, scheduledNotice } from '#ui/features/posts/post-notices.ts';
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
import { draftClipsOf } from './sheet-facts.ts';
import { NO_RUN, sheetRun } from './sheet-store.ts';

const bake = createBake(editor, () => qxDesktop);

export const rowLine = (row: DraftScheduleRow): string =>
  row.state === 'scheduled'
    ? [SHEET.scheduled(scheduleText(row.at)), warned(row.warnings)].filter(Boolean).join('. ')
    : (row.line ?? ROW_REASONS[row.reason]);

const failureId = (projectId: string, clipId: string) => `upload-fail:draft:${projectId}:${clipId}`;

function draftPublishNotice(projectId: string, row: DraftScheduleRow, now: number): InboxNotice {
  if (row.state === 'scheduled') return scheduledNotice(row.jobId, rowLine(row), now);
  const text =
    row.reason === 'failed' ? SHEET.notScheduled : `${SHEET.notScheduled} · ${ROW_REASONS[row.reason]}`;
  return {
    id: failureId(projectId, row.clipId),
    kind: 'upload-fail',
    at: new Date(now).toISOString(),
    text,
    target: { screen: 'project', id: projectId },
  };
}

function depsOf(projectId: string, signal: AbortSignal): DraftPublishDeps {
  const { draftPublish, library, renderBatch, renderBatchStop, social } = qxDesktop!.shorts;
  let project: Project;
  return {
    ...draftPublish,
    signal,
    renderBatch: (request) => stoppedWith(signal, renderBatchStop, () => renderBatch(request)),
    async publish(request) {
      const answer = await stoppedWith(signal, social.stop, () => social.publish(request));
      const isSignedOut = !answer.ok && !answer.uncertain && (await hasSignInEnded());
      return isSignedOut ? { ...answer, status: 401 } : answer;
    },
    now: Date.now,
    async prepare(clipIds) {
      await timing.settled(projectId, clipIds, signal);
      const preparing = bake.prepareClipsForBake((await bake.projectOf(projectId))!, clipIds, { signal });
      const prepared = await Promise.race([aborted(signal), preparing]);
      if (!prepared) return {};
      project = prepared.project;
      return prepared.held;
    },
    plan: async (clipIds) => ({
      items: clipIds.map((clipId) => buildPayload(project, clipId)!),
      numbers: clipIds.map((clipId) => project.clips.findIndex(({ id }) => id === clipId) + 1),
      library: clipIds.map((clipId) => libraryRecord(project, clipId)),
    }),
    async isCurrent(clipId, filePath) {
      const [films, now] = await Promise.all([library.list().catch(() => null), bake.projectOf(projectId)]);
      const isIt = (film: LibraryItem) => film.path === filePath && film.fileState === 'ok';
      const film = films?.ok ? films.items.find(isIt) : undefined;
      return now !== null && film?.digest === clipDigest(now, clipId);
    },
    markExported: (clipId) => bake.noteExported(libraryRecord(project, clipId)),
    report(row) {
      sheetRun.set({ rows: { ...sheetRun.get().rows, [row.clipId]: row } });
      const isStopped = row.state === 'failed' && row.reason === 'stopped';
      const notices = isStopped ? [] : [draftPublishNotice(projectId, row, Date.now())];
      replaceNotices([failureId(projectId, row.clipId)], notices);
    },
  };
}

let stop = new AbortController();

/** Ends the preparation and the sending at once. A film that is being made is finished, and sent when the user retries. */
export function stopScheduling(): void {
  sheetRun.set({ isStopping: true });
  stop.abort();
}

/** Set immediately on the press, before any waiting, so that a second press is ignored. */
async function alone(
  context: DraftPublishContext,
  working: string[],
  run: (deps: DraftPublishDeps) => Promise<Refusal>,
): Promise<void> {
  if (sendGuard.get().isTaken) return;
  sendGuard.set({ isTaken: true });
  stop = new AbortController();
  sheetRun.set({ context, working, isCapped: false, isStopping: false });
  activity.set({ isScheduling: true });
  const refusal = await run(depsOf(context.projectId, stop.signal)).finally(() =>
    sendGuard.set({ isTaken: false }),
  );
  activity.set({ isScheduling: false });
  const hasRows = Object.keys(sheetRun.get().rows).length > 0;
  sheetRun.set({ ...(hasRows ? { working: [] } : NO_RUN), isCapped: refusal === 'cap' });
}

export function scheduleClips(press: Event, context: DraftPublishContext): void {
  // A run that has rows was already sent.
  if (sheetRun.get().context) return;
  const clipIds = context.clips.map(({ clipId }) => clipId);
  void alone(context, clipIds, (deps) => startDraftPublish(press, context, deps));
}

export function retryClip(press: Event, clipId: string): void {
  const { context: first, rows } = sheetRun.get();
  const row = rows[clipId];
  if (!first || !row) return;
  void alone(first, [clipId], async (deps) => {
    // The title may have been corrected since.
    const project = await bake.projectOf(first.projectId);
    const clips = project ? draftClipsOf(project) : [];
    return retryDraftPublishRow(press, row, { ...first, clips, now: Date.now() }, deps);
  });
}
