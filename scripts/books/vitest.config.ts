// Takes the books' screenshots anew, from the built application and the stand-in:
//
//     node scripts/build.mjs && npx vitest run --config scripts/books/vitest.config.ts [BOOK]
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['scripts/books/*.shots.ts'],
    setupFiles: ['test/patience.ts'],
    expect: { poll: { timeout: 30_000 } },
    testTimeout: 600_000,
    hookTimeout: 120_000,
    maxWorkers: 1,
  },
});
