/**
 * The queue of videos for automatic drafts. It handles one at a time and only a few a day, and skips videos that have
 * waited too long.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { createJsonStore } from '#kit/json-store.ts';
import { notSaved } from '#kit/not-saved.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { localDay } from '#shared/local-time.ts';
import { clamp } from '#shared/numbers.ts';
import type { NewVideoRow } from '../watch/requests.ts';
import { isDraftProjectId, isoTime } from './account-day.ts';
import {
  type AutoDraftRow,
  draftRowOf,
  draftRowsOf,
  hasFallen,
  MAX_RUN_CLIPS,
  publicState,
  runLinesOf,
} from './draft-rows.ts';
import { AUTO_DAY_MAX, type DraftReason, isDraftReason } from './draft-rules.ts';
import type { AutoDraftRun, TakeAnswer } from './requests.ts';

const QUEUE_LATE_MS = 24 * 3_600_000;
const WORK_STALE_MS = 3 * 3_600_000;

type Video = Pick<NewVideoRow, 'videoId' | 'channelId' | 'title' | 'channelTitle'>;
type EndRow = (row: AutoDraftRow, result: AutoDraftRun['result'], reason: DraftReason | null) => void;

interface TakeRequest {
  acct: string;
  projectId: string;
  busy?: boolean;
  /** The reason for which all waiting videos are skipped. */
  blocked?: DraftReason;
  /** The ids of the channels whose new videos become drafts. Null if they can't be read now. */
  switchedOn: readonly string[] | null;
}

export interface FinishRequest {
  ticket: unknown;
  ok: boolean;
  projectId?: string;
  reason?: unknown;
  clips?: number;
}

export type AutoDraftStore = ReturnType<typeof createAutoDraft>;

/** Makes the queue. All of its functions reject when the queue's file can't be read or written. */
export function createAutoDraft({ dir, now = Date.now }: { dir: string; now?: () => number }) {
  const queue = createJsonStore<AutoDraftRow[]>({
    filePath: join(dir, 'auto-draft.json'),
    parse: ({ rows }) => (Array.isArray(rows) ? draftRowsOf(rows) : null),
    empty: () => [],
    toJson: (rows) => ({ rows: draftRowsOf(rows) }),
  });
  const log = createJsonStore<unknown[]>({
    filePath: join(dir, 'auto-draft-runs.json'),
    parse: ({ runs }) => (Array.isArray(runs) ? runs : null),
    empty: () => [],
    toJson: (runs) => ({ runs: runLinesOf(runs) }),
  });
  const inTurn = createSerialQueue();

  /** Changes the queue. `change` modifies the given rows, and calls `end` for finished ones, which are then logged. */
  const step = <Answer>(change: (rows: AutoDraftRow[], end: EndRow) => Answer, madeClips = 0) =>
    inTurn(async () => {
      const ended: AutoDraftRow[] = [];
      const end: EndRow = (row, state, reason) =>
        void ended.push(Object.assign(row, { state, reason, ticket: null, workAt: null }));
      const answer = await queue.change((rows) => {
        const before = JSON.stringify(rows);
        const own = change(rows, end);
        return JSON.stringify(rows) === before ? { answer: own } : { answer: own, state: rows };
      });
      const lines = ended.map(({ acct, title, channelTitle, state, reason }) => ({
        acct,
        at: isoTime(now()),
        video: title || channelTitle,
        clips: state === 'made' ? madeClips : 0,
        result: state,
        reason,
      }));
      // If the log can't be written, the change to the queue still counts.
      if (lines.length > 0)
        await log
          .change((runs) => ({ answer: null, state: [...runs, ...lines] }))
          .catch(notSaved('automatic drafts'));
      return { answer, ended };
    });

  const read = () => inTurn(async () => (await queue.read()).state);
  const workingRow = (rows: AutoDraftRow[], ticket: unknown) =>
    rows.find((row) => row.state === 'working' && row.ticket !== null && row.ticket === ticket);
  const rowOfVideo = (rows: AutoDraftRow[], acct: string, { videoId }: Video) =>
    rows.find((row) => row.acct === acct && row.videoId === videoId);
  const newRows = (acct: string, { videoId, channelId, title, channelTitle }: Video) =>
    [{ acct, videoId, channelId, title, channelTitle, state: 'queued', at: isoTime(now()) }].flatMap(
      draftRowOf,
    );

  /** How many drafts the account may still make today. Failed drafts don't count. */
  function leftToday(rows: AutoDraftRow[], acct: string): number {
    const day = localDay(now());
    const used = rows.filter((row) => row.acct === acct && row.day === day && !hasFallen(row));
    return Math.max(0, AUTO_DAY_MAX - used.length);
  }

  function takeNext(rows: AutoDraftRow[], end: EndRow, request: TakeRequest): TakeAnswer {
    const { acct, projectId, busy, blocked, switchedOn } = request;
    const ageOf = (time: string | null) => now() - (time ? Date.parse(time) : 0);
    const isWaiting = (row: AutoDraftRow) => row.state === 'queued' && row.acct === acct;
    for (const row of rows) {
      if (row.state === 'working' && ageOf(row.workAt) >= WORK_STALE_MS) end(row, 'failed', 'stopped');
      else if (isWaiting(row) && ageOf(row.at) >= QUEUE_LATE_MS) end(row, 'skipped', 'late');
      else if (isWaiting(row) && !row.wanted && switchedOn?.includes(row.channelId) === false)
        // The user knows why, so nothing is announced.
        end(Object.assign(row, { viewed: true }), 'skipped', null);
    }
    if (rows.some(({ state }) => state === 'working')) return { wait: 'working' };
    const waiting = rows.filter(isWaiting);
    const [first] = waiting;
    if (!first) return { wait: 'none' };
    if (blocked || leftToday(rows, acct) === 0) {
      for (const row of waiting) end(row, 'skipped', blocked ?? 'cap');
      return { wait: blocked ? 'blocked' : 'cap' };
    }
    if (busy || !switchedOn) return { wait: 'busy' };
    const ticket = randomUUID();
    Object.assign(first, {
      state: 'working',
      day: localDay(now()),
      ticket,
      workAt: isoTime(now()),
      projectId,
    });
    return { item: { ticket, videoId: first.videoId, title: first.title, channelTitle: first.channelTitle } };
  }

  return {
    idle: () => inTurn(() => {}),
    stateOf: async (acct: string | null) => publicState(acct ? await read() : [], acct),
    todayLeft: async (acct: string) => leftToday(await read(), acct),

    /** The log of past drafts, newest first. */
    runs: (acct: string | null): Promise<AutoDraftRun[]> =>
      inTurn(async () =>
        runLinesOf((await log.read()).state)
          .flatMap(({ acct: owner, ...run }) => (owner === acct ? run : []))
          .reverse(),
      ),

    /**
     * Ends the drafts that were in progress when the application ended, and returns them. One whose project was already
     * saved is finished. The others have failed, and aren't started again automatically.
     */
    async recover(hasProject: (id: string) => Promise<boolean>): Promise<AutoDraftRow[]> {
      const left = (await read()).filter(({ state }) => state === 'working');
      const isMade = await Promise.all(left.map(async (row) => row.projectId && hasProject(row.projectId)));
      const { ended } = await step((rows, end) => {
        for (const [index, { acct, videoId, ticket }] of left.entries()) {
          const row = rows.find((own) => own.acct === acct && own.videoId === videoId);
          // A page may have started another draft meanwhile.
          if (row?.state !== 'working' || row.ticket !== ticket) continue;
          if (isMade[index]) end(row, 'made', null);
          else end(row, 'failed', 'stopped');
        }
      });
      return ended;
    },

    async enqueue(videos: readonly Video[], acct: string): Promise<void> {
      await step((rows) => {
        for (const video of videos) if (!rowOfVideo(rows, acct, video)) rows.push(...newRows(acct, video));
      });
    },

    /**
     * Adds a skipped or failed video again, because the user asked for it. False when its draft is finished or in
     * progress.
     */
    async enqueueNow(video: Video, acct: string): Promise<boolean> {
      const { answer } = await step((rows) => {
        if (!rowOfVideo(rows, acct, video)) rows.push(...newRows(acct, video));
        const row = rowOfVideo(rows, acct, video);
        if (row && hasFallen(row))
          Object.assign(row, { state: 'queued', reason: null, day: null, at: isoTime(now()), viewed: false });
        if (row?.state === 'queued') row.wanted = true;
        return row?.state;
      });
      return answer !== 'working' && answer !== 'made';
    },

    /** Starts the next draft. `ended` lists the rows that were skipped or failed during this call. */
    take: (request: TakeRequest) => step((rows, end) => takeNext(rows, end, request)),

    /** Ends a draft and returns its row. Undefined when the ticket doesn't belong to a running draft. */
    async finish({ ticket, ok, projectId, reason, clips = 0 }: FinishRequest) {
      const { ended } = await step(
        (rows, end) => {
          const row = workingRow(rows, ticket);
          if (row && ok && isDraftProjectId(projectId)) end(Object.assign(row, { projectId }), 'made', null);
          else if (row) end(row, 'failed', isDraftReason(reason) ? reason : 'failed');
        },
        clamp(clips, 0, MAX_RUN_CLIPS),
      );
      return ended.at(0);
    },

    /** Puts a draft back into the queue. It keeps its place and age, and no longer counts towards today's limit. */
    async requeue(ticket: string): Promise<boolean> {
      const { answer } = await step((rows) => {
        const row = workingRow(rows, ticket);
        return row && Object.assign(row, { state: 'queued', day: null, ticket: null, workAt: null });
      });
      return answer !== undefined;
    },

    /** Marks results as seen: those of one project, or all of the account. Returns how many were new. */
    async viewed(acct: string | null, projectId?: string): Promise<number> {
      const { answer } = await step((rows) => {
        const unseen = rows
          .filter((row) => row.acct === acct && !row.viewed && (row.state === 'made' || hasFallen(row)))
          .filter((row) => projectId === undefined || row.projectId === projectId);
        for (const row of unseen) row.viewed = true;
        return unseen.length;
      });
      return answer;
    },
  };
}
