import { applyFlowCommands } from '#ui/editor/films/clip-steps.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { flowOfSession, pickedCommands, proposalsOf } from './pick.ts';

/** Opens the clip of a proposed scene, and creates it if necessary. Ignored while another call runs. */
export async function openCandidate(editor: Editor, candidateId: string): Promise<void> {
  const { project } = editor.get();
  const session = project.source && proposalsOf(project);
  if (!session) return;
  const clips = pickedCommands(project, session, new Set([candidateId]));
  const { commands, clipIds } = clips;
  const isThere =
    commands.length === 0 ||
    (await applyFlowCommands(editor, commands, flowOfSession(project, session, clips)));
  if (isThere && clipIds[0]) editor.openClip(clipIds[0]);
}
