import { editor } from '#ui/editor/project/editor-store.ts';
import { onceOpen } from '#ui/editor/project/once-open.ts';
import type { FlowApply } from '#ui/places/steps.ts';

/**
 * Opening a project in the editor clears earlier messages. This shows them again, opens the review of a long cut, and
 * continues the translation.
 */
export function continueInEditor(
  clipIds: readonly string[],
  { note, translate, exportNow }: FlowApply = {},
): void {
  onceOpen(editor.get().project.id, async () => {
    const { project, clip } = editor.get();
    if (note) editor.say(note);
    if (clip?.plan && clipIds.includes(clip.id)) editor.openTab('review');
    if (!translate) return;
    const { translateNewClips } = await import('#ui/features/translate/translate-steps.ts');
    translateNewClips.start?.({ project, clipIds }, { translate, exportNow });
  });
}
