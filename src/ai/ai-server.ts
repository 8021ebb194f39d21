import type { Health, OwnServer } from '#server/own-server.ts';
import type { AiFeatureName } from './server-types.ts';

/**
 * The part of `core.server` that AI clients use. It never sends the user's token to an unsafe address. Each client
 * translates the answers to its own reasons, and decides how old a status report of the server may be.
 */
export type AiServer = Pick<OwnServer, 'call' | 'health' | 'accessToken' | 'isConfigured'>;

export const offers = (health: Health | null, feature: AiFeatureName): boolean =>
  health?.features.includes(feature) ?? false;
