// Asks for a rating once, after the third finished export, if the server accepts feedback.
import { asRecord } from '#shared/record.ts';
import { activity, films, isMakingFilms } from '#ui/editor/project/activity.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { readContact } from './feedback-store.ts';

const KEY = 'rating';
const ASK_AFTER = 3;

/** `made`: how many videos the user has made; null while the prompt is hidden. */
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

/** Every video of a batch counts, but the prompt waits until the batch has ended. */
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
