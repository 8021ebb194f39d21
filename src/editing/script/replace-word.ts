import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Caption, Project } from '#shared/project/project-types.ts';
import { captionEditCommandsFor } from './caption-inline.ts';
import { replaceOccurrence, type WordSpot } from './dictionary-hints.ts';

function lineAt({ clips }: Project, { clipId, segmentId, captionId }: WordSpot): Caption | undefined {
  const cut = clips.find(({ id }) => id === clipId)?.segments.find(({ id }) => id === segmentId);
  return cut?.captions.find((line) => line.captionId === captionId);
}

/**
 * Returns the commands that replace a word in several places. Correcting a misheard word changes it wherever it shows,
 * so each command takes the changes of earlier ones into account.
 */
export function replaceCommands(
  project: Project,
  spots: readonly WordSpot[],
  word: string,
  replacement: string,
): EditCommand[] {
  const byLine = new Map<string, WordSpot[]>();
  for (const spot of spots) {
    const key = `${spot.clipId} ${spot.captionId}`;
    byLine.set(key, [...(byLine.get(key) ?? []), spot]);
  }
  const commands: EditCommand[] = [];
  let now = project;
  for (const own of byLine.values()) {
    const { clipId, captionId } = own[0]!;
    const [before, line] = [lineAt(project, own[0]!), lineAt(now, own[0]!)];
    if (!before || !line) continue;
    // Replaces from the last occurrence to the first, so that the positions of the others stay valid.
    const { text, cues } = own.reduceRight(
      (caption, { occurrence }) => replaceOccurrence(caption, word, replacement, occurrence),
      before,
    );
    const step = captionEditCommandsFor(now, clipId, line, text);
    // Rewriting a caption removes its division into pieces. The old division still fits, so it is set again.
    if (cues && step.some(({ type }) => type === 'edit-caption-text'))
      step.push({ type: 'set-caption-cues', clipId, captionId, cues });
    commands.push(...step);
    now = step.reduce(applyCommand, now);
  }
  return commands;
}
