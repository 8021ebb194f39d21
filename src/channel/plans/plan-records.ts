/** Checks plans. The store uses these rules, and so does the page for plans that couldn't be stored. */
import { asRecord, isText, listOf } from '#shared/record.ts';
import {
  CHANNEL_TITLE_MAX,
  clip,
  countOf,
  firstOfEachId,
  isOneOf,
  isTime,
  isVideoId,
  KEEP_MS,
  VIDEO_TITLE_MAX,
} from '../fetched-fields.ts';
import {
  type ChannelPlanRequest,
  type ChannelSummary,
  type EvidenceRow,
  PLAN_SEED_MAX,
  PLAN_SOURCES,
  PLANS_PER_RUN,
} from './plan-request.ts';

export const PLAN_NOTE_MAX = 200;
const TOPIC_MAX = 60;
const ANGLE_MAX = 160;
const LINE_MAX = 80;
const EVIDENCE_PER_PLAN = 3;

export interface ChannelPlan {
  id: string;
  createdAt: string;
  /** Deleted 30 days after `createdAt`. */
  channel: ChannelSummary | null;
  seed: string | null;
  topic: string;
  /** Why the idea suits the channel. */
  angle: string;
  titles: string[];
  /** The text for the first three seconds. */
  hook: string[];
  outline: string[];
  /**
   * The videos on which the plan is based. An expired one keeps only its id, its source and the time of its figures.
   */
  evidence: (EvidenceRow & { expired: boolean })[];
  note: string;
  madeAt: string | null;
  /** The text for the first 30 seconds. */
  script?: string[];
}

/** Whether the value is the id of a stored plan. */
export const isPlanId = (value: unknown): value is string => isText(value) && /^p_[0-9a-f]{12}$/.test(value);

function linesOf(value: unknown, min: number, max: number): string[] | null {
  const lines = listOf(value).flatMap((line) => clip(line, LINE_MAX) || []);
  return lines.length >= min ? lines.slice(0, max) : null;
}

function cleanChannel(value: unknown): ChannelSummary | null {
  const row = asRecord(value) ?? {};
  const title = clip(row.title, CHANNEL_TITLE_MAX);
  const [count, averageViews, medianViews] = [
    countOf(row.count),
    countOf(row.averageViews),
    countOf(row.medianViews),
  ];
  return title && count !== null && averageViews !== null && medianViews !== null
    ? { title, count, averageViews, medianViews }
    : null;
}

function cleanEvidence(value: unknown, nowMs: number, onExpired?: () => void) {
  const row = asRecord(value) ?? {};
  const { id, source } = row;
  if (!isVideoId(id) || !isOneOf(PLAN_SOURCES, source)) return null;
  const observedAt = isTime(row.observedAt) ? row.observedAt : '';
  const expired = row.expired === true || !observedAt || nowMs - Date.parse(observedAt) > KEEP_MS;
  if (expired && row.expired !== true) onExpired?.();
  const fetched = expired ? {} : row;
  return {
    id,
    title: clip(fetched.title, VIDEO_TITLE_MAX),
    channelTitle: clip(fetched.channelTitle, CHANNEL_TITLE_MAX),
    views: countOf(fetched.views),
    publishedAt: isTime(fetched.publishedAt) ? fetched.publishedAt : '',
    observedAt,
    source,
    expired,
  };
}

/** Checks a plan. `onExpired` is called when outdated data is removed from it. */
export function cleanPlan(value: unknown, nowMs: number, onExpired?: () => void): ChannelPlan | null {
  const row = asRecord(value) ?? {};
  const { id, createdAt, madeAt } = row;
  const topic = clip(row.topic, TOPIC_MAX);
  const [titles, hook, outline] = [
    linesOf(row.titles, 3, 3),
    linesOf(row.hook, 1, 2),
    linesOf(row.outline, 3, 5),
  ];
  if (!isText(id) || !isTime(createdAt) || !topic || !titles || !hook || !outline) return null;
  const evidence = listOf(row.evidence).flatMap((each) => cleanEvidence(each, nowMs, onExpired) ?? []);
  if (evidence.length === 0) return null;
  const channel = nowMs - Date.parse(createdAt) > KEEP_MS ? null : cleanChannel(row.channel);
  if (row.channel && !channel) onExpired?.();
  const script = linesOf(row.script, 3, 6);
  return {
    id,
    createdAt,
    channel,
    seed: clip(row.seed, PLAN_SEED_MAX) || null,
    topic,
    angle: clip(row.angle, ANGLE_MAX),
    titles,
    hook,
    outline,
    evidence: firstOfEachId(evidence).slice(0, EVIDENCE_PER_PLAN),
    note: clip(row.note, PLAN_NOTE_MAX),
    madeAt: isTime(madeAt) ? madeAt : null,
    ...(script && { script }),
  };
}

export type PlanGround = Pick<ChannelPlanRequest, 'channel' | 'seed' | 'evidence'>;

/** Makes a plan from an idea. Figures are taken from the request, never from the server's idea. */
export function planOfIdea(idea: unknown, ground: PlanGround, id: string, nowMs: number): ChannelPlan | null {
  const { topic, angle, titles, hook, outline, script, evidenceIds } = asRecord(idea) ?? {};
  const { channel, seed } = ground;
  const createdAt = new Date(nowMs).toISOString();
  const evidence = listOf(evidenceIds).map((named) => ground.evidence.find((row) => row.id === named));
  return cleanPlan(
    { id, createdAt, channel, seed, topic, angle, titles, hook, outline, script, evidence },
    nowMs,
  );
}

/**
 * Matches links and invisible characters. A plan can't contain them, because its text is copied into titles and
 * descriptions.
 */
const UNFIT_TEXT = /https?:\/\/|www\.|[\p{Cc}\u202a-\u202e\u2066-\u2069]/iu;

const hasFitTexts = ({ topic, angle, titles, hook, outline, script = [] }: ChannelPlan) =>
  angle !== '' &&
  ![topic, angle, ...titles, ...hook, ...outline, ...script].some((text) => UNFIT_TEXT.test(text));

/** The ideas that couldn't be stored, with temporary ids. Titles that only copy an existing video are dropped. */
export function unsavedPlans(ideas: unknown, request: ChannelPlanRequest, turn: number, nowMs: number) {
  const copied = new Set(request.evidence.map(({ title }) => title.toLowerCase()));
  const plans = listOf(ideas).flatMap((value) => {
    const idea = asRecord(value) ?? {};
    const titles = listOf(idea.titles)
      .slice(0, 10)
      .filter((title) => !copied.has(clip(title).toLowerCase()));
    const plan = planOfIdea({ ...idea, titles, script: request.script && idea.script }, request, '', nowMs);
    return plan && hasFitTexts(plan) && (plan.script || !request.script) ? [plan] : [];
  });
  return plans.slice(0, PLANS_PER_RUN).map((plan, index) => ({ ...plan, id: `u${turn}x${index}` }));
}
