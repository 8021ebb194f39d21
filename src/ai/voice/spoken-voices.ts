/**
 * Remembers by its request where each AI voice lies on this computer, so that the same wish of the same user costs
 * nothing as long as the sound exists. The clean-up of sounds leaves those that are named here.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { touchNarrationFile } from '#audio/narration/tts-cache.ts';
import { type AiProvider, providerOf } from '#shared/ai-kinds.ts';
import { finiteNumber, looseNumber } from '#shared/numbers.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { createJsonFile } from '../made/json-file.ts';
import type { HeardLine } from './voice-types.ts';

export interface SpokenVoice {
  path: string;
  /** How many dubbed lines were cut off by the next one. */
  trimmed?: number;
  heard?: HeardLine[];
  /** Of a dubbed line: its length, and the order that has brought it. */
  seconds?: number;
  jobId?: string;
  provider?: AiProvider;
}

function heardOf(value: unknown): HeardLine[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.map((line) => {
    const { from, seconds } = asRecord(line) ?? {};
    return { from: looseNumber(from), seconds: looseNumber(seconds) };
  });
}

export type SpokenVoices = ReturnType<typeof createSpokenVoices>;

export function createSpokenVoices(filePath: string, account: () => string | null, mostKept = 500) {
  const { inTurn, write, idle } = createJsonFile(filePath, ({ items }) => Array.isArray(items));
  const itemsOf = (root: Record<string, unknown> | null) => (root?.items ?? []) as unknown[];
  return {
    /** Identifies a wish of the user who is signed in now. */
    keyOf: (wish: unknown) =>
      createHash('sha256')
        .update(JSON.stringify([account(), wish]))
        .digest('hex'),

    /** Returns the latest sound for a wish, unless it was deleted. */
    async find(key: string): Promise<SpokenVoice | null> {
      const { path, trimmed, heard, seconds, jobId, provider } =
        asRecord((await inTurn(itemsOf)).find((item) => asRecord(item)?.key === key)) ?? {};
      if (typeof path !== 'string' || !existsSync(path)) return null;
      touchNarrationFile(path);
      return {
        path,
        trimmed: finiteNumber(trimmed) ?? undefined,
        heard: heardOf(heard),
        seconds: finiteNumber(seconds) ?? undefined,
        jobId: textOf(jobId) || undefined,
        provider: providerOf(provider),
      };
    },

    /** Rejects when the disk is full. */
    add: (...voices: readonly { key: string; voice: SpokenVoice }[]) =>
      inTurn((root) => {
        const others = itemsOf(root).filter((item) => !voices.some(({ key }) => asRecord(item)?.key === key));
        const added = voices.map(({ key, voice }) => ({ key, ...voice }));
        return root !== null && write({ items: [...added, ...others].slice(0, mostKept) });
      }),
    idle,
  };
}
