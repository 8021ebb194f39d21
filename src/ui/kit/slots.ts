interface Slots {
  /**
   * Calls back when a slot is free. Answers the function that gives the slot, or the place in the queue, back. Whoever
   * doesn't come first when a slot gets free lets all others pass.
   */
  take(onSlot: () => void, comesFirst?: () => boolean): () => void;
}

/** Lets only so many things run at once, in the order they asked. */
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
