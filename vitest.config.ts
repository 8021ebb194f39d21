import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Time limits only end what hangs: a busy machine must pass too. */
const patience = {
  testTimeout: 400_000,
  hookTimeout: 400_000,
  expect: { poll: { timeout: 90_000 } },
  setupFiles: ['test/patience.ts', 'test/own-cores.ts'],
};

/** Takes minutes, which a clean checkout can't know yet: begun last, it would run on alone. */
const LONGEST = 'test/stage.test.ts';
/** By then every walk has begun; what is left are short files that end together. */
const WALKS_BEGUN = 0.8;
const TURNS = 10;

/**
 * Lets walks and unit tests take turns. A walk has a core, a browser and an encoder at work, but often waits: walks alone
 * would leave cores idle or, with more of them at once, crowd each other out. Unit tests come many at a time, since a
 * process goes on to the next file only while that is one of them, too.
 */
class TakeTurns extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLongest = ({ moduleId }: TestSpecification) => Number(moduleId.endsWith(LONGEST));
    const walks = sorted
      .filter(({ project }) => project.name === 'app')
      .sort((one, other) => isLongest(other) - isLongest(one));
    const units = sorted
      .filter(({ project }) => project.name !== 'app')
      .sort((one, other) => one.project.name.localeCompare(other.project.name));
    const part = (all: TestSpecification[], turn: number, share = 1) =>
      all.slice(...[turn, turn + 1].map((at) => Math.round((at / TURNS) * share * all.length)));
    const turns = Array.from({ length: TURNS }, (_, turn) => [
      ...part(walks, turn),
      ...part(units, turn, WALKS_BEGUN),
    ]);
    return [...turns.flat(), ...units.slice(Math.round(WALKS_BEGUN * units.length))];
  }
}

/** They put modules of their own in place of others, which the next file in the same process would still meet. */
const APART = [
  'src/scratch/channels/flow-channels.test.ts',
  'src/ui/features/narration/narration-actions.test.ts',
  'src/ui/features/scratch/flow/flow.test.ts',
  'src/ui/features/stage/texts/text-surface.test.ts',
];

// "unit" stands beside its module and needs no window; "app" drives the built application.
export default defineConfig({
  test: {
    sequence: { sequencer: TakeTurns },
    maxWorkers: Math.max(1, Math.floor(0.75 * availableParallelism())),
    projects: [
      {
        test: {
          ...patience,
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}'],
          exclude: APART,
          // To load the same modules for each file anew took most of the unit tests' time.
          isolate: false,
        },
      },
      { test: { ...patience, name: 'apart', include: APART } },
      {
        test: {
          ...patience,
          name: 'app',
          include: ['test/**/*.test.ts'],
          // A walk can miss a line that shows only for seconds. The report names each test that needed its second try.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
});
