import { roundTo } from '#shared/numbers.ts';
import type { ChunkEvent, ChunkSentence, ChunkView } from '../types.ts';

export type ChunkNews = ReturnType<typeof createChunkNews>;

/**
 * Tracks the progress of the server's chunks in a form small enough to send with every update. A chunk's sentences are
 * sent once, in the first update after it is finished. A page that opens later requests all of them.
 */
export function createChunkNews() {
  let plan: {
    spans: [number, number][];
    letters: ('w' | 'r' | 'd')[];
    peaks: string[] | null;
    texts: Map<number, ChunkSentence[]>;
  } | null = null;
  let fresh: ChunkView['fresh'];

  return {
    note(event: ChunkEvent): void {
      if (event.kind === 'plan') {
        plan = {
          spans: event.spans.map(([start, length]) => [roundTo(start, 1), roundTo(length, 1)]),
          letters: event.spans.map(() => 'w'),
          peaks: event.peaks?.length === event.spans.length ? [...event.peaks] : null,
          texts: new Map(),
        };
        fresh = undefined;
        return;
      }
      const { index } = event;
      const letter = plan?.letters[index];
      if (!plan || !letter) return;
      if (event.kind === 'run') {
        if (letter === 'w') plan.letters[index] = 'r';
        return;
      }
      const sentences = event.sentences.map(({ start, text }) => ({ start: roundTo(start, 2), text }));
      plan.letters[index] = 'd';
      plan.texts.set(index, sentences);
      fresh = { index, sentences };
    },

    /** Returns the data for the next update, or null before the chunks are planned. */
    takeView(): ChunkView | null {
      if (!plan) return null;
      const { spans, letters, peaks, texts } = plan;
      const view: ChunkView = {
        of: spans.length,
        spans,
        state: letters.join(''),
        lines: spans.map((_, index) => texts.get(index)?.length ?? 0),
        peaks,
        ...(fresh && { fresh }),
      };
      fresh = undefined;
      return view;
    },

    texts: (): Record<number, ChunkSentence[]> => Object.fromEntries(plan?.texts ?? []),

    clear(): void {
      plan = null;
      fresh = undefined;
    },
  };
}
