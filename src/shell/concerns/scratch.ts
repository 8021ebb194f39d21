import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildScratchBake } from './scratch/bake.ts';
import { buildScratchIntake } from './scratch/intake.ts';
import { buildScratchRun } from './scratch/run.ts';

/**
 * Makes videos without footage, with one row each for reading the input, the bake, and the run with its swaps. Each is
 * built by a file in `scratch/`, and may use the slots filled by the rows above it.
 */
export const SCRATCH_CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  scratchIntake: buildScratchIntake,
  scratchBake: buildScratchBake,
  scratchRun: buildScratchRun,
};
