// Runs before each test file.
import { vi } from 'vitest';
import { PATIENCE_MS } from './soon.ts';

// Unit tests share a process. The file before this one may have left a clock that stands still, or state in a module.
vi.useRealTimers();
vi.resetModules();

// `vi.waitFor` gives up after one second, and no setting changes that. This wrapper waits longer.
const { waitFor } = vi;
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options);
