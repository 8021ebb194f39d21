// Opens a new clip with its strongest line.

import { cutSpans } from '#shared/project/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { HookKind, Project } from '#shared/project/project-types.ts';
import { speechSafeDeletion } from '../script/safe-deletion.ts';
import { coldOpenCommands, hookLines } from './cold-open.ts';

/** Nothing for a clip without a line that could open it. A line that can't be taken out of its place stays there, too. */
export function hookCommands(
  project: Project,
  clipId: string,
  kind: HookKind,
  newId: () => string,
): EditCommand[] {
  const clip = project.clips.find(({ id }) => id === clipId);
  const words = project.transcript?.words ?? [];
  const line = clip && hookLines(clip, words)[0];
  if (!clip || !line) return [];
  const opening = coldOpenCommands(clip, line, newId);
  if (kind === 'copy' || opening.length === 0) return opening;
  const deletion = speechSafeDeletion(
    clipId,
    cutSpans(clip),
    { from: line.sourceStart, to: line.sourceEnd },
    words,
    newId,
  );
  if (!deletion) return opening;
  // It is no teaser any more: nothing comes back to it.
  return [
    ...opening.map((command) => (command.type === 'set-cold-open' ? { ...command, teaser: false } : command)),
    deletion,
  ];
}
