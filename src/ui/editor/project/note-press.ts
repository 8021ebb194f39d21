import { same } from '#shared/project/checks/fields.ts';
import { placeNow } from '#ui/places/place.ts';
import { playhead } from '../playing/playhead.ts';
import { editor } from './editor-store.ts';

/** Counts pressed keys and mouse buttons. */
let presses = 0;
function count(): void {
  presses += 1;
}
for (const type of ['keydown', 'pointerdown']) globalThis.window?.addEventListener(type, count, true);

const whereNow = () => [presses, placeNow(), editor.get().tab, playhead.get().jumps];

/**
 * What arrives late says so and stays where it is; only a press opens something. Call this at the press. The function that it
 * returns tells later whether the user has done nothing since. Only then may the result open by itself.
 */
export function notePress(): () => boolean {
  const before = whereNow();
  return () => same(before, whereNow());
}
