import { expect, test } from 'vitest';
import { resolveCaptionFontOverride } from '#captions/caption-font-override.ts';
import { buildCaptionRenderOptions } from '#captions/caption-render-options.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { designFields } from '#shared/project/checks/design-normalize.ts';
import type { Design, Project } from '#shared/project/project-types.ts';
import type { RenderCaption } from '#shared/render/caption-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { CLIP_ID, clipNumber } from '../../../test/films/any-clip.ts';
import { buildDocument } from '../testing/built-document.ts';

const PATH = sampleProject.source!.path;
const FAMILIES = ['Own'];
const MEDIA = {
  sources: [sampleProject.source!],
  camera: {
    id: 'camera',
    path: PATH,
    name: '카메라 2',
    offset: 0,
    durationSeconds: 24,
    width: 640,
    height: 360,
  },
  pictures: [PATH],
  sticker: { path: PATH, animated: { frames: 10, fps: 25, seconds: 0.4 } },
  video: PATH,
  speech: PATH,
  music: PATH,
  sounds: ['pop'],
  fonts: { presets: ['black-han'], families: FAMILIES },
};

/** Returns the subtitle document of the project's clip with another design. */
function drawn(project: Project, design: Design): string | null {
  const clips = project.clips.map((clip) => ({ ...clip, design }));
  const payload = readPayload(buildPayload({ ...project, clips }, CLIP_ID));
  const captions = payload.candidate!.segments!.flatMap((cut) => cut.captions ?? []) as RenderCaption[];
  const { extra } = resolveCaptionFontOverride(payload, FAMILIES);
  return buildDocument({ captions }, buildCaptionRenderOptions(payload, extra), { layout: payload.layout })
    .text;
}

test('each setting of the captions changes what is drawn', () => {
  const unseen = new Set(Object.keys(designFields).filter((field) => field.startsWith('caption')));
  for (let number = 1; number <= 300 && unseen.size > 0; number += 1) {
    const project = clipNumber(MEDIA, number);
    const { design } = project.clips[0]!;
    for (const field of unseen) {
      if (field in design && drawn(project, design) !== drawn(project, { ...design, [field]: undefined })) {
        unseen.delete(field);
      }
    }
  }
  expect([...unseen]).toEqual([]);
});
