// Makes a long cut. If the user leaves the screen, the server's plan is still awaited and then stored for the project.
import { useEffect, useRef, useState } from 'react';
import type { LongformAnswer } from '#ai/longform/requests.ts';
import { type CutSettings, cleanCutSettings, cutSettingsSummary } from '#editing/longform/cut-settings.ts';
import { type HeldLongform, type LongformAsk, longformCommands } from '#editing/longform/long-cut.ts';
import {
  cleanLongformPlan,
  type LongformPlan,
  type LongformTarget,
  MAX_LONG_TITLE_CHARS,
  MAX_LONGFORM_MUST_INCLUDE,
  planText,
} from '#editing/longform/plan.ts';
import { wholeRange } from '#editing/proposals/asking/ask.ts';
import { transcriptLines } from '#editing/script/caption-lines.ts';
import { ordersOf } from '#shared/answer.ts';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { withGraft } from '#ui/editor/lines/dict-graft.ts';
import { allSaved } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { putAside } from '#ui/features/jobs/job-store.ts';
import type { PickedClips } from '#ui/features/pick/pick.ts';
import { timelineMedia } from '#ui/features/timeline/timeline-store.ts';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import {
  askForOthers,
  giveBack,
  keepAnswer,
  newIdsOf,
  noteSaved,
  readAnswers,
} from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import type { FlowApply } from '#ui/places/steps.ts';
import { PLAN_NOTES } from './ko-long-cut.ts';

const SETTINGS_KEY = 'qx.longform.settings';
/** Milliseconds for which the plan is shown before the editor opens. */
const REVEAL_MS = 1400;
const NOTES: Partial<Record<string, string>> = {
  ...PLAN_NOTES,
  age: PLAN_NOTES.consent,
  terms: PLAN_NOTES.consent,
};

interface LongRun {
  stage: 'planning' | 'listening' | 'ready';
  startedAt: number;
  settings: CutSettings;
  plan: LongformPlan | null;
  /** Aborts waiting for a plan that hasn't been requested from the server yet. */
  skipping: AbortController;
}

interface PlanWish {
  target: LongformTarget;
  mustInclude: string;
}

const WISHES_KEY = 'long-cut-wishes';
/** What was wished for last. The same press after a restart then gets the plan that is paid for. */
export const lastWish = (projectId: string): PlanWish =>
  readAnswers<PlanWish>(WISHES_KEY)[projectId] ?? { target: 'all', mustInclude: '' };

type OnClips = (clips: PickedClips, flow?: FlowApply) => unknown;

const runs = createStore<Partial<Record<string, LongRun>>>({});
/** For each project, the visible screen that receives the long cut. */
const takers = new Map<string, OnClips>();

export const longTitleOf = ({ name }: Project) => planText(name, MAX_LONG_TITLE_CHARS);

/** A saved look is made for shorts, so the long cut's format and line length replace those of the look. */
export function longCutClips(commands: EditCommand[], note?: string): Parameters<OnClips> {
  const clipIds = commands.flatMap((command) => (command.type === 'add-clip' ? command.clipId : []));
  return [
    { commands, clipIds },
    { note, after: commands.filter(({ type }) => type === 'set-design') },
  ];
}

interface PlanAnswer {
  plan: LongformPlan | null;
  note?: string;
  /** What the core has answered, or null when it didn't. */
  answer: LongformAnswer | null;
}

async function askPlan(
  project: Project,
  { target, mustInclude }: PlanWish,
  held: Omit<HeldLongform, 'plan'>,
): Promise<PlanAnswer> {
  const transcript = project.transcript!;
  const language = transcript.language || 'ko';
  const request = {
    sentences: transcriptLines(transcript).filter(({ text }) => text !== ''),
    target,
    mustInclude: mustInclude.trim().slice(0, MAX_LONGFORM_MUST_INCLUDE),
    language,
    writeLanguage: language === 'ko' ? undefined : 'ko',
    projectId: project.id,
    held,
  };
  const answer = await askForOthers(() => qxDesktop!.shorts.longform.plan(request)).catch(() => null);
  const plan = answer?.ok ? cleanLongformPlan(answer.plan, wholeRange(project).to) : null;
  if (plan) return { plan, answer };
  const reason = answer?.ok ? undefined : answer?.reason;
  const maySettle = (reason === 'auth' || reason === 'terms') && takers.has(project.id);
  if (maySettle && (await answerRefusal(reason)).next === 'retry')
    return askPlan(project, { target, mustInclude }, held);
  return { plan, answer, note: NOTES[reason ?? ''] ?? PLAN_NOTES.failed };
}

/** Without a wish, no server is asked. A cut is made even if the plan fails. */
export async function askLongformPlan(
  shown: Project,
  ask: LongformAsk,
  wish: PlanWish | null,
): Promise<void> {
  const { id } = shown;
  if (runs.get()[id] || !shown.transcript) return;
  if (wish) keepAnswer(WISHES_KEY, id, wish);
  const run: LongRun = {
    stage: wish ? 'planning' : 'listening',
    startedAt: Date.now(),
    settings: ask.settings,
    plan: null,
    skipping: new AbortController(),
  };
  runs.set({ [id]: run });
  const isWanted = () => runs.get()[id]?.skipping === run.skipping;
  try {
    const { signal } = run.skipping;
    const skipped = new Promise<Project>((done) => signal.addEventListener('abort', () => done(shown)));
    const project = wish ? await Promise.race([withGraft(shown), skipped]) : shown;
    const held = { ...ask, transcriptKey: transcriptKeyOf(project.transcript!), askedAt: run.startedAt };
    const { plan, answer, note }: PlanAnswer =
      wish && !signal.aborted
        ? await askPlan(project, wish, held)
        : { plan: null, answer: null, note: wish ? PLAN_NOTES.cancelled : undefined };
    if (!isWanted()) return void giveBack(answer);
    runs.set({ [id]: { ...run, stage: 'listening', plan } });
    await pauses.wordsPlaced();
    runs.set({ [id]: { ...run, stage: 'ready', plan } });
    if (plan && takers.has(id)) await new Promise((done) => setTimeout(done, REVEAL_MS));
    const take = takers.get(id);
    let isKept = false;
    if (take) {
      const commands = longformCommands(editor.get().project, plan, ask, newIdsOf(answer));
      const [made, flow] = longCutClips(commands, note);
      await take(made, flow);
      isKept = editor.get().project.clips.some((clip) => made.clipIds.includes(clip.id));
    } else if (answer?.ok)
      isKept = await putAside(id, 'longform', { ...held, plan, orders: ordersOf(answer) });
    if (isKept) void allSaved().then(() => noteSaved(answer));
    else void giveBack(answer);
  } finally {
    // After a stop, another long cut may already be coming.
    if (isWanted()) runs.set({ [id]: undefined });
  }
}

/** Continues without the plan, even before the server has been asked. */
export function skipPlan(projectId: string): void {
  runs.get()[projectId]?.skipping.abort();
  qxDesktop!.shorts.longform.cancel({ projectId }).catch(() => {});
}

const readSupported = () => qxDesktop!.shorts.longform.supported();

/** Makes no long cut. What the server has planned comes with the next press for the same. */
export function stopLongCut(projectId: string): void {
  skipPlan(projectId);
  runs.set({ [projectId]: undefined });
}

export type LongCut = ReturnType<typeof useLongCut>;

export function useLongCut(project: Project, onClips: OnClips) {
  const { id } = project;
  const run = useStore(runs, (all) => all[id]);
  const [settings, setSettings] = useState(() => cleanCutSettings(readKept(SETTINGS_KEY)));
  const [wish, setWish] = useState(() => lastWish(id));
  const [wantsAi, setAi] = useState<boolean | null>(null);
  const offersAi = useAnswer(readSupported)[0] === true;
  const isSignedIn = useAuth()?.signedIn === true;
  const usesAi = offersAi && (wantsAi ?? isSignedIn);

  const take = useRef(onClips);
  take.current = onClips;
  useEffect(() => {
    takers.set(id, (...made) => take.current(...made));
    return () => void takers.delete(id);
  }, [id]);

  // Prepares the editor's timeline while the server works on the plan.
  const { from, to } = wholeRange(project);
  const isRunning = run !== undefined;
  useEffect(
    () => (isRunning ? timelineMedia.prepareAhead([[{ startSeconds: from, endSeconds: to }]]) : undefined),
    [isRunning, from, to],
  );

  return {
    run,
    settings,
    summary: cutSettingsSummary(settings),
    wish,
    offersAi,
    usesAi,
    setAi,
    setWish,
    change(fields: Partial<CutSettings>) {
      const next = cleanCutSettings({ ...settings, ...fields });
      setSettings(next);
      writeKept(SETTINGS_KEY, next);
    },
    start: () => askLongformPlan(project, { settings, title: longTitleOf(project) }, usesAi ? wish : null),
    skipPlan: () => skipPlan(id),
    stop: () => stopLongCut(id),
  };
}
