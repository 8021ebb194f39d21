/*
 * Checks that a 9:16 clip turned into 4:5 carousel pictures gets the same text heights as the same
 * clip after the editor itself changes its frame to 4:5. Both ways start from one edited project
 * and end in a pair of caption offset and title offset, which must be equal.
 */
import { expect, test } from 'vitest';
import { buildPayload } from '../project/build-payload.ts';
import { applyCommand } from '../project/project-reducer.ts';
import { sampleProject } from '../testing/sample-project.ts';
import { carouselRenderPayload } from './carousel.ts';

test.each([
  ['texts at home', -48],
  ['moved captions', 12],
])('the photos of a carousel have %s where the editor puts them in this frame', (_, captionOffsetY) => {
  const clipId = sampleProject.clips[0]!.id;
  const title = { mode: 'fixed', line1: '제목', positionPreset: 'bottom-info', offsetY: -43 } as const;
  const upright = { aspect: '9:16', layout: 'blur-background', captionOffsetY } as const;
  // Without an aspect the payload is taken as the project gives it, and a missing caption offset
  // counts as 0.
  const places = (project: typeof sampleProject, aspect?: '4:5') => {
    const payload = buildPayload(project, clipId)!;
    const { captionOffsetY = 0, title } = aspect ? carouselRenderPayload(payload, aspect) : payload;
    return [captionOffsetY, title?.offsetY];
  };
  for (const design of [upright, { ...upright, title }]) {
    const clip = applyCommand(sampleProject, { type: 'set-design', clipId, design });
    const framed = applyCommand(clip, { type: 'set-design', clipId, design: { aspect: '4:5' } });
    expect(places(clip, '4:5')).toEqual(places(framed));
  }
});
