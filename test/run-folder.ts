/**
 * The folder of one test run, in which `testFolder` makes the folders of the tests. An order can still be written after its
 * test has ended, which brings a removed folder back. So all of them are removed once more at the end.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  export interface ProvidedContext {
    runFolder: string;
  }
}

export default function setUp(project: TestProject) {
  const dir = mkdtempSync(join(tmpdir(), 'ai-test-'));
  project.provide('runFolder', dir);
  return () => rm(dir, { recursive: true, force: true, maxRetries: 9 });
}
