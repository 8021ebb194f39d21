import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildAiCreate } from './ai/create.ts';
import { buildProposals } from './ai/proposals.ts';
import { buildTexts } from './ai/texts.ts';

/** The clients of the own server's AI: one row each, built by a file of `ai/`. One that fails leaves the others on. */
export const AI_CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  aiCreate: buildAiCreate,
  proposals: buildProposals,
  texts: buildTexts,
};
