/*
 * Handles the keys of the script. The current token comes from the selection or the spoken word,
 * and its part decides where an arrow key leads. Plain arrows move the playhead, while Shift with
 * an arrow changes only the selection in the script store.
 */
import type { KeyboardEvent } from 'react';
import { clamp } from '#shared/numbers.ts';
import { script } from '#ui/editor/lines/script-store.ts';
import { heard } from '#ui/features/timeline/timeline-store.ts';
import { cutPicked, goToToken, partWith } from './script-edits.ts';
import type { SaidPart } from './script-rows.ts';

/** The word from which the arrow keys move: the end of the selection, or else the spoken word. */
export function currentToken(parts: readonly SaidPart[]): number {
  const { pick } = script.get();
  if (pick) return pick.focus;
  const { captionId, word } = heard.get();
  const part = parts.find(({ caption }) => caption.captionId === captionId);
  if (!part) return 0;
  // With first 12, wordStart 40 and spoken word 43, the result is 15. The clamp is needed because
  // a corrected caption can have fewer tokens than spoken words.
  return part.first + clamp(word - (part.caption.wordStart ?? word), 0, part.count - 1);
}

/** Returns whether the script has handled the key. */
export function scriptKey(
  { key, shiftKey, metaKey, ctrlKey, altKey }: KeyboardEvent,
  parts: readonly SaidPart[],
  edit: (captionId: string) => void,
): boolean {
  if (metaKey || ctrlKey || altKey) return false;
  const { pick } = script.get();
  const current = currentToken(parts);
  const part = partWith(parts, current);
  if (!part) return false;
  const lines: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };
  const words: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
  if (key in lines || key in words) {
    const last = parts.at(-1)!;
    // Above the first line and below the last there is no part, so the focus goes to the start of
    // the same line.
    const beside = parts[parts.indexOf(part) + (lines[key] ?? 0)] ?? part;
    const focus = key in lines ? beside.first : clamp(current + words[key]!, 0, last.first + last.count - 1);
    // The anchor stays where the selection began, so further presses move only its other end.
    script.set({ pick: shiftKey ? { anchor: pick?.anchor ?? current, focus } : null });
    if (!shiftKey) goToToken(parts, focus);
    return true;
  }
  if (key === 'Enter') {
    edit(part.caption.captionId);
    return true;
  }
  // The keys below act on a selection. Without one they are reported as not handled.
  if (!pick) return false;
  if (key === 'Escape') script.set({ pick: null });
  else if (key === 'Delete' || key === 'Backspace') cutPicked(parts);
  else return false;
  return true;
}
