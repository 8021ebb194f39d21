/*
 * Checks that no caption or title setting is without effect on the subtitle document. One test
 * goes through numbered clips, draws a clip's design with and without a setting that has changed
 * nothing so far, and strikes the setting off once the two documents differ. `without` makes the
 * second design, and `drawn` takes both along the same way, from payload to document text. What is
 * left after the last clip is the failure.
 */
import { expect, test } from 'vitest';
import { resolveCaptionFontOverride } from '#captions/caption-font-override.ts';
import { buildCaptionRenderOptions } from '#captions/caption-render-options.ts';
import { drawnTitle } from '#render/title-payload.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { designFields, titleFields } from '#shared/project/checks/design-normalize.ts';
import type { Design, Project, TitleBlock } from '#shared/project/project-types.ts';
import type { RenderCaption } from '#shared/render/caption-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { CLIP_ID, clipNumber } from '../../../test/films/any-clip.ts';
import { buildDocument } from '../testing/built-document.ts';

const PATH = sampleProject.source!.path;
/**
 * The clip generator and the font override get the same list, so both know the same family.
 */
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
  const options = buildCaptionRenderOptions(payload, { ...extra, title: drawnTitle(payload.title) });
  return buildDocument({ captions }, options, { layout: payload.layout }).text;
}

/** Some settings of a title can only be seen together with these. */
const SEEN_WITH = { line3: '셋째 줄', shadow: { color: 'ink', depth: 4 } } as const;

/** Returns null for a setting that the user didn't choose. */
function without(design: Design, setting: string): Design | null {
  // `title.size` gives `size` and `title`. A name without a dot gives no part, so it is looked up
  // in the design itself.
  const [field, part] = setting.split('.').reverse() as [string, 'title'?];
  const fields = part ? design[part]! : design;
  if (!(field in fields)) return null;
  const others = { ...fields, [field]: undefined };
  return part ? { ...design, [part]: others as TitleBlock } : (others as Design);
}

test('each setting of captions and title changes what is drawn', () => {
  const unseen = new Set([
    ...Object.keys(designFields).filter((field) => field.startsWith('caption')),
    ...Object.keys(titleFields).map((field) => `title.${field}`),
  ]);
  for (let number = 1; number <= 1000 && unseen.size > 0; number += 1) {
    const project = clipNumber(MEDIA, number);
    const { design: own } = project.clips[0]!;
    // The clip's own title comes last, so its choices win over `SEEN_WITH`.
    const design: Design = { ...own, title: { mode: 'fixed', ...SEEN_WITH, ...own.title } };
    // Deleting from a set during its own loop is allowed and skips none of the other settings.
    for (const setting of unseen) {
      const other = without(design, setting);
      if (other && drawn(project, other) !== drawn(project, design)) unseen.delete(setting);
    }
  }
  // Comparing names instead of a count makes a failure list the settings that changed nothing.
  expect([...unseen]).toEqual([]);
});
