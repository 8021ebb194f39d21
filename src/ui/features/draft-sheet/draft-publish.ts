// Turns the chosen drafts into scheduled posts: picks times, prepares and exports the clips, and sends them one by one.
import type { QxDesktop } from '#bridge/contract.ts';
import { isAhead } from '#channel/publish/rules/calendar-days.ts';
import { refusalReasonOf } from '#channel/publish/rules/job-reasons.ts';
import type { BatchRequest } from '#exports/batch/requests.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import {
  POST_LIMITS,
  type PostTexts,
  type Privacy,
  type PublishFailure,
  SCHEDULE_LEAD_MS,
  type SocialAccount,
} from '#shared/social.ts';
import type { ROW_REASONS } from './ko-sheet.ts';

const HOURS_APART = 6;
/** Ranks from here on only sort: the clip wasn't proposed by the AI. */
export const UNRANKED = 100;

export interface DraftClip {
  clipId: string;
  /** Clips with lower ranks are posted first. */
  rank: number;
  title: string;
  /** A credit line that must be part of the post. */
  credit?: string | null;
}

export interface DraftSchedule {
  hour: number;
  perDay: 1 | 2;
}

export interface DraftPublishContext {
  projectId: string;
  clips: readonly DraftClip[];
  now: number;
  schedule: DraftSchedule;
  account: Pick<SocialAccount, 'id' | 'platform'>;
  privacy: Privacy;
}

type RowReason = keyof typeof ROW_REASONS;

interface Slot {
  clipId: string;
  at: string;
}

/** Why a clip has no scheduled post. When its file was exported, a retry reuses it. */
interface Failure {
  reason: RowReason;
  filePath?: string;
  /** The specific message of the preparation or export. */
  line?: string;
}
/** Codes for what the exported video lacks. */
type Lacks = Pick<RenderResult, 'warnings'>;
type Film = ({ filePath: string } & Lacks) | Failure;

export type DraftScheduleRow = Slot &
  (({ state: 'scheduled'; jobId: string } & Lacks) | ({ state: 'failed' } & Failure));

type Shorts = QxDesktop['shorts'];

export interface DraftPublishDeps extends Pick<Shorts['draftPublish'], 'take' | 'done'> {
  prepare(clipIds: readonly string[]): Promise<Readonly<Record<string, string>>>;
  plan(clipIds: readonly string[]): Promise<Pick<BatchRequest, 'items' | 'numbers' | 'library'>>;
  renderBatch: Shorts['renderBatch'];
  markExported(clipId: string): unknown;
  /** Whether a film shows its clip as it is now. */
  isCurrent(clipId: string, filePath: string): Promise<boolean>;
  publish: Shorts['social']['publish'];
  report(row: DraftScheduleRow): void;
  now(): number;
  /** Aborted when the user stops. Clips that aren't scheduled by then can be scheduled again. */
  signal: AbortSignal;
}

/** Why nothing was started; null when every clip got a row. */
export type Refusal = 'no-press' | 'plan' | 'cap' | null;

export const postOf = ({ title, credit }: DraftClip): PostTexts => ({
  title: title.trim().slice(0, POST_LIMITS.title),
  description: credit ?? '',
  tags: [],
});

/** Chooses times from tomorrow on, in local calendar days. */
export function draftPublishSlots(
  clips: readonly DraftClip[],
  now: number,
  { hour, perDay }: DraftSchedule,
): Slot[] {
  const pair = hour + HOURS_APART < 24 ? [hour, hour + HOURS_APART] : [hour - HOURS_APART, hour];
  const hours = perDay === 2 ? pair : [hour];
  const today = new Date(now);
  return [...clips]
    .sort((one, other) => one.rank - other.rank)
    .map(({ clipId }, place) => {
      const day = today.getDate() + 1 + Math.floor(place / hours.length);
      const at = new Date(today.getFullYear(), today.getMonth(), day, hours[place % hours.length]);
      return { clipId, at: at.toISOString() };
    });
}

async function renderForPublish(
  clipIds: string[],
  { now, projectId }: DraftPublishContext,
  deps: DraftPublishDeps,
) {
  const answer = await deps
    .plan(clipIds)
    .then((plan) => deps.renderBatch({ ...plan, folder: 'remembered', runKey: now, projectId }))
    .catch(() => null);
  return clipIds.map((clipId): [string, Film] => {
    if (!answer) return [clipId, { reason: 'render' }];
    if (answer.canceled || answer.busy) return [clipId, { reason: answer.canceled ? 'canceled' : 'busy' }];
    const made = answer.results.find(({ candidateId }) => candidateId === clipId);
    if (!made) return [clipId, { reason: deps.signal.aborted ? 'stopped' : 'render' }];
    deps.markExported(clipId);
    return [clipId, made.aiLabel ? { reason: 'ai' } : { filePath: made.outputPath, warnings: made.warnings }];
  });
}

/** Exports the clips. Clips that couldn't be prepared are skipped. */
async function filmsOf(
  clipIds: string[],
  context: DraftPublishContext,
  deps: DraftPublishDeps,
): Promise<Map<string, Film>> {
  const held = await deps.prepare(clipIds).catch(() => null);
  if (deps.signal.aborted) return new Map(clipIds.map((clipId) => [clipId, { reason: 'stopped' }]));
  const ready = held ? clipIds.filter((clipId) => !(clipId in held)) : [];
  const films = new Map(ready.length > 0 ? await renderForPublish(ready, context, deps) : []);
  for (const clipId of clipIds)
    if (!films.has(clipId)) films.set(clipId, { reason: 'prep', line: held?.[clipId] });
  return films;
}

function reasonOf({ reason, status }: PublishFailure): RowReason {
  if (reason === 'stopped') return reason;
  if (reason === 'consent' || reason === 'terms') return 'consent';
  if (status === 401) return 'login';
  return refusalReasonOf({ status }) === 'refused' ? 'refused' : 'failed';
}

async function scheduleDraftClip(
  slot: Slot,
  film: Film,
  { clips, account, privacy }: DraftPublishContext,
  deps: DraftPublishDeps,
): Promise<DraftScheduleRow> {
  const failed = (failure: Failure): DraftScheduleRow => ({ ...slot, state: 'failed', ...failure });
  if ('reason' in film) return failed(film);
  const { filePath, warnings } = film;
  if (deps.signal.aborted) return failed({ reason: 'stopped', filePath });
  const post = postOf(clips.find(({ clipId }) => clipId === slot.clipId)!);
  if (!post.title) return failed({ reason: 'title', filePath });
  // Exporting may have taken longer than the time left. A retry chooses a later time.
  if (!isAhead(slot.at, deps.now(), SCHEDULE_LEAD_MS)) return failed({ reason: 'late', filePath });
  const answer = await deps
    .publish({
      ...post,
      filePath,
      platform: account.platform,
      accountId: account.id,
      privacy,
      scheduledAt: slot.at,
    })
    .catch(() => null);
  if (answer?.ok) return { ...slot, state: 'scheduled', jobId: answer.job.id, warnings };
  return failed(
    !answer || answer.uncertain ? { reason: 'uncertain' } : { reason: reasonOf(answer), filePath },
  );
}

/** Reserves its posts in the daily limit, from the first export to the last row. */
async function runSlots(
  slots: readonly Slot[],
  context: DraftPublishContext,
  deps: DraftPublishDeps,
  filePath?: string,
): Promise<Refusal> {
  const given = await deps.take({ count: slots.length }).catch(() => null);
  if (!given?.ticket || given.count < 1) return 'cap';
  const allowed = slots.slice(0, given.count).map(({ clipId }) => clipId);
  const films = filePath ? new Map([[allowed[0], { filePath }]]) : await filmsOf(allowed, context, deps);
  const jobIds: string[] = [];
  for (const slot of slots) {
    const row = await scheduleDraftClip(slot, films.get(slot.clipId) ?? { reason: 'cap' }, context, deps);
    if (row.state === 'scheduled') jobIds.push(row.jobId);
    deps.report(row);
  }
  await deps.done({ ticket: given.ticket, jobIds }).catch(() => {});
  return null;
}

/** Only the browser can mark an event as a real user action. */
type Press = Pick<Event, 'isTrusted'>;

export async function startDraftPublish(press: Press, context: DraftPublishContext, deps: DraftPublishDeps) {
  if (!press.isTrusted) return 'no-press';
  const slots = draftPublishSlots(context.clips, context.now, context.schedule);
  return slots.length > 0 ? runSlots(slots, context, deps) : 'plan';
}

/** A clip that may have been posted is never sent again. A video with an AI label would get the label twice. */
export const mayRetry = (row: DraftScheduleRow) =>
  row.state === 'failed' && row.reason !== 'uncertain' && row.reason !== 'ai';

export async function retryDraftPublishRow(
  press: Press,
  row: DraftScheduleRow,
  context: DraftPublishContext,
  deps: DraftPublishDeps,
): Promise<Refusal> {
  if (!press.isTrusted) return 'no-press';
  const { clips, now, schedule } = context;
  const own = clips.filter(({ clipId }) => clipId === row.clipId);
  if (own.length === 0 || row.state !== 'failed' || !mayRetry(row)) return 'plan';
  const slots = isAhead(row.at, now, SCHEDULE_LEAD_MS)
    ? [{ clipId: row.clipId, at: row.at }]
    : draftPublishSlots(own, now, { ...schedule, perDay: 1 });
  const { clipId, filePath } = row;
  const isReady = filePath !== undefined && (await deps.isCurrent(clipId, filePath));
  return runSlots(slots, context, deps, isReady ? filePath : undefined);
}
