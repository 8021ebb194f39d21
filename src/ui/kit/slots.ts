interface Slots {
  /** Calls back when a slot is free. Answers the function that gives the slot, or the place in the queue, back. */
  take(onSlot: () => void): () => void;
}

/** Lets only so many things run at once, in the order they asked. */
export function createSlots(count: number): Slots {
  const waiting: (() => void)[] = [];
  let free = count;
  const next = () => {
    while (free > 0 && waiting.length > 0) {
      free -= 1;
      waiting.shift()!();
    }
  };
  return {
    take(onSlot) {
      let state: 'waiting' | 'held' | 'done' = 'waiting';
      const turn = () => {
        state = 'held';
        onSlot();
      };
      waiting.push(turn);
      next();
      return () => {
        if (state === 'held') free += 1;
        else if (state === 'waiting') waiting.splice(waiting.indexOf(turn), 1);
        state = 'done';
        next();
      };
    },
  };
}
