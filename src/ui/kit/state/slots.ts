interface Slots {
  /**
   * Calls `onSlot` when a slot is free. Returns a function that frees the slot or leaves the queue. Those for whom
   * `comesFirst` returns false wait until all others had their turn.
   */
  take(onSlot: () => void, comesFirst?: () => boolean): () => void;
}

/** Limits how many tasks run at once. Tasks start in the order in which they asked. */
export function createSlots(count: number): Slots {
  const waiting: { turn: () => void; comesFirst: () => boolean }[] = [];
  let free = count;
  const next = () => {
    while (free > 0 && waiting.length > 0) {
      free -= 1;
      const place = waiting.findIndex(({ comesFirst }) => comesFirst());
      waiting.splice(Math.max(0, place), 1)[0]!.turn();
    }
  };
  return {
    take(onSlot, comesFirst = () => true) {
      let state: 'waiting' | 'held' | 'done' = 'waiting';
      const turn = () => {
        state = 'held';
        onSlot();
      };
      const place = { turn, comesFirst };
      waiting.push(place);
      next();
      return () => {
        if (state === 'held') free += 1;
        else if (state === 'waiting') waiting.splice(waiting.indexOf(place), 1);
        state = 'done';
        next();
      };
    },
  };
}
