/** For tests: the services of the stage's captions, without files and settings. */

import type { DocumentServices } from '#subtitles/document/context.ts';
import { createAssBuilder } from '#subtitles/document/write-ass.ts';
import type { StageServices } from '#subtitles/stage/stage-captions.ts';
import { createBrandDrawing } from '../picture/brand-drawing.ts';
import { createRenderPlanner } from '../render-plan.ts';
import { PLAIN_PLAN } from './plain-services.ts';

export const plainStage = (texts: DocumentServices): StageServices => ({
  createShortsRenderPlan: createRenderPlanner(PLAIN_PLAN),
  resolveCaptionFontOverride: () => ({ extra: {}, warnings: [] }),
  buildAssDocument: createAssBuilder({ ...texts, brandRow: createBrandDrawing(() => null) }),
  brandMark: { brandMarkLayout: () => ({ markSize: 0, mark: null }) },
  sourceOptions: { videoPlaceSourceOptions: async () => ({}) },
  secondsAroundBody: async () => 0,
  stageTextWidthOf: () => () => null,
});
