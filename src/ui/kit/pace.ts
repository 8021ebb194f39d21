export interface Amount {
  done: number;
  of: number;
}

/** So much has to be done before its pace tells anything. */
const KNOWN_SHARE = 0.02;

/** Tells when work will have ended, in milliseconds of the clock; null until its pace is known. */
export function createPace(now: () => number) {
  let first: { at: number; done: number } | null = null;
  let last: { done: number; endsAt: number | null } = { done: -1, endsAt: null };
  return ({ done, of }: Amount): number | null => {
    if (!first || done < first.done) first = { at: now(), done };
    if (done === last.done) return last.endsAt;
    const share = (done - first.done) / (of - first.done);
    const endsAt = share >= KNOWN_SHARE ? first.at + (now() - first.at) / share : null;
    last = { done, endsAt };
    return endsAt;
  };
}
