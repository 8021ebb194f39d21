import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { Win } from '#platform/types.ts';
import { asRecord } from '#shared/record.ts';
import type { ConsentKind } from './consent-meta.ts';

const ASK_TIMEOUT_MS = 120_000;

export type AskBroker = ReturnType<typeof createAskBroker>;

/** Asks the user a question on the page whose request is waiting. Only an explicit yes counts as agreement. */
export function createAskBroker() {
  const open = new Map<unknown, { window: Win; end(yes: boolean): void }>();
  const watched = new WeakSet<Win>();
  let count = 0;

  /** Watches a window. This is done only once for each, because its listeners can't be removed. */
  function watch(window: Win): void {
    if (watched.has(window)) return;
    watched.add(window);
    const endAll = () => {
      for (const question of open.values()) if (question.window === window) question.end(false);
    };
    window.page.on('load-started', endAll);
    window.page.on('gone', endAll);
    window.on('closed', endAll);
  }

  return {
    ask(kind: ConsentKind, event: AskerEvent): Promise<boolean> {
      return new Promise((done) => {
        const { window, sender } = event;
        // A request from the core itself has no page on which anyone could answer.
        if (!window) return done(false);
        count += 1;
        const id = `ask-${count}`;
        const timer = setTimeout(() => end(false), ASK_TIMEOUT_MS);
        const end = (yes: boolean) => {
          clearTimeout(timer);
          open.delete(id);
          done(yes);
        };
        open.set(id, { window, end });
        try {
          watch(window);
          if (sender.isDestroyed()) end(false);
          else pushToAsker(event, 'qx:shorts:consent:ask', { id, kind });
        } catch {
          end(false);
        }
      });
    },

    /** Passes on an answer. Returns whether a question was waiting for it. */
    answer(reply: unknown): boolean {
      const { id, yes } = asRecord(reply) ?? {};
      const question = open.get(id);
      question?.end(yes === true);
      return question !== undefined;
    },
  };
}
