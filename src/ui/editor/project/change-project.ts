/**
 * Changes a project as it is at that moment, whether it is open or not. Whatever takes time, such as an answer of the
 * server or a search, hands its result to `changeProject` together with the ids of what it was made for. Meanwhile the
 * user may have edited the clip, opened another one or gone home.
 */
import type { QxDesktop } from '#bridge/contract.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { keepInMind } from './activity.ts';
import { applyEdits } from './edit-rules.ts';
import { type Editor, editor } from './editor-store.ts';
import { keepChange } from './kept-histories.ts';
import { saveAtOnce } from './project-saver.ts';

/**
 * Returns the commands for the project as it is now, or null when what the result was made for no longer exists. It is
 * called while nobody else can change the project, so it mustn't wait for anything.
 */
type Plan<Command> = (project: Project) => readonly Command[] | null;

/** What the change is for the user's undo: an edit that he asked for is a step, an automatic one is none. */
type Change =
  | { kind: 'edit'; plan: Plan<EditCommand>; step?: string }
  | { kind: 'automatic'; plan: Plan<AutomaticCommand> };

/**
 * "gone": the project was deleted or can't be read. "unfit": the result has lost its place. "waiting": the project can't
 * be written now, for example because the disk is full. The change is made as soon as it can.
 */
export type Placed = 'placed' | 'unfit' | 'gone' | 'waiting';

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 30_000;

type ProjectFiles = Pick<QxDesktop['project'], 'load' | 'save'>;

/** Opening, closing and changing the file of a project happen one after another, so that none misses the other's. */
export const projectTurn = createSerialQueue();

function changeOpen(open: Editor, change: Change): Placed {
  const { project } = open.get();
  if (change.kind === 'automatic') {
    const steps = change.plan(project);
    steps?.forEach(open.amend);
    return steps ? 'placed' : 'unfit';
  }
  const { plan, step } = change;
  const commands = plan(project);
  if (commands) open.lay(commands, step);
  if (commands?.length) saveAtOnce();
  return commands ? 'placed' : 'unfit';
}

export function createProjectChanges(open: Editor, files: () => ProjectFiles) {
  const isOpen = (id: string) => open.get().project.id === id;

  async function changeClosed(id: string, change: Change): Promise<Placed> {
    // The project may have been opened while this change waited for its turn.
    if (isOpen(id)) return changeOpen(open, change);
    const answer = await files().load({ id });
    const before = answer.ok && normalizeProject(answer.project);
    if (!before) return 'gone';
    const steps = change.plan(before);
    if (!steps) return 'unfit';
    const project = await applyEdits(before, steps);
    if (project === before) {
      // An earlier state may still contain what the steps are for, such as a clip that was deleted since.
      if (change.kind === 'automatic' && steps.length > 0) keepChange(project, open, steps, change.kind);
      return 'placed';
    }
    // The core rejects when the disk refuses, and answers when there is no such project.
    const saved = await files()
      .save({ id, project })
      .catch(() => null);
    if (!saved?.ok) return saved ? 'gone' : 'waiting';
    keepChange(project, open, steps, change.kind);
    return 'placed';
  }

  async function repeat(attempt: () => Promise<Placed>): Promise<void> {
    const release = keepInMind('unsaved');
    let pauseMs = FIRST_PAUSE_MS;
    do {
      await new Promise((done) => setTimeout(done, pauseMs));
      pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS);
    } while ((await attempt()) === 'waiting');
    release();
  }

  /** Never rejects. */
  async function change(id: string, wanted: Change): Promise<Placed> {
    if (isOpen(id)) return changeOpen(open, wanted);
    const attempt = () => projectTurn(() => changeClosed(id, wanted)).catch((): Placed => 'unfit');
    const placed = await attempt();
    if (placed === 'waiting') void repeat(attempt);
    return placed;
  }
  const amendProject = (id: string, plan: Plan<AutomaticCommand>) => change(id, { kind: 'automatic', plan });
  return {
    /**
     * Applies what the user has asked for, as one step of undo. Edits of the open project with the same `step` are
     * undone at once.
     */
    changeProject: (id: string, plan: Plan<EditCommand>, step?: string) =>
      change(id, { kind: 'edit', plan, step }),
    /** Applies automatic steps. They fill in what the user hasn't set, and are no step of undo. */
    amendProject,

    /** Returns the project as it is now, open or closed. Undefined when it no longer exists. */
    async latestProject(id: string): Promise<Project | undefined> {
      let latest: Project | undefined;
      const look = (project: Project) => {
        latest = project;
        return [];
      };
      await amendProject(id, look);
      return latest;
    },
  };
}

export const { changeProject, amendProject, latestProject } = createProjectChanges(
  editor,
  () => qxDesktop!.project,
);
