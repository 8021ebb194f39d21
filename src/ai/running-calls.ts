/** The running requests of a client. Each has a tag by which it can be stopped. */
export function createRunningCalls() {
  const running = new Map<AbortController, string | undefined>();
  return {
    async run<Result>(
      tag: string | undefined,
      work: (signal: AbortSignal) => Promise<Result>,
    ): Promise<Result> {
      const hand = new AbortController();
      running.set(hand, tag);
      return work(hand.signal).finally(() => running.delete(hand));
    },
    /** Stops the requests with this tag, or all without a tag. */
    cancel(tag?: string): void {
      for (const [hand, own] of running) if (tag === undefined || own === tag) hand.abort();
    },
  };
}
