// Decides when plates are removed and which must stay.
import { resolve } from 'node:path';
import type { UsedSource } from '#projects/projects-for-prune.ts';
import type { PlateFolder, PruneWish } from './plate-folder.ts';
import { voiceOnlyKey } from './plate-names.ts';
import type { Pruned } from './requests.ts';

export const PRUNE_START_DELAY_MS = 60_000;

interface PruneServices {
  folder: Pick<PlateFolder, 'pruneVoiceOnly' | 'removeStaleParts'>;
  projectsForPrune(): Promise<UsedSource[] | null>;
  fingerprintFile(path: string): Promise<string>;
  /** Fingerprints of the sources whose voice is being separated. */
  separating: ReadonlySet<string>;
  musicLevelBusyKeys(): string[];
  rendersActive(): number;
  log(kind: string, message: string): void;
}

export function createPlatePrune(services: PruneServices) {
  const { folder, fingerprintFile, separating, musicLevelBusyKeys, rendersActive } = services;
  const log = (...words: (string | number)[]) => services.log('voice-prune', words.join(' '));
  let pending = false;

  const isBusy = (key: string) =>
    [...separating].some((fingerprint) => voiceOnlyKey(fingerprint) === key) ||
    musicLevelBusyKeys().some((making) => making.startsWith(key));

  /**
   * Uses the current fingerprints of sources, because plates are found by them and a project's record may be outdated.
   */
  async function keysToKeep(sources: readonly UsedSource[]): Promise<Set<string>> {
    const keys = new Set<string>();
    for (const { fingerprint, path } of sources) {
      const now = path && (await fingerprintFile(path).catch(() => null));
      for (const known of [fingerprint, now]) if (known) keys.add(voiceOnlyKey(known));
    }
    return keys;
  }

  /** Returns null when nothing was removed. `sourcePath` is the source of a deleted project. */
  async function runVoiceOnlyPrune(wish: PruneWish, sourcePath?: string): Promise<Pruned | null> {
    const sources = await services.projectsForPrune();
    const isShared = sourcePath && sources?.some(({ path }) => path && resolve(path) === resolve(sourcePath));
    if (!sources || isShared) {
      log(wish.mode, sources ? 'skip-shared' : 'skip');
      return null;
    }
    const kept = await keysToKeep(sources);
    const pruned = await folder.pruneVoiceOnly(wish, (key) => kept.has(key) || isBusy(key));
    log(wish.mode, pruned.removed, pruned.bytes);
    return pruned;
  }

  /** Never starts during a render, which may be reading a plate. */
  function startVoiceOnlyPrune(): void {
    pending = rendersActive() > 0;
    if (!pending) void runVoiceOnlyPrune({ mode: 'age' });
  }

  return {
    startVoiceOnlyPrune,
    /** Must be called when the last render has ended. */
    rendersEnded(): void {
      if (pending) startVoiceOnlyPrune();
    },
    clear: () => runVoiceOnlyPrune({ mode: 'clear' }),
    async dropPlatesOf({ fingerprint, path }: UsedSource): Promise<void> {
      if (fingerprint)
        await runVoiceOnlyPrune({ mode: 'drop', keys: new Set([voiceOnlyKey(fingerprint)]) }, path);
    },
    async removeStaleParts(): Promise<void> {
      const { removed, bytes } = await folder.removeStaleParts(isBusy);
      if (removed > 0) log('part', removed, bytes);
    },
  };
}
