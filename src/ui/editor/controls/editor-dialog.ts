// A dialog that a control opens over the editor. It is loaded when opened, and closes together with its clip.
import { createElement } from 'react';
import { createStore, selected } from '#ui/kit/state/store.ts';
import type { SlotPart, View } from '#ui/places/feature.ts';
import { playhead } from '../playing/playhead.ts';
import { editor } from '../project/editor-store.ts';

/** The returned `part` belongs in the feature's `parts`. */
export function editorDialog(id: string, load: View<{ onClose(): void }>): { part: SlotPart; open(): void } {
  const shown = createStore({ isOpen: false });
  let unfollow = () => {};
  const onClose = () => {
    unfollow();
    shown.set({ isOpen: false });
  };
  const view = async () => {
    const dialog = await load();
    return () => createElement(dialog, { onClose });
  };
  return {
    part: { id, slot: 'editor', order: 500, when: selected(shown, ({ isOpen }) => isOpen), view },
    open() {
      const clipId = editor.get().clip?.id;
      unfollow();
      unfollow = editor.subscribe(() => editor.get().clip?.id === clipId || onClose());
      playhead.pause();
      shown.set({ isOpen: true });
    },
  };
}
