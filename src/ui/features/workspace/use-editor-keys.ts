import { useEffect } from 'react';
import { controlOfKey, takesTyping, withTypedText } from '#ui/editor/controls/keys.ts';
import { actions, hasCommandKey } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { isPopoverAlone, isPopupOpen } from '#ui/kit/popups/popup-keys.ts';
import { registered } from '#ui/places/register.ts';

const SLIDER_KEYS = /^(?:Arrow|Home$|End$|Page)/;

const textOf = (field: HTMLElement) => ('value' in field ? String(field.value) : field.textContent);

/** Knows whether a field holds typed text that the project doesn't have yet. */
function followDrafts() {
  let draft: { field: HTMLElement; text: string; lastEdit: number | null } | null = null;
  const lastEdit = () => editor.get().history.lastAt;
  const onBeforeInput = ({ target }: Event) => {
    const isSame = draft?.field === target && draft?.lastEdit === lastEdit();
    if (!isSame && target instanceof HTMLElement)
      draft = { field: target, text: textOf(target), lastEdit: lastEdit() };
  };
  window.addEventListener('beforeinput', onBeforeInput, true);
  return {
    isDraft: (target: EventTarget | null) =>
      draft?.field === target && draft?.lastEdit === lastEdit() && textOf(draft!.field) !== draft!.text,
    stop: () => window.removeEventListener('beforeinput', onBeforeInput, true),
  };
}

/** Whether the focused element needs the key itself. */
function belongsTo(target: EventTarget | null, { key }: KeyboardEvent): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (takesTyping(target)) return true;
  if (target instanceof HTMLInputElement && target.type === 'range') return SLIDER_KEYS.test(key);
  // A button focused by keyboard handles its own keys.
  return (
    key === ' ' &&
    target.matches('button:focus-visible, [role="button"]:focus-visible, summary:focus-visible')
  );
}

/**
 * The editor's keyboard shortcuts, wherever the focus is. Areas with their own keys stop the event, and popups take all
 * keys.
 */
export function useEditorKeys(): void {
  useEffect(() => {
    const drafts = followDrafts();
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.isComposing) return;
      const control = controlOfKey(registered('controls'), event, hasCommandKey());
      if (isPopupOpen() && !(control?.takesBack && isPopoverAlone())) return;
      // The letters would go on being typed into a field that the user can't leave by keyboard.
      if (event.key === 'Escape' && takesTyping(event.target)) return (event.target as HTMLElement).blur();
      const worksInFields = control?.inFields || (control?.takesBack && !drafts.isDraft(event.target));
      if (!control || (!worksInFields && belongsTo(event.target, event))) return;
      event.preventDefault();
      if (event.repeat && !control.repeats) return;
      const why = actions.why(control.id);
      if (!why) withTypedText(event.target, () => actions.run(control.id));
      else if (control.tellsWhy) editor.say(why);
    };
    // After a click on a tool, the focus is removed, so that the space bar plays instead of pressing it again.
    const onClick = (event: MouseEvent) => {
      const { activeElement } = document;
      // Only the clicked button may lose the focus, since the click may have opened something that has it now.
      const isTool =
        activeElement instanceof HTMLButtonElement && activeElement.contains(event.target as Node);
      if (event.detail > 0 && isTool) activeElement.blur();
    };
    window.addEventListener('keydown', onKeyDown);
    window.addEventListener('click', onClick);
    return () => {
      drafts.stop();
      window.removeEventListener('keydown', onKeyDown);
      window.removeEventListener('click', onClick);
    };
  }, []);
}
