import type { HealthKeep } from '#server/own-server.ts';

/** How long these clients believe what the server has told of itself, and its silence. */
export const HEALTH_KEEP: HealthKeep = { keepMs: 5 * 60_000, failKeepMs: 30_000 };
