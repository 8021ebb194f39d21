import type { Health, OwnServer } from '#server/own-server.ts';
import type { AiFeatureName } from './server-types.ts';

/**
 * What an AI client needs of `core.server`, which sends nothing to an address that would show the token. Each client
 * turns the answers into its own reasons, and says for how long a health answer is good enough for it.
 */
export type AiServer = Pick<OwnServer, 'call' | 'health' | 'accessToken' | 'isConfigured'>;

export const offers = (health: Health | null, feature: AiFeatureName): boolean =>
  health?.features.includes(feature) ?? false;
