import { useEffect } from 'react';
import { editor } from '#ui/editor/editor-store.ts';
import { controlOfKey, takesTyping } from '#ui/editor/keys.ts';
import { actions, hasCommandKey } from '#ui/editor/workspace-actions.ts';
import { registered } from '#ui/places/register.ts';

const SLIDER_KEYS = /^(?:Arrow|Home$|End$|Page)/;

/** Whether what has the focus needs the key itself. */
function belongsTo(target: EventTarget | null, { key }: KeyboardEvent): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (takesTyping(target)) return true;
  if (target instanceof HTMLInputElement && target.type === 'range') return SLIDER_KEYS.test(key);
  // A button that was reached by keys is pressed by them.
  return (
    key === ' ' &&
    target.matches('button:focus-visible, [role="button"]:focus-visible, summary:focus-visible')
  );
}

/** Fields keep what was typed when they are left, and a save or a film has to have it. */
function withTypedText(target: EventTarget | null, run: () => void): void {
  const field = target instanceof HTMLElement && takesTyping(target) ? target : null;
  field?.blur();
  run();
  if (document.activeElement === document.body) field?.focus();
}

/**
 * The editor's keys, wherever the focus is. Areas that use a key themselves stop its event, popups take all of them.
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
    // A tool that was clicked gives the keyboard back, so that the space bar plays and doesn't press it again.
    const onClick = (event: MouseEvent) => {
      const { activeElement } = document;
      // What the click has opened may hold the focus by now.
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
