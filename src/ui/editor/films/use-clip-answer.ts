// Asks the core about the open clip's current state, for example for a still or for its length without pauses.
import { useEffect, useState } from 'react';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Readable } from '#ui/kit/state/store.ts';
import { type EditorState, editor } from '../project/editor-store.ts';

const REST_MS = 250;

export interface ClipAnswer<Value> {
  /** The last value, kept while a newer one is loading. */
  value: Value | null;
  state: 'asking' | 'ready' | 'failed';
}

type Ask<Value> = (payload: RenderPayload) => Promise<Value | null>;

/**
 * Asks after each edit, once the clip has rested, one request at a time. Results for an outdated clip are ignored.
 * Returns a function that ends this.
 */
export function followClipAnswer<Value>(
  edited: Readable<Pick<EditorState, 'project' | 'clip'>>,
  ask: Ask<Value>,
  tell: (answer: ClipAnswer<Value>) => void,
): () => void {
  let heard = edited.get();
  let value: Value | null = null;
  let edits = 0;
  let timer: ReturnType<typeof setTimeout>;
  let earlier: Promise<unknown> = Promise.resolve();

  const run = async (edit: number) => {
    const { project, clip } = edited.get();
    if (edit !== edits || !clip) return;
    const payload = buildPayload(project, clip.id);
    const answer = payload && (await ask(payload).catch(() => undefined));
    if (edit !== edits) return;
    value = answer ?? null;
    tell({ value, state: answer === undefined ? 'failed' : 'ready' });
  };
  const askSoon = () => {
    const edit = ++edits;
    tell({ value, state: 'asking' });
    clearTimeout(timer);
    timer = setTimeout(() => {
      earlier = earlier.then(() => run(edit));
    }, REST_MS);
  };

  askSoon();
  const unfollow = edited.subscribe(() => {
    const [before, now] = [heard, edited.get()];
    heard = now;
    if (now.clip?.id !== before.clip?.id) value = null;
    if (now.clip !== before.clip || now.project.source !== before.project.source) askSoon();
  });
  return () => {
    edits += 1;
    clearTimeout(timer);
    unfollow();
  };
}

const NO_ANSWER = { value: null, state: 'ready' } as const;

/** `ask` must be a stable function. Without it, nothing is requested. */
export function useClipAnswer<Value>(ask: Ask<Value> | null): ClipAnswer<Value> {
  const [answer, setAnswer] = useState<ClipAnswer<Value>>({ value: null, state: 'asking' });
  useEffect(() => {
    if (!ask) return;
    return followClipAnswer(editor, ask, (next) =>
      setAnswer((last) => (last.value === next.value && last.state === next.state ? last : next)),
    );
  }, [ask]);
  return ask ? answer : NO_ANSWER;
}
