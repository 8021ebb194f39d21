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
 * Writes another word in some places. A word that was heard wrong is corrected wherever it shows, so what comes first may
 * have changed the lines behind it already.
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
    // From the last one on, so that the others keep their numbers.
    const { text, cues } = own.reduceRight(
      (caption, { occurrence }) => replaceOccurrence(caption, word, replacement, occurrence),
      before,
    );
    const step = captionEditCommandsFor(now, clipId, line, text);
    // A rewritten line loses its pieces, though they still fit.
    if (cues && step.some(({ type }) => type === 'edit-caption-text'))
      step.push({ type: 'set-caption-cues', clipId, captionId, cues });
    commands.push(...step);
    now = step.reduce(applyCommand, now);
  }
  return commands;
}
