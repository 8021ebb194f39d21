// The user is asked for a rating once: after the third finished export, and only where the server takes feedback.
import { asRecord } from '#shared/record.ts';
import { activity, films, isMakingFilms } from '#ui/editor/activity.ts';
import { readKept, writeKept } from '#ui/kit/page-storage.ts';
import { createStore } from '#ui/kit/store.ts';
import { readContact } from './feedback-store.ts';

const KEY = 'rating';
const ASK_AFTER = 3;

/** `made`: how many videos the user has made, while the prompt is shown. */
export const rating = createStore({ made: null as number | null });

function remembered() {
  const { made, asked } = asRecord(readKept(KEY)) ?? {};
  return { made: Number(made) || 0, asked: asked === true };
}

async function ask(): Promise<void> {
  if (!(await readContact().catch(() => null))?.send) return;
  const { made } = remembered();
  writeKept(KEY, { made, asked: true });
  rating.set({ made });
}

/** Every film of a batch counts, and the question waits for the batch's end. */
export function countFilmsForRating(): void {
  let isDue = false;
  const askAtRest = () => {
    if (!isDue || isMakingFilms()) return;
    isDue = false;
    void ask();
  };
  activity.subscribe(askAtRest);
  films.subscribe(() => {
    const { made, asked } = remembered();
    if (asked) return;
    writeKept(KEY, { made: made + 1 });
    isDue = made + 1 >= ASK_AFTER;
    askAtRest();
  });
}
