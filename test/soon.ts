import { env } from 'node:process';

/**
 * How long a test waits for something that must come. A busy machine needs this long. Whoever writes a test sets
 * `QX_PATIENCE` to some seconds, so that a mistyped name fails soon.
 */
export const PATIENCE_MS = 1000 * Number(env.QX_PATIENCE ?? 90);
export const soon = { timeout: PATIENCE_MS };
