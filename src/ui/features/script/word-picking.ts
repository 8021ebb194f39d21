import type { KeyboardEvent, MouseEvent, PointerEvent, RefObject } from 'react';
import { script, type TextRange } from '#ui/editor/lines/script-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { nearestWord } from './nearest-word.ts';
import { goToToken, partWith } from './script-edits.ts';
import { currentToken, scriptKey } from './script-keys.ts';
import type { SaidPart } from './script-rows.ts';

/** Returns how words are picked: by a drag or with Shift, while a click goes to a word, and a double click edits it. */
export function wordPicking(
  view: RefObject<HTMLElement | null>,
  parts: readonly SaidPart[],
  edit: (captionId: string, marked?: TextRange) => void,
) {
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const pressed = tokenAt(event);
      if (pressed === null || event.button !== 0) return;
      const anchor = event.shiftKey ? (script.get().pick?.anchor ?? currentToken(parts)) : pressed;
      if (event.shiftKey) script.set({ pick: { anchor, focus: pressed } });
      startDrag(event, view.current!, {
        scrolls: 'y',
        keepsFocus: true,
        onMove(event) {
          const focus = tokenAt(event);
          if (focus !== null) script.set({ pick: { anchor, focus }, isPicking: true });
        },
        onEnd({ moved, canceled }) {
          script.set({ isPicking: false, ...(canceled && { pick: null }) });
          if (moved || event.shiftKey) return;
          script.set({ pick: null });
          goToToken(parts, pressed);
        },
      });
    },
    onDoubleClick(event: MouseEvent) {
      const token = tokenAt(event);
      const part = token === null ? undefined : partWith(parts, token);
      if (!part) return;
      const isOnWord = document.elementFromPoint(event.clientX, event.clientY)?.closest('[data-token]');
      edit(part.caption.captionId, isOnWord ? wordIn(view.current!, part.first, token!) : undefined);
    },
    onKeyDown(event: KeyboardEvent) {
      if (event.target !== view.current || event.nativeEvent.isComposing) return;
      if (!scriptKey(event, parts, edit)) return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}

/** Returns the word at a position on the page, or the nearest one in the same row. */
function tokenAt({ clientX, clientY }: { clientX: number; clientY: number }): number | null {
  const target = document.elementFromPoint(clientX, clientY);
  if (!target || target.closest('button, [role=button], [contenteditable]')) return null;
  const own = target.closest('[data-token]');
  const words = own ? [own] : [...(target.closest('[data-index]')?.querySelectorAll('[data-token]') ?? [])];
  const boxes = words.map((word) => word.getBoundingClientRect());
  return words.length > 0
    ? Number(words[nearestWord(boxes, clientX, clientY)]!.getAttribute('data-token'))
    : null;
}

/** Returns the position of a word in its line's text, without the punctuation after it. */
function wordIn(view: HTMLElement, first: number, token: number): TextRange {
  const textOf = (place: number) => view.querySelector(`[data-token="${place}"]`)?.textContent ?? '';
  let from = 0;
  for (let place = first; place < token; place++) from += textOf(place).length + 1;
  return { from, to: from + textOf(token).replace(/[.,?!…]+$/, '').length };
}
