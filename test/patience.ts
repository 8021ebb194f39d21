// `vi.waitFor` gives up after one second, and no setting changes that. This wrapper waits longer.
import { vi } from 'vitest';
import { PATIENCE_MS } from './soon.ts';

const { waitFor } = vi;
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options);
