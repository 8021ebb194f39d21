import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';

// "unit" stands beside its module and needs no window; "app" drives the built application.
export default defineConfig({
  test: {
    projects: [
      { test: { name: 'unit', include: ['src/**/*.test.{ts,tsx}'], testTimeout: 20_000 } },
      {
        test: {
          name: 'app',
          include: ['test/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // Each has a core, a browser and an encoder at work.
          maxWorkers: Math.ceil(availableParallelism() / 3),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
