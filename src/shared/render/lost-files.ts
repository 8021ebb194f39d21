import type { RenderPlan } from './render-types.ts';

type Losses = Pick<RenderPlan, 'layerWarnings' | 'backgroundWarning' | 'angleWarning'>;

/** The warnings about files that a film or still has to do without, because they are missing or damaged. */
export const lostFileWarnings = ({ layerWarnings, backgroundWarning, angleWarning }: Losses): string[] =>
  [layerWarnings, backgroundWarning ?? [], angleWarning ?? []].flat();
