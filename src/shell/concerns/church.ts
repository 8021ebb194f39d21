import { createChurchAssets } from '#church/hub/assets/church-assets.ts';
import { registerChurchIpc } from '#church/hub/church-ipc.ts';
import { addGateRules } from '#server/consent/gate-rules.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { createChurchDeps } from './church/deps.ts';
import { plugSermons } from './church/sermons.ts';

/**
 * The church edition; the default one never loads this file. It is built after all other concerns, so what it changes
 * in them goes into a slot here, which they look up when they need it.
 */
export function buildChurch(core: Core): Concern {
  const deps = createChurchDeps(core);
  const { slots } = core;
  const assets = createChurchAssets(deps);
  slots.editionPictures = assets;
  plugSermons(core, deps);
  addGateRules({ 'church:analysis-start': { kind: 'adult', when: null } });

  let hub: ReturnType<typeof registerChurchIpc> | undefined;
  return {
    register() {
      hub = registerChurchIpc(deps, assets);
    },
    stop: () => void hub?.cancel(),
    idle: async () => hub?.idle(),
  };
}
