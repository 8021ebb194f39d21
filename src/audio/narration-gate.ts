import { realpathSync, statSync, utimesSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

export interface StitchInput {
  inputs: { path: string; at: number }[];
  totalSeconds: number;
}

export interface NarrationGateOptions {
  getTtsDir: () => string;
  /** The name of the joined file: equal inputs give equal names. Without a way to join none is ever made. */
  stitchName?: (input: StitchInput) => string;
  /** Joins the sentences into that file, unless it is there. */
  stitchOnce?: (input: StitchInput, name: string) => Promise<StitchAnswer>;
}

export type StitchAnswer = { ok: true; path: string; cached: boolean } | { ok: false; reason: 'failed' };

/** The narrations that may be read lie in one folder. */
export function createNarrationGate({ getTtsDir, stitchName, stitchOnce }: NarrationGateOptions) {
  const stitches = new Map<string, Promise<StitchAnswer>>();
  return {
    /** Whether it is a file of the narration folder, wherever links lead. */
    isNarrationPathAllowed(path: unknown): path is string {
      if (typeof path !== 'string' || !path) return false;
      try {
        const file = realpathSync(path);
        return isPathInside(realpathSync(getTtsDir()), file) && statSync(file).isFile();
      } catch {
        return false;
      }
    },

    /** Tells a narration that was deleted from a path of somewhere else: the file need not exist. */
    isInTtsDir: (path: unknown): path is string =>
      typeof path === 'string' && path !== '' && dirname(resolve(path)) === resolve(getTtsDir()),

    /** What was used last is deleted last. */
    touchNarrationFile(path: string): void {
      const now = new Date();
      try {
        utimesSync(path, now, now);
      } catch {
        // It only loses its place in the order.
      }
    },

    /** Stage, render and page may want the same joined narration at once: it is written by one of them. */
    async runNarrationStitch(input: StitchInput): Promise<StitchAnswer> {
      if (!stitchName || !stitchOnce) return { ok: false, reason: 'failed' };
      const name = stitchName(input);
      const running = stitches.get(name) ?? stitchOnce(input, name).finally(() => stitches.delete(name));
      stitches.set(name, running);
      return running;
    },
  };
}
