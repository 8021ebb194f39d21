import { MIN_CUT_SECONDS } from '#editing/cuts/cut-commands.ts';
import { addCutCommands, type CutPlace, freePartAround, sentenceRangeAt } from '#editing/cuts/cut-places.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { newId, type SourceSpan } from '#shared/project/project-types.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { closeAddCut } from './add-cut-store.ts';
import { ADD_TEXTS } from './ko-add-cut.ts';

/** Returns the suggested range for a moment: its sentence, without parts that the clip already contains. */
export function rangeAt(moment: SourceSeconds): SourceSpan {
  const { project, clip } = editor.get();
  const length = project.source?.durationSeconds ?? 0;
  const sentence = sentenceRangeAt(moment, project.transcript?.sentences ?? [], length);
  if (!sentence) return { start: Math.max(0, length - MIN_CUT_SECONDS), end: length };
  return freePartAround(clip!, sentence) ?? sentence;
}

/** Adds a part of the source at the end of the clip or at the playhead, and closes the dialog. */
export function insertCut(range: SourceSpan, where: 'end' | 'at'): void {
  const { clip, playhead: atSeconds, cutId: segmentId } = actions.facts();
  if (!clip) return;
  const place: CutPlace =
    where === 'at' && segmentId ? { kind: 'at', segmentId, atSeconds } : { kind: 'end' };
  const commands = addCutCommands(clip, range, place, newId);
  const added = commands.find((command) => command.type === 'add-segment');
  // At the start of a cut, the new cut is inserted before it.
  const index =
    place.kind === 'at'
      ? clip.segments.findIndex(
          (cut) => cut.id === segmentId && atSeconds - cut.sourceStart < MIN_CUT_SECONDS,
        )
      : -1;
  if (added && index >= 0)
    commands.push({ type: 'move-segment', clipId: clip.id, segmentId: added.segmentId, toIndex: index });
  closeAddCut();
  if (!added || !editor.dispatchAll(commands)) return;
  editor.pick({ kind: 'cut', id: added.segmentId });
  playhead.seek(secondsOf(editor.get().clip!, { sourceSeconds: range.start, segmentId: added.segmentId }));
  editor.say(ADD_TEXTS.added, { undo: true });
  actions.run('fitClip');
}
