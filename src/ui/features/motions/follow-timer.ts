// Updates the picker's search with the speech at the playhead, once the playhead rests.

const FOLLOW_DELAY_MS = 400;

export interface FollowState {
  /** The search suggested for the playhead's position. */
  here: string;
  typed: boolean;
  playing: boolean;
  /** The picker's current search. */
  q: string;
}

export function createFollowTimer(onFollow: (query: string) => void) {
  let seen: string | null = null;
  let pending: string | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const dispose = () => clearTimeout(timer);
  return {
    dispose,
    update({ here, typed, playing, q }: FollowState): void {
      if (here !== seen) [seen, pending] = [here, here];
      dispose();
      if (typed) pending = null;
      if (pending === null || playing) return;
      timer = setTimeout(() => {
        const query = pending!;
        pending = null;
        if (query !== q) onFollow(query);
      }, FOLLOW_DELAY_MS);
    },
  };
}
