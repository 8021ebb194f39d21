/** Names orders in their user's words, for a notice about those that have never arrived. */
import { asRecord, listOf, textOf } from '#shared/record.ts';
import type { OrderKind, OrderName } from '../requests.ts';

const LETTERS = 24;

export function orderName(kind: OrderKind, about?: unknown): OrderName {
  const letters = Array.from(textOf(about).replace(/\s+/g, ' ').trim());
  const start = letters.slice(0, LETTERS).join('').trimEnd();
  return { kind, text: letters.length > LETTERS ? `${start}…` : start };
}

const firstLine = (lines: unknown) => asRecord(listOf(lines)[0])?.text;

export const namedAfterLines =
  (kind: OrderKind, field: 'lines' | 'sentences') => (request: Readonly<Record<string, unknown>>) =>
    orderName(kind, firstLine(request[field]));

const SCRATCH_KINDS: Readonly<Record<string, OrderKind>> = {
  plan: 'script',
  ask: 'questions',
  feels: 'feels',
};

/** The names of what is ordered from `/api/ai-create`, by its kind. */
const JOB_NAMES: Readonly<Record<string, (request: Readonly<Record<string, unknown>>) => OrderName | null>> =
  {
    image: ({ prompt }) => orderName('image', prompt),
    video: ({ prompt }) => orderName('video', prompt),
    sfx: ({ prompt }) => orderName('sfx', prompt),
    music({ option, prompt, song }) {
      if (!song) return orderName('music', prompt);
      const { theme, verse, name } = asRecord(song) ?? {};
      return orderName(option === 'song-lyrics' ? 'song-lyrics' : 'song', theme || verse || name);
    },
    'voice-tts': ({ prompt }) => orderName('voice', prompt),
    'voice-change': () => orderName('voice'),
    dub: ({ dub }) => orderName('dub', firstLine(asRecord(dub)?.lines)),
    scratch({ option, scratch }) {
      const kind = SCRATCH_KINDS[textOf(option)];
      const { input } = asRecord(scratch) ?? {};
      return kind ? orderName(kind, asRecord(input)?.text ?? input) : null;
    },
  };

export const jobName = (request: Readonly<Record<string, unknown>>) =>
  JOB_NAMES[textOf(request.kind)]?.(request) ?? null;
