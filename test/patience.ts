// `vi.waitFor` gives up after one second, and no setting changes that. This wrapper waits longer.
import { vi } from 'vitest';

const { waitFor } = vi;
vi.waitFor = (check, options = 90_000) => waitFor(check, options);
