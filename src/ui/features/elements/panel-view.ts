import { createStore } from '#ui/kit/store.ts';

/** What the tab shows beside the picked layer. */
export const panelView = createStore<{
  /** The id of the card whose picker is open. */
  picker: string | null;
  /** A new text layer whose sample waits to be typed over. */
  typeInto: string | null;
}>({ picker: null, typeInto: null });
