import type { HealthKeep } from '#server/own-server.ts';

/**
 * How many milliseconds these clients use the server's last status report, and how long they wait after it gave none.
 */
export const HEALTH_KEEP: HealthKeep = { keepMs: 5 * 60_000, failKeepMs: 30_000 };
