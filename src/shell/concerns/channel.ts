import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { buildDrafts } from './channel/drafts.ts';
import { buildGrowth } from './channel/growth.ts';
import { buildPublish } from './channel/publish.ts';
import { buildShare } from './channel/share.ts';
import { buildWatch } from './channel/watch.ts';

/** Posting, and what grows the user's channel: one row each, built by a file of `channel/`. Needs the exports. */
export const CHANNEL_CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  publish: buildPublish,
  watch: buildWatch,
  drafts: buildDrafts,
  growth: buildGrowth,
  share: buildShare,
};
