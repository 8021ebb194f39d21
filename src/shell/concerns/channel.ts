import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildDrafts } from './channel/drafts.ts';
import { buildGrowth } from './channel/growth.ts';
import { buildPublish } from './channel/publish.ts';
import { buildShare } from './channel/share.ts';
import { buildWatch } from './channel/watch.ts';

/**
 * Posting and the features that help the user's channel grow, one row each. Each is built by a file in `channel/`.
 * Needs the exports.
 */
export const CHANNEL_CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  publish: buildPublish,
  watch: buildWatch,
  drafts: buildDrafts,
  growth: buildGrowth,
  share: buildShare,
};
