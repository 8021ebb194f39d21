// Adds server results to their project that arrived while it was closed.
import { useEffect, useRef, useState } from 'react';
import { heldLongformCommands } from '#editing/longform/long-cut.ts';
import { storedSession } from '#editing/proposals/asking/ask.ts';
import { isShown } from '#editing/proposals/asking/session-scenes.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { applyFlowCommands, clipsAdded } from '#ui/editor/films/clip-steps.ts';
import { allSaved } from '#ui/editor/project/activity.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { jobs, noteTaken, putAside } from '#ui/features/jobs/job-store.ts';
import { HELD_TEXTS } from '#ui/features/jobs/ko-jobs.ts';
import { longCutClips, longTitleOf } from '#ui/features/longform/long-cut-run.ts';
import { flowOf, setFlow } from '#ui/features/pick/flow/flow-store.ts';
import { putArrival } from '#ui/features/pick/flow/recommend-run.ts';
import { ASK, PICK, RUN } from '#ui/features/pick/ko-pick.ts';
import { newIdsOf, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { heldTranscriptCommand } from './held-transcript.ts';
import { forgetPreparation } from './preparation.ts';

const inTurn = createSerialQueue();

function dropTranscriptOnceSaved(projectId: string): void {
  void allSaved()
    .then(() => qxDesktop!.held.drop({ projectId, kind: 'transcript' }))
    .then(() => noteTaken(projectId))
    .catch(() => {});
}

/** Gives the project in the editor the transcript that was heard while it was closed. */
export function takeHeldTranscript(projectId: string): Promise<void> {
  return inTurn(async () => {
    const command = await heldTranscriptCommand(editor.get().project);
    const { id, transcript } = editor.get().project;
    if (!command || id !== projectId || transcript) return;
    editor.dispatch(command);
    forgetPreparation(projectId);
    dropTranscriptOnceSaved(projectId);
  });
}

/** Says that scenes have come, unless the user sees nothing else. An earlier message may say that they haven't. */
function tellArrived(
  projectId: string,
  arrivals: readonly NonNullable<ReturnType<typeof putArrival>>[],
): void {
  const { view, draft } = flowOf(projectId);
  const session = storedSession(editor.get().project);
  // Who is just writing another wish goes on with that.
  const isAwaited = view === 'ai' && (!draft || (session !== null && isShown(session, draft)));
  const isInForm = view !== null && view !== 'cards' && !isAwaited;
  const added = arrivals.flatMap((arrival) => arrival.added).length;
  const isBehind = added === 0 && arrivals.some(({ hasLeft }) => hasLeft);
  const isBeside = added > 0 && added < (session?.candidates.length ?? 0);
  const place = isBehind ? PICK.earlier : isInForm && ASK.cards;
  const text = place ? RUN.cameBehind(place) : isBeside ? RUN.added(added) : null;
  setFlow(projectId, {
    outcome: text ? { text } : null,
    areComing: false,
    hasUnseen: isInForm,
    ...(isAwaited && { view: 'cards' }),
  });
}

/** Returns whether the clip was made. */
type MakeLongCut = (commands: EditCommand[]) => Promise<boolean>;

/** The user has made clips meanwhile, so the long cut becomes one more. */
function addLongCut(commands: EditCommand[]): Promise<boolean> {
  const [made, flow] = longCutClips(commands, HELD_TEXTS.longform);
  return applyFlowCommands(editor, made.commands, flow);
}

/**
 * The core hands out each result once, and keeps it until the project is saved with it. If the project is closed
 * meanwhile, the result is given back.
 */
export function takeHeldAnswers(projectId: string, makeLongform: MakeLongCut = addLongCut): Promise<void> {
  const { held } = qxDesktop!;
  const isOpen = () => editor.get().project.id === projectId;
  const dropOnceSaved = (kind: 'recommend' | 'longform') =>
    void allSaved()
      .then(() => held.drop({ projectId, kind, isTaken: true }))
      .catch(() => {});
  /** Several results may have arrived. The latest comes last. */
  async function take(kind: 'recommend' | 'longform'): Promise<unknown[]> {
    const value = isOpen() ? await held.take({ projectId, kind }) : null;
    if (value === null) return [];
    if (!isOpen()) {
      await putAside(projectId, kind, value);
      return [];
    }
    noteTaken(projectId);
    return [value].flat();
  }
  return inTurn(async () => {
    // After a power cut, a transcript can still wait for the project that was just saved with it.
    const { transcript } = editor.get().project;
    if (isOpen() && transcript && (await held.list())[projectId]?.includes('transcript'))
      dropTranscriptOnceSaved(projectId);
    const arrivals = await take('recommend');
    const put = arrivals.flatMap((arrival) => putArrival(arrival) ?? []);
    if (put.length > 0) tellArrived(projectId, put);
    if (arrivals.length > 0) dropOnceSaved('recommend');
    if ((await held.list())[projectId]?.includes('longform')) {
      await pauses.wordsPlaced();
      // The cut without a plan may just be coming into the project.
      await clipsAdded();
    }
    const plans = await take('longform');
    const [value, ...later] = plans;
    const { project } = editor.get();
    const commands = heldLongformCommands(project, value, newIdsOf(value), longTitleOf(project));
    // What couldn't be added waits until the project is opened again.
    if (commands?.length && !(await makeLongform(commands).catch(() => false)))
      await held.put({ projectId, kind: 'longform', value: plans });
    // The first one may have opened the editor, which then takes the next.
    else {
      if (commands?.length) void allSaved().then(() => noteSaved(value));
      if (later.length > 0) await putAside(projectId, 'longform', later);
      else if (value) dropOnceSaved('longform');
    }
  }).catch(() => {});
}

/** Returns false until the open project has received its waiting results. */
export function useHeldAnswers(makeLongform?: MakeLongCut): boolean {
  const projectId = useEditor(({ project }) => project.id);
  const [isTaken, setTaken] = useState(false);
  const waiting = useStore(jobs, ({ held }) => `${held[projectId]}`);
  const make = useRef(makeLongform);
  make.current = makeLongform;
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks again when something has arrived
  useEffect(
    () => void takeHeldAnswers(projectId, make.current).then(() => setTaken(true)),
    [projectId, waiting],
  );
  return isTaken;
}

/** In the editor, new scenes are added to the list of clips. There is no other screen that waits for the transcript. */
export function HeldAnswers() {
  const projectId = useEditor(({ project }) => project.id);
  const isHeard = useStore(jobs, ({ held }) => held[projectId]?.includes('transcript') === true);
  useEffect(() => void (isHeard && takeHeldTranscript(projectId)), [projectId, isHeard]);
  useHeldAnswers();
  return null;
}
