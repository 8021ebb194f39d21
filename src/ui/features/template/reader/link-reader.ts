// Reads a look from a link, which takes up to a minute and continues while the user changes screens. The result goes to
// the screen that asked, identified by a key.
import type { Template } from '#shared/project/looks/templates.ts';
import type { ReferenceAnswer } from '#templates/requests.ts';
import { createStore } from '#ui/kit/state/store.ts';

type LinkReaderPhase =
  | { kind: 'idle' }
  | { kind: 'reading'; preview?: string }
  | { kind: 'failed'; reason: string }
  | { kind: 'done'; preview: string; notes: string[]; template: Template };

const IDLE: LinkReaderPhase = { kind: 'idle' };

export function createTemplateLinkReader() {
  const store = createStore({
    entered: '',
    owner: '',
    phase: IDLE as LinkReaderPhase,
    link: '',
    linkOwner: '',
  });
  let undelivered: { template: Template; before: unknown } | null = null;
  let take: ((template: Template, before: unknown) => void) | null = null;
  const reading = () => store.get().phase.kind === 'reading';

  function deliver(): void {
    const [arrived, { entered, owner }] = [undelivered, store.get()];
    if (!arrived || !take || entered !== owner) return;
    undelivered = null;
    take(arrived.template, arrived.before);
  }

  function begin(phase: LinkReaderPhase): void {
    undelivered = null;
    store.set({ owner: store.get().entered, phase });
  }

  return {
    subscribe: store.subscribe,
    reading,
    phase: () => (store.get().owner === store.get().entered ? store.get().phase : IDLE),
    link: () => (store.get().linkOwner === store.get().entered ? store.get().link : ''),
    setLink: (link: string) => store.set({ link, linkOwner: store.get().entered }),

    /** `before` comes back with the template: what the user saw when he asked for it. */
    async start(read: () => Promise<ReferenceAnswer>, preview?: string, before?: unknown): Promise<void> {
      if (reading()) return;
      begin({ kind: 'reading', preview });
      const answer = await read().catch(() => null);
      if (!answer?.ok)
        return store.set({ phase: { kind: 'failed', reason: answer?.reason ?? 'unavailable' } });
      const { template, notes } = answer;
      undelivered = { template, before };
      store.set({ phase: { kind: 'done', preview: answer.preview, notes, template } });
      deliver();
    },

    fail(reason: string): void {
      if (!reading()) begin({ kind: 'failed', reason });
    },

    /** `receive` gets a template that was read for this key, once. Returns the function that unregisters it. */
    enter(key: string, receive: (template: Template, before: unknown) => void): () => void {
      const { owner, linkOwner } = store.get();
      take = receive;
      store.set({ entered: key });
      if (linkOwner !== key && !(reading() && owner === linkOwner)) store.set({ link: '' });
      if (owner !== key && !reading()) begin(IDLE);
      deliver();
      return () => {
        take = null;
        store.set({ entered: '' });
      };
    },
  };
}
