import { test } from 'vitest';

export const isPosix = process.platform !== 'win32';

/** For tests of what Windows lacks: scripts that run as programs, signals, modes of files, links that everybody may make. */
export const posixTest = test.runIf(isPosix);
