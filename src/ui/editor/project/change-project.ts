/**
 * Changes a project as it is at that moment, whether it is open or not. Whatever takes time, such as an answer of the
 * server or a search, hands its result to `changeProject` together with the ids of what it was made for. Meanwhile the
 * user may have edited the clip, opened another one or gone home.
 */
import type { QxDesktop } from '#bridge/contract.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { applyEdits } from './edit-rules.ts';
import { type Editor, editor } from './editor-store.ts';
import { keepStep } from './kept-histories.ts';

/**
 * Returns the commands for the project as it is now, or null when what the result was made for no longer exists. It is
 * called while nobody else can change the project, so it mustn't wait for anything.
 */
type Plan = (project: Project) => readonly EditCommand[] | null;

/**
 * What the change is for the user's undo: an edit that was asked for is a step. A noted fact and an automatic
 * measurement are none.
 */
type Kind = 'edit' | 'fact' | 'measurement';

/** "gone": the project was deleted or can't be read. "unfit": the result has lost its place. */
export type Placed = 'placed' | 'unfit' | 'gone' | 'not-saved';

type ProjectFiles = Pick<QxDesktop['project'], 'load' | 'save'>;

/** Opening, closing and changing the file of a project happen one after another, so that none misses the other's. */
export const projectTurn = createSerialQueue();

function changeOpen(open: Editor, plan: Plan, kind: Kind): Placed {
  const commands = plan(open.get().project);
  if (!commands) return 'unfit';
  if (kind === 'edit') open.dispatchAll(commands);
  else for (const command of commands) open[kind === 'fact' ? 'note' : 'amend'](command);
  return 'placed';
}

export function createProjectChanges(open: Editor, files: () => ProjectFiles) {
  const isOpen = (id: string) => open.get().project.id === id;

  async function changeClosed(id: string, plan: Plan, kind: Kind): Promise<Placed> {
    // The project may have been opened while this change waited for its turn.
    if (isOpen(id)) return changeOpen(open, plan, kind);
    const answer = await files().load({ id });
    const before = answer.ok && normalizeProject(answer.project);
    if (!before) return 'gone';
    const commands = plan(before);
    if (!commands) return 'unfit';
    const project =
      kind === 'edit' ? await applyEdits(before, commands) : commands.reduce(applyCommand, before);
    if (project === before) return 'placed';
    const { ok } = await files().save({ id, project });
    if (ok && kind === 'edit') keepStep(project);
    return ok ? 'placed' : 'not-saved';
  }

  /** Never rejects. */
  return async function changeProject(id: string, plan: Plan, kind: Kind = 'edit'): Promise<Placed> {
    if (isOpen(id)) return changeOpen(open, plan, kind);
    return projectTurn(() => changeClosed(id, plan, kind)).catch(() => 'not-saved');
  };
}

export const changeProject = createProjectChanges(editor, () => qxDesktop!.project);
