import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';

/** Time limits only end what hangs: a busy machine must pass too. */
const patience = {
  hookTimeout: 120_000,
  expect: { poll: { timeout: 90_000 } },
  setupFiles: ['test/patience.ts'],
};

// "unit" stands beside its module and needs no window; "app" drives the built application.
export default defineConfig({
  test: {
    projects: [
      { test: { ...patience, name: 'unit', include: ['src/**/*.test.{ts,tsx}'], testTimeout: 180_000 } },
      {
        test: {
          ...patience,
          name: 'app',
          include: ['test/**/*.test.ts'],
          testTimeout: 600_000,
          // Each has a core, a browser and an encoder at work.
          maxWorkers: Math.ceil(availableParallelism() / 3),
          sequence: { groupOrder: 1 },
          // A walk can miss a line that shows only for seconds. The report names each test that needed its second try.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
});
