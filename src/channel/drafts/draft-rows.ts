/** Reads the rows of the draft queue and the lines of its log from their files. */
import { isMemberOf } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { CHANNEL_TITLE_MAX, isVideoId } from '../fetched-fields.ts';
import { cleanText, firstOfEach, isChannelId, isTimeText, TITLE_MAX } from '../watch/watch-rules.ts';
import { isAccountTag, isDay, isDraftProjectId, isTicket, timeOrEpoch } from './account-day.ts';
import { AUTO_DAY_MAX, type DraftReason, isDraftReason } from './draft-rules.ts';
import type { AutoDraftRun, AutoDraftState } from './requests.ts';

/**
 * This limit and the next hold for the whole file, not for each account.
 */
const KEEP_ROWS = 200;
const RUNS_KEEP = 30;
export const MAX_RUN_CLIPS = 99;

/**
 * The states in which a draft has ended. The log accepts only these, while a row of the queue can
 * also be waiting or in progress.
 */
const RESULTS = ['made', 'failed', 'skipped'] as const;
const STATES = ['queued', 'working', ...RESULTS] as const;

export interface AutoDraftRow {
  acct: string;
  videoId: string;
  channelId: string;
  title: string;
  channelTitle: string;
  state: (typeof STATES)[number];
  reason: DraftReason | null;
  projectId: string | null;
  /** When the video was added to the queue. */
  at: string;
  /** The local day on which the draft started. It counts towards the limit of that day. */
  day: string | null;
  ticket: string | null;
  workAt: string | null;
  viewed: boolean;
  /** The user has asked for this draft, which is then made whatever becomes of its channel's switch. */
  wanted?: true;
}

type RunLine = AutoDraftRun & { acct: string };

/**
 * Only the account, the video and the state are indispensable. Any other field that fails its
 * check falls back to null, false or a default text, so one damaged field doesn't cost the whole
 * row.
 */
export function draftRowOf(value: unknown): AutoDraftRow | [] {
  const row = asRecord(value) ?? {};
  const { acct, videoId, channelId, state, reason, projectId, day, ticket, workAt } = row;
  if (!isAccountTag(acct) || !isVideoId(videoId) || !isMemberOf(STATES, state)) return [];
  return {
    acct,
    videoId,
    channelId: isChannelId(channelId) ? channelId : '',
    title: cleanText(row.title, TITLE_MAX),
    channelTitle: cleanText(row.channelTitle, CHANNEL_TITLE_MAX),
    state,
    reason: isDraftReason(reason) ? reason : null,
    projectId: isDraftProjectId(projectId) ? projectId : null,
    at: timeOrEpoch(row.at),
    day: isDay(day) ? day : null,
    ticket: isTicket(ticket) ? ticket : null,
    workAt: isTimeText(workAt) ? workAt : null,
    viewed: row.viewed === true,
    ...(row.wanted === true && { wanted: true }),
  };
}

/** Reads the queue's rows. Each account has at most one row for a video. */
export const draftRowsOf = (rows: readonly unknown[]): AutoDraftRow[] =>
  firstOfEach(rows.flatMap(draftRowOf), ({ acct, videoId }) => acct + videoId).slice(-KEEP_ROWS);

/**
 * Stricter than the reader of queue rows: a wrong time, count or result drops the line. A count
 * must be a real number, so "3" is refused. A reason is kept only for a video of which no draft
 * was made.
 */
function runLineOf(value: unknown): RunLine | [] {
  const { acct, at, video, clips, result, reason } = asRecord(value) ?? {};
  const isCount =
    typeof clips === 'number' && Number.isInteger(clips) && clips >= 0 && clips <= MAX_RUN_CLIPS;
  if (!isAccountTag(acct) || !isTimeText(at) || typeof video !== 'string') return [];
  if (!isCount || !isMemberOf(RESULTS, result)) return [];
  const line = { acct, at, video: cleanText(video, TITLE_MAX), clips, result };
  return result !== 'made' && isDraftReason(reason) ? { ...line, reason } : line;
}

export const runLinesOf = (lines: readonly unknown[]): RunLine[] =>
  lines.flatMap(runLineOf).slice(-RUNS_KEEP);

export const hasFallen = ({ state }: AutoDraftRow) => state === 'failed' || state === 'skipped';

/**
 * Sums up one account's rows for the page. They must be in queue order, since "last" means the
 * last in the list. A null account matches no row and gives an empty state.
 */
export function publicState(rows: readonly AutoDraftRow[], acct: string | null): AutoDraftState {
  const own = rows.filter((row) => row.acct === acct);
  const made = own.filter(({ state, projectId }) => state === 'made' && projectId);
  // Without a made draft, indexOf gives -1 and the slice starts at 0, so all rows remain. For
  // made, skipped, made, failed, the last made row has index 2 and only the failed one is left: a
  // later success hides earlier failures.
  const sinceLastMade = own.slice(own.indexOf(made.at(-1)!) + 1);
  const fallen = sinceLastMade.filter((row) => hasFallen(row) && !row.viewed).at(-1);
  // `ready` has the newest unviewed draft first, while `drafts` keeps the queue's order and
  // includes viewed ones. With pb, pc and pd made and pc viewed, ready is pd, pb and drafts is pb,
  // pc, pd.
  return {
    ready: made.flatMap(({ viewed, projectId }) => (viewed ? [] : projectId!)).reverse(),
    drafts: made.map(({ projectId }) => projectId!),
    queued: own.filter(({ state }) => state === 'queued').length,
    working: own.some(({ state }) => state === 'working'),
    note: fallen ? { reason: fallen.reason ?? 'failed', title: fallen.title } : null,
    dayMax: AUTO_DAY_MAX,
  };
}
