// Runs typed requests. Local rules interpret them first, the server interprets the rest, and all steps form one undo
// step.
import type { QxDesktop } from '#bridge/contract.ts';
import { commandsThatFit } from '#editing/merge/unchanged-since.ts';
import { WHY_TEXTS } from '#editing/say/ko-say.ts';
import { parseSayText, unknownStep } from '#editing/say/read/parse-say-text.ts';
import { clauseRefusal } from '#editing/say/read/read-clause.ts';
import { isKnown } from '#editing/say/read/reading.ts';
import { type StepAt, sayAdjustTarget } from '#editing/say/say-adjust.ts';
import { type SayFacts, sayFactsOf } from '#editing/say/say-facts.ts';
import {
  isSameWish,
  mergeServerSteps,
  overlaps,
  sayAskPlan,
  sayRequestFacts,
  trimsTooLong,
} from '#editing/say/say-plan.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, newId, type Project } from '#shared/project/project-types.ts';
import { cleanSayReply, type SayStep, sayAskStep } from '#shared/say-types.ts';
import { paletteRows } from '#ui/editor/controls/palette.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { layerFrameRect } from '#ui/editor/layers/layer-boxes.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor, pickedIn } from '#ui/editor/project/editor-store.ts';
import { giveBack } from '#ui/kit/state/kept-answers.ts';
import { registered } from '#ui/places/register.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import type { IntentRunner } from '#ui/places/steps.ts';
import { MISS_TEXTS, OFF_INTENT_TEXTS } from './ko-say.ts';
import { type Missed, sayMissLines } from './say-misses.ts';
import { type SayTurn, sayTurns } from './say-turns.ts';

const TURNS_KEPT = 20;

/** The facts about the open clip that requests need. */
export function sayFacts(): SayFacts {
  const { clip, project } = editor.get();
  const layerId = pickedIn(editor.get(), 'layer');
  const { layers = [], aspect = '9:16' } = clip!.design;
  const placed = layers.map((layer) => {
    const { x, y, w, h } = layerFrameRect(layer, aspect);
    return { id: layer.id, kind: layer.kind, selected: layer.id === layerId, x: x + w / 2, y: y + h / 2 };
  });
  return sayFactsOf(clip!, project.source, placed);
}

export function latestStep(): StepAt {
  const { past, present, dropped } = editor.get().history;
  return { depth: dropped + past.length, key: editor.steps.get(present)?.key ?? null };
}

const turnOf = (id: string) => sayTurns.get().turns.find((turn) => turn.id === id);
const intentOf = ({ intent }: SayStep) => registered('intents').find(({ id }) => id === intent);
const update = (id: string, change: Partial<SayTurn>) =>
  sayTurns.set({
    turns: sayTurns.get().turns.map((turn) => (turn.id === id ? { ...turn, ...change } : turn)),
  });

/** Pictures can be added to any open clip. All other steps apply only to the clip for which they were requested. */
export const fitsOpenClip = ({ clipId }: SayTurn, steps: readonly SayStep[]) =>
  editor.get().clip?.id === clipId ||
  (editor.get().clip !== null && steps.every(({ intent }) => intent === 'image-add'));

/**
 * 「앞 3초」 and 「5초부터 8초까지」 mean the seconds that the user sees now, so these steps run before others change the speed
 * or the cuts, and the latest stretch first.
 */
function inRunningOrder(steps: readonly SayStep[]): SayStep[] {
  const rank = ({ intent, args }: SayStep) => {
    if ('mode' in args) return 0;
    return intent === 'range-cut' ? 1 + args.from : Number(intent === 'trim-edge');
  };
  return steps.toSorted((one, other) => rank(other) - rank(one));
}

/** Returns whether anything has changed. The project may have been closed since it was asked for. */
async function placeSteps(
  projectId: string,
  key: string,
  commandsFor: (project: Project) => EditCommand[],
): Promise<boolean> {
  const { project } = editor.get();
  if (project.id === projectId) return editor.dispatchAll(commandsFor(project), key);
  const placed = await changeProject(projectId, (now) => {
    const commands = commandsFor(now);
    return commands.length > 0 ? commands : null;
  });
  return placed === 'placed';
}

/** Each step is planned on the project as changed by the previous steps. */
async function runSteps(steps: readonly SayStep[], key: string) {
  const { clip: open, project: before, cutsLocked, layersLocked } = editor.get();
  const tooLong = trimsTooLong(steps, sayFacts());
  const outcomes = new Map<SayStep, Awaited<ReturnType<IntentRunner>>>();
  const commands: EditCommand[] = [];
  let project = before;
  for (const step of inRunningOrder(steps)) {
    const clip = project.clips.find(({ id }) => id === open!.id)!;
    const outcome =
      tooLong.has(step) && !cutsLocked
        ? { why: WHY_TEXTS.tooLong }
        : await plan(step, { project, clip, cutsLocked, layersLocked });
    const next =
      'why' in outcome
        ? project
        : outcome.commands.reduce((state, command) => applyCommand(state, command), project);
    outcomes.set(step, 'why' in outcome || next !== project ? outcome : { why: WHY_TEXTS.already });
    if ('commands' in outcome) commands.push(...outcome.commands);
    project = next;
  }
  // Some steps take long, such as a picture that is made for them. What was edited meanwhile stays as it is.
  let fitting: EditCommand[] = [];
  const changed = await placeSteps(before.id, key, (project) => {
    const now = editor.get();
    const isLocked = now.cutsLocked !== cutsLocked || now.layersLocked !== layersLocked;
    const base = editor.measured(before);
    fitting = isLocked && project === now.project ? [] : commandsThatFit(commands, base, project);
    return fitting;
  });
  // The request's own entry shows what was done and offers undo, so the notice is hidden.
  if (changed) editor.hush();
  const done: { step: SayStep; line: string }[] = [];
  const missed: Missed[] = [];
  for (const step of steps) {
    const outcome = outcomes.get(step)!;
    const isDone = 'commands' in outcome && changed && outcome.commands.every((own) => fitting.includes(own));
    if (isDone) done.push({ step, line: outcome.line });
    else {
      if ('commands' in outcome) outcome.giveBack?.();
      missed.push({ step, why: 'why' in outcome ? outcome.why : MISS_TEXTS.changed });
    }
  }
  return { done, missed };
}

async function plan(
  ...[step, context]: Parameters<IntentRunner>
): Promise<Awaited<ReturnType<IntentRunner>>> {
  const intent = intentOf(step);
  if (!intent) return { why: OFF_INTENT_TEXTS[step.intent] ?? MISS_TEXTS.off };
  try {
    return await ((await intent.load()) as IntentRunner)(step, context);
  } catch (error) {
    reportFailure(`intent ${step.intent}`, error);
    return { why: MISS_TEXTS.failed };
  }
}

const saidIn = (clip: Clip | null) =>
  (clip?.segments ?? []).flatMap(({ captions }) => captions.map(({ text }) => text)).join(' ');

const missLines = (
  { text, near, rest }: SayTurn,
  missed: readonly Missed[],
  fallback?: string,
  adjusted?: SayStep,
) =>
  sayMissLines([...missed, ...rest.map((step) => ({ step }))], {
    request: text,
    rows: paletteRows(actions.facts()),
    said: saidIn(editor.get().clip),
    near,
    fallback,
    adjusted,
  });

async function finish(turn: SayTurn, steps: readonly SayStep[], fallback?: string): Promise<void> {
  const undoKey = `say:${turn.clipId}:${turn.id}`;
  const { done, missed } = fitsOpenClip(turn, steps)
    ? await runSteps(steps, undoKey)
    : { done: [], missed: steps.map((step) => ({ step, why: MISS_TEXTS.changed })) };
  // For example, a photo couldn't be downloaded, and the user is told to try again.
  if (steps.length > 0 && done.length === 0) turn.giveBack?.();
  const facts = editor.get().clip && sayFacts();
  // Steps that weren't finished, such as a colour without a value, get the adjustment buttons first.
  const adjustable = [...turn.rest, ...done.map(({ step }) => step).toReversed()];
  const adjusted = facts ? adjustable.find((step) => sayAdjustTarget(step, facts)) : undefined;
  update(turn.id, {
    state: done.length > 0 ? 'done' : 'unknown',
    lines: done.map(({ line }) => line),
    steps: [],
    misses: missLines(turn, missed, fallback, adjusted),
    undoKey: done.length > 0 ? undoKey : null,
    tabs: [...new Set(done.flatMap(({ step }) => intentOf(step)?.tabs ?? []))],
    adjust: adjusted && sayAdjustTarget(adjusted, facts!),
    stepAt: latestStep(),
  });
}

type SayServer = Pick<QxDesktop['shorts'], 'saySupported' | 'sayAsk'>;

/** Returns the server's interpretation of a text, or the reason for a failure. */
async function askServer(server: SayServer, text: string) {
  const facts = sayFacts();
  const request = {
    text,
    language: editor.get().project.transcript?.language || 'ko',
    facts: sayRequestFacts(facts, facts.captionY),
  };
  const ask = () =>
    server.sayAsk({ requestId: newId(), ...request }).catch(() => ({ ok: false as const, reason: 'failed' }));
  const first = await ask();
  const answer = !first.ok && first.reason === 'repeat' ? await ask() : first;
  if (!answer.ok) return answer.reason ?? 'failed';
  return { ...cleanSayReply(answer), giveBack: () => void giveBack(answer) };
}

const isWorthAsking = (step: SayStep) =>
  step.intent === 'unknown' && (step.args.reason ?? 'amount') === 'amount' && sayAskPlan(step.text).ask;

export async function answerTypedRequest(
  typed: string,
  server: SayServer | undefined = globalThis.qxDesktop?.shorts,
): Promise<void> {
  const text = typed.normalize('NFC').trim();
  const { clip } = editor.get();
  if (!text || !clip) return;
  const parsed = parseSayText(text, sayFacts().titleLines.join('\n'));
  const read = parsed.length > 0 ? parsed : [unknownStep(text, clauseRefusal(text))];
  // 「자막이 작아요, 키워줘」 is one step, not two.
  let steps = read.filter(
    (step, at) => isKnown(step) && read.findIndex((other) => isSameWish(other, step)) === at,
  );
  const rest = read.filter((step) => !isKnown(step));
  const turn: SayTurn = {
    id: newId(),
    clipId: clip.id,
    text,
    state: 'asking',
    lines: [],
    steps: [],
    picks: {},
    rest,
    near: null,
    misses: [],
    tabs: [],
  };
  sayTurns.set({ turns: [...sayTurns.get().turns, turn].slice(-TURNS_KEPT) });

  const unread = rest.filter(isWorthAsking);
  let fallback: string | undefined;
  if (unread.length > 0 && (await server?.saySupported().catch(() => false)) && turnOf(turn.id)) {
    const parts = unread.length < read.length ? unread.map((step) => step.text) : undefined;
    const reply = await askServer(server!, parts?.join(', ') ?? text);
    if (typeof reply === 'string') fallback = MISS_TEXTS.server[reply];
    else {
      const local = steps;
      steps = mergeServerSteps(text, local, reply.steps, parts);
      turn.near = reply.near;
      turn.giveBack = reply.giveBack;
      turn.rest = rest.filter(
        (own) => !unread.includes(own) || !steps.some((step) => !local.includes(step) && overlaps(own, step)),
      );
    }
  }
  // The editor was closed meanwhile.
  if (!turnOf(turn.id)) return turn.giveBack?.();
  if (steps.some((step) => step.ask && intentOf(step)) && fitsOpenClip(turn, steps))
    update(turn.id, {
      state: 'plan',
      steps,
      rest: turn.rest,
      near: turn.near,
      misses: missLines(turn, [], fallback),
    });
  else {
    // Some steps take long, such as a picture that is drawn.
    update(turn.id, { steps });
    await finish(turn, steps, fallback);
  }
}

/** Cards whose steps are running, so that each card runs only once. */
const running = new Set<string>();

/** Stores the user's choices on a card, and runs its steps once all questions are answered. */
export async function runPlannedCard(id: string, given: SayTurn['picks']): Promise<void> {
  const turn = turnOf(id);
  if (turn?.state !== 'plan' || running.has(id) || !fitsOpenClip(turn, turn.steps)) return;
  const picks = { ...turn.picks, ...given };
  update(id, { picks });
  const steps = turn.steps.map((step, at) =>
    step.ask ? (picks[at] === undefined ? null : sayAskStep(step, picks[at])) : step,
  );
  if (!steps.every((step) => step !== null)) return;
  running.add(id);
  await finish(turn, steps).finally(() => running.delete(id));
}
