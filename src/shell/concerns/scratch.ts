import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildScratchBake } from './scratch/bake.ts';
import { buildScratchIntake } from './scratch/intake.ts';
import { buildScratchRun } from './scratch/run.ts';

/**
 * Videos without footage: one row each for reading the input, the bake, and the run with its swaps, built by a file of
 * `scratch/`. A row finds what those above it have built in their slots.
 */
export const SCRATCH_CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  scratchIntake: buildScratchIntake,
  scratchBake: buildScratchBake,
  scratchRun: buildScratchRun,
};
