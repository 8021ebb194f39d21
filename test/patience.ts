// Runs before each test file.
import { vi } from 'vitest';
import { PATIENCE_MS } from './soon.ts';

// Unit tests share a process. The file before this one may have left a clock that stands still, another global value, or
// state in a module.
vi.useRealTimers();
vi.unstubAllGlobals();
vi.resetModules();

// `vi.waitFor` and `vi.waitUntil` give up after one second, and no setting changes that. These wrappers wait longer.
const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options);
vi.waitUntil = (check, options = PATIENCE_MS) => waitUntil(check, options);
