import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildAiCreate } from './ai/create.ts';
import { buildProposals } from './ai/proposals.ts';
import { buildTexts } from './ai/texts.ts';

/**
 * Clients for the AI functions of our server, one row each. Each is built by a file in `ai/`. When one fails, the
 * others still work.
 */
export const AI_CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  aiCreate: buildAiCreate,
  proposals: buildProposals,
  texts: buildTexts,
};
