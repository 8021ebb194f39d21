import type { FocusEvent } from 'react';
import type { Picked } from '#editing/picked.ts';
import { editor } from '../project/editor-store.ts';

/**
 * For the button of something that can be picked. Whoever reaches it with the Tab key has picked it, because the next
 * key is meant for it. A pointer's press picks by itself, and may become a drag.
 */
export const pickedByFocus = (picked: Picked) => ({
  onFocus({ currentTarget }: FocusEvent<HTMLElement>) {
    if (currentTarget.matches(':focus-visible')) editor.pick(picked);
  },
});
