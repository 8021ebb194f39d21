import { createChurchAssets } from '#church/hub/assets/church-assets.ts';
import { registerChurchIpc } from '#church/hub/church-ipc.ts';
import { requestExtras } from '#church/sermon/recommend-shape.ts';
import { addGateRules } from '#server/consent/gate-rules.ts';
import type { Concern, ConcernRows } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildProposals } from './ai/proposals.ts';
import { createChurchDeps } from './church/deps.ts';
import { receiveLinks } from './church/links.ts';
import { plugSermons } from './church/sermons.ts';

/**
 * Builds the church edition's features after all others. It changes the others through slots, which they read when
 * needed.
 */
function buildChurch(core: Core): Concern {
  const deps = createChurchDeps(core);
  const { slots } = core;
  const assets = createChurchAssets(deps);
  slots.editionPictures = assets;
  plugSermons(core, deps);
  addGateRules({ 'church:analysis-start': { kind: 'adult', when: null } });

  let hub: ReturnType<typeof registerChurchIpc> | undefined;
  return {
    register() {
      receiveLinks(core);
      hub = registerChurchIpc(deps, assets);
    },
    stop: () => void hub?.cancel(),
    idle: async () => hub?.idle(),
  };
}

/** Additions and replacements for the church edition. The default edition never loads this file. */
export const CHURCH_CONCERNS: ConcernRows = {
  proposals: (core) => buildProposals(core, { requestExtras }),
  church: buildChurch,
};
