import { stageAvoidBoxes } from '#editing/layers/avoid-boxes.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { type Clip, newId } from '#shared/project/project-types.ts';
import { boxesBeside } from '../beside-others.ts';
import { headsUnder } from '../heads.ts';
import { stageDocument } from '../stage-facts.ts';

/** Finds the elements on the stage that new comment cards must not cover. */
export function surroundingsOf(clip: Clip) {
  const canvas = geometryFor(clip.design.aspect).renderSize;
  const texts = stageAvoidBoxes(stageDocument()?.captions?.textRects, canvas);
  const always = { id: '', from: 0, to: Number.POSITIVE_INFINITY };
  const elements = boxesBeside(always, clip);
  return { newId, canvas, avoid: [...texts, ...headsUnder(clip, always), ...elements] };
}
