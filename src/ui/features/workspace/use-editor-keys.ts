import { useEffect } from 'react';
import { editor } from '#ui/editor/editor-store.ts';
import { actionOf, type EditorAction, takesTyping } from '#ui/editor/keys.ts';
import { actions, hasCommandKey } from '#ui/editor/workspace-actions.ts';

/** Actions that a held key repeats. Holding S must not cut a clip to pieces. */
const REPEATED = /^(?:frame|second|cut|zoom)-|^(?:undo|redo)$/;
/** Keys that say why they do nothing. With the others one sees it. */
const TELL_WHY: readonly EditorAction[] = ['split', 'trim-before', 'trim-after', 'remove', 'export'];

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

/**
 * The editor's keys, wherever the focus is. Areas that use a key themselves stop its event, popups take all of them.
 */
export function useEditorKeys(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.isComposing) return;
      if (document.documentElement.hasAttribute('data-popup')) return;
      const action = actionOf(event, hasCommandKey());
      // In a field this key would offer to save the page as a file.
      if (!action || (action !== 'save' && belongsTo(event.target, event))) return;
      event.preventDefault();
      if (event.repeat && !REPEATED.test(action)) return;
      const why = actions.why(action);
      if (!why) actions.run(action);
      else if (TELL_WHY.includes(action)) editor.say(why);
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
