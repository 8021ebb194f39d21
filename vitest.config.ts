import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { soon } from './test/soon.ts';

/** Time limits that only end tests which hang. Tests must also pass on a busy machine. */
const patience = {
  testTimeout: 400_000,
  hookTimeout: 400_000,
  expect: { poll: soon },
  setupFiles: ['test/patience.ts', 'test/own-cores.ts', 'test/page-storage.ts'],
};

/**
 * These files take minutes, so they run first. At the end they would run alone. A clean checkout has no recorded times to
 * sort by.
 */
const LONGEST = ['src/server/orders/every-order.test.ts', 'test/stage.test.ts'];
/**
 * The share of the unit tests that run before the last application test has begun. The rest are short and fill the end.
 */
const WALKS_BEGUN = 0.8;
const WALKS_IN_A_TURN = 6;

/**
 * Alternates application tests and unit tests. An application test runs a core, a browser and an encoder, but often
 * waits: alone they would leave cores idle, and more of them at once would slow each other down. Unit tests come in
 * groups, since a process is reused only if its next file is a unit test, too.
 */
class TakeTurns extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLongest = ({ moduleId }: TestSpecification) => LONGEST.some((path) => moduleId.endsWith(path));
    const sorted = await super.sort(files);
    const others = sorted.filter((file) => !isLongest(file));
    const walks = others.filter(({ project }) => project.name === 'app');
    const units = others
      .filter(({ project }) => project.name !== 'app')
      .sort((one, other) => one.project.name.localeCompare(other.project.name));
    const count = Math.max(1, Math.ceil(walks.length / WALKS_IN_A_TURN));
    const part = (all: TestSpecification[], turn: number, share = 1) =>
      all.slice(...[turn, turn + 1].map((at) => Math.round((at / count) * share * all.length)));
    const turns = Array.from({ length: count }, (_, turn) => [
      ...part(walks, turn),
      ...part(units, turn, WALKS_BEGUN),
    ]);
    const rest = units.slice(Math.round(WALKS_BEGUN * units.length));
    return [...sorted.filter(isLongest), ...turns.flat(), ...rest];
  }
}

/** These tests replace modules, and the next test file in the same process would get the replacements. */
const APART = [
  'src/server/orders/every-order.test.ts',
  'src/scratch/channels/flow-channels.test.ts',
  'src/ui/features/narration/narration-actions.test.ts',
  'src/ui/features/scratch/flow/flow.test.ts',
  'src/ui/features/stage/texts/text-surface.test.ts',
];

// "unit" tests lie beside their modules and need no window. "app" tests drive the built application.
export default defineConfig({
  test: {
    sequence: { sequencer: TakeTurns },
    globalSetup: 'test/run-folder.ts',
    maxWorkers: Math.max(1, Math.floor(0.75 * availableParallelism())),
    projects: [
      {
        test: {
          ...patience,
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}'],
          exclude: APART,
          // Starting a process for each file would take most of the time.
          isolate: false,
        },
      },
      { test: { ...patience, name: 'apart', include: APART } },
      {
        test: {
          ...patience,
          name: 'app',
          include: ['test/**/*.test.ts'],
          // An application test can miss a text that is visible only for seconds. The report names each test that
          // needed a second try.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
});
