// Runs the steps that features have registered for new clips and for clips about to be exported.
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { capture } from '#ui/kit/state/capture.ts';
import { registered } from '#ui/places/register.ts';
import { type BatchWishes, type FlowApply, RENDER_ORDER } from '#ui/places/steps.ts';
import { applyEdits } from '../project/edit-rules.ts';
import type { Editor } from '../project/editor-store.ts';

export interface ReadyClips {
  project: Project;
  commands: EditCommand[];
  /** Measured values, which are no edits and can't be undone. */
  measured: AutomaticCommand[];
  /** Clips that can't be exported, by id, with the reason. Later steps don't receive them. */
  held: Record<string, string>;
}

/** Doesn't change the open project. Throws when a step does, because an export without that step would be wrong. */
export async function runRenderSteps(
  project: Project,
  wanted: readonly string[],
  wishes?: BatchWishes,
  turn: 'before pauses' | 'after pauses' = 'before pauses',
): Promise<ReadyClips> {
  const ready: ReadyClips = { project, commands: [], measured: [], held: {} };
  for (const { load, order, pictureOnly } of registered('renderSteps')) {
    if (pictureOnly && wishes?.wordsOnly) continue;
    if (turn !== (order > RENDER_ORDER.pauses ? 'after pauses' : 'before pauses')) continue;
    const clipIds = wanted.filter((id) => !(id in ready.held));
    if (clipIds.length === 0 || wishes?.signal?.aborted) break;
    const answer = await (await load())({ ...wishes, project: ready.project, clipIds });
    const { commands = [], measured = [], held } = answer;
    ready.project = await applyEdits(ready.project, [...measured, ...commands]);
    ready.commands.push(...commands);
    ready.measured.push(...measured);
    Object.assign(ready.held, held);
  }
  return ready;
}

const newClipSteps = () => Promise.all(registered('newClipSteps').map(({ load }) => load()));

/** Returns the project with new clips and everything that the steps add to them. The project needn't be open. */
export async function withNewClips(before: Project, own: readonly EditCommand[], flow: FlowApply = {}) {
  let project = await applyEdits(before, own);
  const clipIds = own.flatMap((command) => (command.type === 'add-clip' ? command.clipId : []));
  const commands = [...own];
  for (const step of await newClipSteps()) {
    const added = (await step.commands?.({ project, clipIds }, flow)) ?? [];
    project = await applyEdits(project, added);
    commands.push(...added);
  }
  return { project, commands, clipIds };
}

async function applyNow(editor: Editor, own: readonly EditCommand[], flow: FlowApply): Promise<boolean> {
  const before = editor.get().project;
  const steps = await newClipSteps();
  for (const step of steps) if (step.allows && !(await step.allows(flow))) return false;
  const { project, commands, clipIds } = await withNewClips(before, own, flow);
  if (editor.get().project.id !== project.id) return false;
  editor.dispatchAll([...commands, ...(flow.after ?? [])]);
  if (clipIds.length > 0) capture('clip_made', { count: clipIds.length, from: flow.from ?? 'make' });
  if (flow.note) editor.say(flow.note);
  for (const step of steps) step.start?.({ project: editor.get().project, clipIds }, flow);
  return true;
}

let applying: Promise<boolean> | null = null;

/**
 * Adds clips to the open project with everything that the steps add, as one undo step. Returns false when a step
 * refused, another call is running, or the project was closed. When a step throws, nothing is applied.
 */
export async function applyFlowCommands(
  editor: Editor,
  own: readonly EditCommand[],
  flow: FlowApply = {},
): Promise<boolean> {
  if (applying) return false;
  applying = applyNow(editor, own, flow).finally(() => {
    applying = null;
  });
  return applying;
}

/** Resolves once no clips are being added. */
export const clipsAdded = async (): Promise<void> => void (await applying?.catch(() => {}));
