// Opens a new clip with its strongest line.

import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { HookKind, Project } from '#shared/project/project-types.ts';
import { speechSafeDeletion } from '../script/safe-deletion.ts';
import { coldOpenCommands, hookLines } from './cold-open.ts';

/**
 * Returns no commands when no line could open the clip. A line that can't be removed from its place is played there as
 * well.
 */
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
  // The line is moved, not copied, so the opening isn't marked as a teaser.
  return [
    ...opening.map((command) => (command.type === 'set-cold-open' ? { ...command, teaser: false } : command)),
    deletion,
  ];
}
