/**
 * Remembers by its request where each AI voice lies on this computer, so that the same wish of the same user costs
 * nothing as long as the sound exists. The clean-up of sounds leaves those that are named here.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { touchNarrationFile } from '#audio/narration/tts-cache.ts';
import { copyThrough } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import type { Ledger } from '#server/orders/ledger.ts';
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

interface KeptVoice {
  key: string;
  voice: SpokenVoice;
}

function heardOf(value: unknown): HeardLine[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.map((line) => {
    const { from, seconds } = asRecord(line) ?? {};
    return { from: looseNumber(from), seconds: looseNumber(seconds) };
  });
}

function voiceOf(item: unknown): SpokenVoice {
  const told = asRecord(item) ?? {};
  const { path, trimmed, heard, seconds, jobId, provider } = told;
  return {
    path: textOf(path),
    trimmed: finiteNumber(trimmed) ?? undefined,
    heard: heardOf(heard),
    seconds: finiteNumber(seconds) ?? undefined,
    jobId: textOf(jobId) || undefined,
    provider: providerOf(provider),
  };
}

/** Stores sounds for good: all of them or none. Rejects when the disk is full. */
export async function keepSounds(
  said: SpokenVoices,
  sounds: readonly (KeptVoice & { from: string })[],
): Promise<void> {
  try {
    for (const { from, voice } of sounds) {
      await mkdir(dirname(voice.path), { recursive: true });
      await copyThrough(from, voice.path);
    }
    await said.add(...sounds);
  } catch (error) {
    await Promise.allSettled(sounds.map(({ voice }) => rm(voice.path, { force: true })));
    throw error;
  }
}

/** The orders that have brought these sounds and aren't finished yet. */
export async function openJobsOf(
  ledger: Pick<Ledger, 'open'>,
  voices: readonly Pick<SpokenVoice, 'jobId'>[],
): Promise<string[]> {
  const used = new Set(voices.map(({ jobId }) => jobId));
  return (await ledger.open()).flatMap(({ jobId }) => (jobId && used.has(jobId) ? jobId : []));
}

export type SpokenVoices = ReturnType<typeof createSpokenVoices>;

export function createSpokenVoices(filePath: string, account: () => string | null, mostKept = 500) {
  const { inTurn, write, idle } = createJsonFile(filePath, ({ items }) => Array.isArray(items));
  const itemsOf = (root: Record<string, unknown> | null) => (root?.items ?? []) as unknown[];
  const keyOf = (wish: unknown) =>
    createHash('sha256')
      .update(JSON.stringify([account(), wish]))
      .digest('hex');
  return {
    /** Identifies a wish of the user who is signed in now. */
    keyOf,

    /** Returns the latest sound for a wish, unless it was deleted. */
    async find(key: string): Promise<SpokenVoice | null> {
      const item = (await inTurn(itemsOf)).find((each) => asRecord(each)?.key === key);
      const voice = voiceOf(item);
      if (!existsSync(voice.path)) return null;
      touchNarrationFile(voice.path);
      return voice;
    },

    /** Rejects when the disk is full. */
    add: (...voices: readonly KeptVoice[]) =>
      inTurn((root) => {
        const others = itemsOf(root).filter((item) => !voices.some(({ key }) => asRecord(item)?.key === key));
        const added = voices.map(({ key, voice }) => ({ key, ...voice }));
        return root !== null && write({ items: [...added, ...others].slice(0, mostKept) });
      }),
    idle,
  };
}
