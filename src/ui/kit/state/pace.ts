export interface Amount {
  done: number;
  of: number;
}

/** The pace is estimated only after this share of the work is done. */
const KNOWN_SHARE = 0.02;

/** Estimates when the work will end, in milliseconds of the clock. Returns null until the pace is known. */
export function createPace() {
  let first: { at: number; done: number } | null = null;
  let last: { done: number; endsAt: number | null } = { done: -1, endsAt: null };
  return ({ done, of }: Amount): number | null => {
    if (!first || done < first.done) first = { at: Date.now(), done };
    if (done === last.done) return last.endsAt;
    const share = (done - first.done) / (of - first.done);
    const endsAt = share >= KNOWN_SHARE ? first.at + (Date.now() - first.at) / share : null;
    last = { done, endsAt };
    return endsAt;
  };
}
