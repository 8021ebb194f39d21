import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Time limits only end what hangs: a busy machine must pass too. */
const patience = {
  hookTimeout: 120_000,
  expect: { poll: { timeout: 90_000 } },
  setupFiles: ['test/patience.ts'],
};

/** Takes minutes, which a clean checkout can't know yet: begun last, it would run on alone. */
const LONGEST = 'test/stage.test.ts';
/** By then every walk has begun; what is left are short files that end together. */
const WALKS_BEGUN = 0.8;

/**
 * Spreads the walks evenly among the unit tests. A walk has a core, a browser and an encoder at work, but often waits:
 * walks alone would leave cores idle or, with more of them at once, crowd each other out.
 */
class Spread extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLongest = ({ moduleId }: TestSpecification) => Number(moduleId.endsWith(LONGEST));
    const walks = sorted
      .filter(({ project }) => project.name === 'app')
      .sort((one, other) => isLongest(other) - isLongest(one));
    const units = sorted.filter(({ project }) => project.name !== 'app');
    const unitsForEach = (WALKS_BEGUN * units.length) / walks.length;
    const mixed = walks.flatMap((walk, at) => [
      walk,
      ...units.slice(Math.floor(at * unitsForEach), Math.floor((at + 1) * unitsForEach)),
    ]);
    return [...mixed, ...units.slice(walks.length ? Math.floor(walks.length * unitsForEach) : 0)];
  }
}

// "unit" stands beside its module and needs no window; "app" drives the built application.
export default defineConfig({
  test: {
    sequence: { sequencer: Spread },
    maxWorkers: Math.max(1, Math.floor(0.75 * availableParallelism())),
    projects: [
      { test: { ...patience, name: 'unit', include: ['src/**/*.test.{ts,tsx}'], testTimeout: 180_000 } },
      {
        test: {
          ...patience,
          name: 'app',
          include: ['test/**/*.test.ts'],
          testTimeout: 400_000,
          // A walk can miss a line that shows only for seconds. The report names each test that needed its second try.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
});
