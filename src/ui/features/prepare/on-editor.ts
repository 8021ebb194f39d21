import { editor } from '#ui/editor/editor-store.ts';
import type { FlowApply } from '#ui/places/steps.ts';

/**
 * The editor opens the project anew, which ends what was said and begun for its new clips. Once it has, the note is said
 * again, a long cut shows its review, and translation goes on.
 */
export function continueInEditor(
  clipIds: readonly string[],
  { note, translate, exportNow }: FlowApply = {},
): void {
  const { id } = editor.get().project;
  let wasClosed = false;
  const leave = editor.subscribe(() => {
    const { project, clip } = editor.get();
    wasClosed ||= project.id === '';
    if (!wasClosed || project.id === '') return;
    leave();
    if (project.id !== id) return;
    // Behind the opening, which sets the tab too.
    queueMicrotask(async () => {
      if (note) editor.say(note);
      if (clip?.plan && clipIds.includes(clip.id)) editor.openTab('review');
      if (!translate) return;
      const { translateNewClips } = await import('#ui/features/translate/translate-steps.ts');
      translateNewClips.start?.({ project, clipIds }, { translate, exportNow });
    });
  });
}
