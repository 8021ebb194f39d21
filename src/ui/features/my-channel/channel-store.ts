// The screen's state. It outlives the screen, because a paid analysis or plan may arrive later.
import type { Answer } from '#bridge/contract.ts';
import type { SavedVideo } from '#channel/discover/requests.ts';
import {
  CHANNEL_TITLE_MAX,
  clip,
  firstOfEachId,
  isTime,
  isVideoId,
  KEEP_MS,
  VIDEO_TITLE_MAX,
} from '#channel/fetched-fields.ts';
import {
  applyInsightPart,
  type ChannelInsights,
  channelInsightsOf,
  type PartialInsights,
} from '#channel/plans/insight-records.ts';
import { type ChannelPlan, unsavedPlans } from '#channel/plans/plan-records.ts';
import { type ChannelPlanRequest, type EvidenceRow, PLAN_EVIDENCE_MAX } from '#channel/plans/plan-request.ts';
import { channelKey } from '#channel/watch/watch-rules.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { asRecord, isText, listOf, textOf } from '#shared/record.ts';
import { auth, userKey } from '#ui/account/auth-store.ts';
import { failureText, signedCall } from '#ui/account/signed-call.ts';
import { keepInMindWhile } from '#ui/editor/project/activity.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { areComing, keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { ANALYSIS_FAILURES, type CHANNEL, PLAN_FAILURES, PLANS } from './ko-my-channel.ts';

interface Analysis {
  /** The `userKey` of who ordered it. */
  by: string;
  /** The channel as it was typed. */
  of: unknown;
  insights: ChannelInsights;
  at: string;
  /** The connection broke, and these parts have never come. */
  isCut: boolean;
}

/** The analyses that were seen last, the latest first. They outlive the window, because another one would cost again. */
const ANALYSES_KEY = 'channel-analysis';
const MOST_ANALYSES = 20;
/** For this long, whoever returns to a channel gets its last analysis. */
const FRESH_MS = 24 * 60 * 60_000;

function keptAnalyses(): Analysis[] {
  const kept = listOf(readKept(ANALYSES_KEY));
  const analyses = kept.flatMap((one) => {
    const { by, of, insights, at, isCut } = asRecord(one) ?? {};
    const told = channelInsightsOf(insights);
    return told && isText(by) && isTime(at) && Date.now() - Date.parse(at) < KEEP_MS
      ? { by, of, insights: told, at, isCut: isCut === true }
      : [];
  });
  if (analyses.length < kept.length) writeKept(ANALYSES_KEY, analyses);
  return analyses;
}
let analyses = keptAnalyses();

const isSameChannel = (one: unknown, other: unknown) => channelKey(one) === channelKey(other);

/** An earlier analysis of the same channel stays, unless the connection had broken. */
function keepAnalysis(analysis: Analysis): void {
  const isOther = ({ by, of, at, isCut }: Analysis) =>
    by !== analysis.by || !isSameChannel(of, analysis.of) || !(isCut || at === analysis.at);
  analyses = [analysis, ...analyses.filter(isOther)].slice(0, MOST_ANALYSES);
  writeKept(ANALYSES_KEY, analyses);
}

const ASKED_KEY = 'channel-asked';

/**
 * What a user finds when he opens the page: his last analysis, and what he typed and chose last. The same press after a
 * restart then gets what was ordered and hasn't been seen.
 */
function pageOf(user: string | null) {
  const analysis = analyses.find(({ by }) => by === user) ?? null;
  const { input, picked, seed, withScript } = asRecord(user && readAnswers(ASKED_KEY)[user]) ?? {};
  return {
    user,
    input: analysis && isSameChannel(input, analysis.of) ? '' : textOf(input),
    picked: listOf(picked).filter(isText) as readonly string[],
    seed: textOf(seed),
    withScript: withScript === true,

    tab: 'analysis' as (typeof CHANNEL.tabs)[number]['value'],
    analysis,
    /** Results so far; only while an analysis runs. */
    partial: null as PartialInsights | null,
    analysisNote: null as Outcome | null,

    saved: [] as readonly SavedVideo[],
    isMaking: false,
    planNote: null as Outcome | null,
    list: null as Answer<'qx:shorts:channel:plans:list'> | null,
    /** Plans that the core couldn't store, newest first. They exist only in this page. */
    unsaved: [] as readonly ChannelPlan[],
    open: null as string | null,
    /** Unsaved notes, by plan. */
    drafts: {} as Readonly<Record<string, string | undefined>>,
    problem: null as string | null,
  };
}

const userNow = () => (auth.get().state?.signedIn ? userKey() : null);

export const channel = createStore(pageOf(userNow()));

keepInMindWhile(channel, ({ unsaved }) => unsaved.length > 0, 'unsaved');
channel.subscribe(() => {
  const { user, input, picked, seed, withScript } = channel.get();
  if (user !== null) keepAnswer(ASKED_KEY, user, { input, picked, seed, withScript });
});

export type ChannelState = ReturnType<typeof channel.get>;

/** Shows each user his own page, as soon as nothing is being made on the other one. */
function turnToUser(): void {
  const [state, user] = [channel.get(), userNow()];
  if (user === null || state.user === user) return;
  // Whoever signs in for what he has typed goes on with it.
  if (state.user === null && (state.input || state.seed)) channel.set({ user });
  else if (!state.partial && !state.isMaking) {
    channel.set({ ...pageOf(user), tab: state.tab });
    if (state.list) void readPlans();
  }
}
auth.subscribe(turnToUser);
channel.subscribe(turnToUser);

const NOT_OK = { ok: false } as const;
let turns = 0;

const ownAnalyses = () => analyses.filter(({ by }) => by === channel.get().user);

/** Shows the channel's last analysis if it is fresh. Who sees it already and presses again gets a new one. */
export async function analyzeChannel({ again = true } = {}): Promise<void> {
  const { input, partial: running, analysis: shown } = channel.get();
  const of = input.trim();
  if (running || !of) return;
  const known = ownAnalyses().find(
    (each) => isSameChannel(each.of, of) && Date.now() - Date.parse(each.at) < FRESH_MS,
  );
  if (known && !(again && known === shown)) {
    keepAnalysis(known);
    return channel.set({ tab: 'analysis', analysis: known, analysisNote: null });
  }
  const bridge = qxDesktop!.shorts.channel;
  const turn = ++turns;
  let partial: PartialInsights = { sections: {} };
  channel.set({ tab: 'analysis', partial, analysisNote: null });
  const stopHearing = bridge.onPart((told) => {
    if (told.turn !== turn) return;
    partial = applyInsightPart(partial, told.part);
    channel.set({ partial });
  });
  const answer = await signedCall(() =>
    bridge.insights({ channel: of, language: 'ko', recentShorts: true, sections: true, turn }),
  );
  stopHearing();
  const told = answer.ok && channelInsightsOf(answer.insights);
  if (!told) {
    const text = failureText(ANALYSIS_FAILURES, answer.ok ? undefined : answer.reason);
    return channel.set({ partial: null, analysisNote: { text, failed: true } });
  }
  // When the connection breaks, the response has no sections, so those received before are kept. What never came is taken
  // from the channel's last analysis, if that is fresh.
  const earlier = answer.isCut ? known : undefined;
  const sections = { ...earlier?.insights.sections, ...partial.sections, ...told.sections };
  const topics = told.topics.length > 0 ? told.topics : (earlier?.insights.topics ?? []);
  const insights = { ...told, topics, sections };
  const isCut = answer.isCut === true && (!earlier || earlier.isCut);
  // An answer that nobody had received may have been waiting.
  const at = new Date(answer.orderedAt ?? Date.now()).toISOString();
  const analysis = { by: channel.get().user ?? '', of, insights, at, isCut };
  keepAnalysis(analysis);
  channel.set({ partial: null, analysis });
}

export const hasEarlierAnalysis = () => ownAnalyses().length > 1;

/** Shows the analysis that was seen before the present one, and after the oldest the latest. */
export function showEarlierAnalysis(): void {
  const own = ownAnalyses();
  const analysis = own[(own.indexOf(channel.get().analysis!) + 1) % own.length]!;
  channel.set({ analysis, input: String(analysis.of), analysisNote: null });
}

/** The videos that can serve as references: the analysed channel's recent shorts, then the saved ones. */
export function referencesOf({ analysis, saved }: Pick<ChannelState, 'analysis' | 'saved'>): EvidenceRow[] {
  const mine = analysis?.insights.recentShorts.map(({ id, title, views, publishedAt }) => ({
    id,
    title: clip(title, VIDEO_TITLE_MAX),
    channelTitle: clip(analysis.insights.channel.title, CHANNEL_TITLE_MAX),
    views,
    publishedAt: isTime(publishedAt) ? publishedAt : '',
    observedAt: analysis.at,
    source: 'mine' as const,
  }));
  const others = saved.flatMap(({ id, title, channelTitle, views, publishedAt, seenAt }) =>
    seenAt
      ? [{ id, title, channelTitle, views, publishedAt, observedAt: seenAt, source: 'saved' as const }]
      : [],
  );
  return firstOfEachId([...(mine ?? []), ...others].filter(({ id, title }) => isVideoId(id) && title));
}

/** Returns null while no reference is selected. */
function channelPlanRequest(state: ChannelState): ChannelPlanRequest | null {
  const references = referencesOf(state);
  const evidence = state.picked.flatMap((picked) => references.find(({ id }) => id === picked) ?? []);
  if (evidence.length === 0) return null;
  const insights = state.analysis?.insights;
  const title = clip(insights?.channel.title, CHANNEL_TITLE_MAX);
  const recent = title ? insights!.recent : null;
  return {
    language: 'ko',
    channel: recent && {
      title,
      count: recent.count,
      averageViews: recent.averageViews,
      medianViews: recent.medianViews,
    },
    seed: clip(state.seed) || null,
    evidence: evidence.slice(0, PLAN_EVIDENCE_MAX),
    ...(state.withScript && { script: true }),
  };
}

/** After a full disk, the core gets the ideas again that it couldn't store. */
const withoutStored = (stored: readonly ChannelPlan[]) =>
  channel.get().unsaved.filter(({ angle }) => !stored.some((plan) => plan.angle === angle));

function isListed({ id }: ChannelPlan): boolean {
  const { list } = channel.get();
  return list?.ok === true && list.items.some((plan) => plan.id === id);
}

const failure = (reason?: string): Outcome => ({ text: failureText(PLAN_FAILURES, reason), failed: true });

export const isPlanComing = ({ planNote }: Pick<ChannelState, 'planNote'>) => planNote?.text === PLANS.coming;

export async function readPlans(): Promise<void> {
  const isAwaited = isPlanComing(channel.get());
  const isOver = isAwaited && !(await areComing('channel-plan'));
  const [list, saved] = await Promise.all([
    qxDesktop!.shorts.channel.plans.list().catch(() => NOT_OK),
    qxDesktop!.shorts.discover.saved.list().catch(() => NOT_OK),
  ]);
  const late = isAwaited && list.ok && channel.get().list?.ok && list.items.find((plan) => !isListed(plan));
  channel.set({
    list,
    unsaved: withoutStored(list.ok ? list.items : []),
    saved: saved.ok ? saved.items : [],
    ...(isOver && { planNote: { text: PLANS.lost, failed: true } }),
    ...(late && { planNote: { text: PLANS.madeCount(1) }, open: late.id }),
  });
}

function changeList(change: (items: ChannelPlan[]) => ChannelPlan[]): void {
  const { list } = channel.get();
  channel.set({ list: { ok: true, items: change(list?.ok ? list.items : []), corrupt: false } });
}

export async function makePlans(): Promise<void> {
  const request = channelPlanRequest(channel.get());
  if (!request || channel.get().isMaking) return;
  channel.set({ isMaking: true, planNote: null });
  const answer = await signedCall(() => qxDesktop!.shorts.channel.plan(request));
  if (answer.ok) {
    // Those that have come by themselves come once more, in case that the user hasn't seen them.
    const text = answer.items.every(isListed) ? PLANS.known : PLANS.madeCount(answer.items.length);
    changeList((items) => firstOfEachId([...answer.items, ...items]));
    const planNote = { text };
    const unsaved = withoutStored(answer.items);
    return channel.set({ isMaking: false, planNote, open: answer.items[0]?.id, unsaved });
  }
  const rows = 'plans' in answer ? unsavedPlans(answer.plans, request, ++turns, Date.now()) : [];
  const reason = answer.reason === 'unsaved' && rows.length === 0 ? 'empty' : answer.reason;
  const { unsaved, open } = channel.get();
  channel.set({
    isMaking: false,
    planNote: reason === 'late' ? { text: PLANS.coming } : failure(reason),
    unsaved: [...rows, ...unsaved],
    open: rows[0]?.id ?? open,
  });
}

async function storeChange(call: Promise<OkAnswer<{ item: ChannelPlan }>>): Promise<boolean> {
  const answer = await call.catch(() => NOT_OK);
  if (answer.ok)
    changeList((items) => items.map((plan) => (plan.id === answer.item.id ? answer.item : plan)));
  channel.set({ problem: answer.ok ? null : PLANS.saveFailed });
  return answer.ok;
}

export const setDraft = (id: string, text: string | undefined) =>
  channel.set({ drafts: { ...channel.get().drafts, [id]: text } });

export async function savePlanNote({ id, note: stored }: ChannelPlan): Promise<void> {
  const note = channel.get().drafts[id];
  if (note === undefined || note === stored) return;
  const isStored = await storeChange(qxDesktop!.shorts.channel.plans.note({ id, note }));
  // Text typed while saving remains an unsaved draft.
  if (isStored && channel.get().drafts[id] === note) setDraft(id, undefined);
}

export const markMade = (id: string, on: boolean) =>
  storeChange(qxDesktop!.shorts.channel.plans.made({ id, on }));

/** Returns whether the plan was deleted. */
export async function removePlan(id: string): Promise<boolean> {
  const { ok } = await qxDesktop!.shorts.channel.plans.remove({ id }).catch(() => NOT_OK);
  if (ok) changeList((items) => items.filter((plan) => plan.id !== id));
  channel.set({ problem: ok ? null : PLANS.saveFailed });
  return ok;
}
