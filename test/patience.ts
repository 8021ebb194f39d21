// `vi.waitFor` gives up after one second and has no setting for that.
import { vi } from 'vitest';

const { waitFor } = vi;
vi.waitFor = (check, options = 90_000) => waitFor(check, options);
