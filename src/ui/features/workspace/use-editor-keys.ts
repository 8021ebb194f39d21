import { useEffect } from 'react';
import { controlOfKey, takesTyping } from '#ui/editor/controls/keys.ts';
import { actions, hasCommandKey } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { registered } from '#ui/places/register.ts';

const SLIDER_KEYS = /^(?:Arrow|Home$|End$|Page)/;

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

/** Fields store their text when they lose the focus, so this happens before a save or export. */
function withTypedText(target: EventTarget | null, run: () => void): void {
  const field = target instanceof HTMLElement && takesTyping(target) ? target : null;
  field?.blur();
  run();
  if (document.activeElement === document.body) field?.focus();
}

/**
 * The editor's keyboard shortcuts, wherever the focus is. Areas with their own keys stop the event, and popups take all
 * keys.
 */
export function useEditorKeys(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.isComposing) return;
      if (document.documentElement.hasAttribute('data-popup')) return;
      const control = controlOfKey(registered('controls'), event, hasCommandKey());
      if (!control || (!control.inFields && belongsTo(event.target, event))) return;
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
      window.removeEventListener('keydown', onKeyDown);
      window.removeEventListener('click', onClick);
    };
  }, []);
}
