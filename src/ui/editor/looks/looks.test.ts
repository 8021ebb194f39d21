import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { buildCaptionDecorationTags } from '#ass/caption-decoration.ts';
import { FONT_CATALOG } from '#media/fonts/font-catalog.ts';
import { FONT_PRESET_ORDER } from '#media/shorts-font-presets.ts';
import { applyTemplate, BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import type { Clip, Design } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import {
  designHasFlaggedFont,
  guideFixes,
  guideSummary,
  qualityGuideOf,
} from '#ui/features/caption/caption-guide.ts';
import { cutBounds, everywhereCommands } from '#ui/features/transitions/cut-bounds.ts';
import { CAPTION_PRESETS, captionPresetPatch } from './caption-presets.ts';
import { CAPTION_COLOR_SAMPLES } from './look-colours.ts';
import { readTitleSize, TITLE_LOOKS, titleLookOf } from './title-looks.ts';

const clipId = 'clip';
const clip = sampleProject.clips[0] as Clip;

test('every look has the picture by which it is chosen', () => {
  const files = [
    ...BUILT_IN_TEMPLATES.flatMap(({ id }) => {
      const file = `templates/${id.replace('builtin-', '')}`;
      return [`${file}.webp`, `${file}.webm`];
    }),
    ...CAPTION_PRESETS.map(({ id }) => `captions/${id}.webm`),
    ...TITLE_LOOKS.map(({ id }) => `titles/${id}.webp`),
    ...Object.keys(CAPTION_COLOR_SAMPLES).map((id) => `colours/${id}.webp`),
    ...FONT_PRESET_ORDER.map((id) => `fonts/${id}.webp`),
  ];
  expect(files.filter((file) => !existsSync(`src/ui/public/looks/${file}`))).toEqual([]);
});

test('a title look asks for its font as the catalogue knows it', () => {
  for (const font of TITLE_LOOKS.flatMap((look) => look.font ?? [])) {
    expect(FONT_CATALOG).toContainEqual(expect.objectContaining(font));
  }
});

test('the film draws every ring and shadow that a look asks for', () => {
  const looks: [id: string, look: Design][] = [
    ...CAPTION_PRESETS.map((preset) => [preset.id, captionPresetPatch(preset)] as [string, Design]),
    ...BUILT_IN_TEMPLATES.map(({ id, design }) => [id, design] as [string, Design]),
  ];
  for (const [id, { captionOutlines = [], captionShadow }] of looks) {
    const read = readPayload({ captionOutlines, captionShadow });
    const drawn = buildCaptionDecorationTags({ outlines: read.captionOutlines, shadow: read.captionShadow });
    expect(drawn.outerLayers.length + (drawn.innerOutline ? 1 : 0), id).toBe(captionOutlines.length);
    expect(drawn.prefixTags.includes('xshad'), id).toBe(captionShadow !== undefined);
  }
});

test('a title look is known again in every size, until something else of it changes', () => {
  for (const { id, patch } of TITLE_LOOKS) {
    const title = edited(
      sampleProject,
      { type: 'set-title', clipId, title: { line1: '바다', glow: { color: 'cyan', width: 9 } } },
      { type: 'set-title', clipId, title: patch },
      { type: 'set-title', clipId, title: { scale: 140 } },
    ).clips[0]!.design.title!;
    expect(titleLookOf(title), id).toBe(id);
    expect(title.line1).toBe('바다');
    expect(titleLookOf({ ...title, line1Color: '#123456' })).toBeNull();
  }
});

test('reads a title size as it is typed', () => {
  const typed = ['120', ' 95 %', '20', '201', '1', '', '12a'];
  expect(typed.map(readTitleSize)).toEqual([120, 95, null, null, null, null, null]);
});

test('tells what makes captions hard to read', () => {
  const guideOf = (design: Design) => qualityGuideOf({ ...clip, design })!;
  expect(guideFixes(guideOf({}))).toEqual([]);
  const dark = guideOf({ captionColor: 'ink', captionScale: 0.75, captionFontPreset: 'gowun-batang' });
  expect(guideFixes(dark).map(({ axis }) => axis)).toEqual(['size', 'color', 'font']);
  expect(guideSummary(dark).split(' · ')).toHaveLength(2);
  // The export chooses readable colours on light backgrounds.
  const onPaper = { layout: 'original-fit', background: { kind: 'color', color: 'white' } } as const;
  expect(guideOf({ ...onPaper, captionColor: 'ink' }).color.grade).toBe('good');
  const hasty = clip.segments.map((cut) => ({
    ...cut,
    captions: cut.captions.map((line) => ({ ...line, toSeconds: line.fromSeconds + 0.5 })),
  }));
  expect(qualityGuideOf({ ...clip, segments: hasty })?.pace.grade).toBe('poor');
  expect(qualityGuideOf({ ...clip, design: { captionStyle: 'none' } })).toBeNull();
});

test('whoever puts on a template is not told that it is hard to read', () => {
  for (const template of BUILT_IN_TEMPLATES) {
    const guide = qualityGuideOf(applyTemplate(clip, template))!;
    expect(
      [guide.size, guide.color, guide.font].map(({ grade }) => grade),
      template.id,
    ).not.toContain('poor');
    expect(designHasFlaggedFont(template.design), template.id).toBe(false);
  }
});

test.each<[boolean, Design]>([
  [true, { captionFontPreset: 'gowun-batang' }],
  [false, { captionFontPreset: 'gowun-batang', captionFontFamily: '내 글꼴' }],
  [true, { title: { mode: 'fixed', line2FontPreset: 'pretendard-light' } }],
  [false, { title: { mode: 'none', line2FontPreset: 'pretendard-light' } }],
  [false, { title: { mode: 'fixed', line3FontPreset: 'pretendard-light', line3: ' ' } }],
  [false, { title: { mode: 'fixed', fontFamily: '내 글꼴', fontPreset: 'pretendard-light' } }],
])('a hard font: %s for %j', (isHard, design) => {
  expect(designHasFlaggedFont(design)).toBe(isHard);
});

test('all cuts come in as one of them does', () => {
  const styled = edited(
    sampleProject,
    { type: 'split-segment', clipId, segmentId: 'b', atSourceSeconds: 7, newSegmentId: 'c' },
    { type: 'move-segment', clipId, segmentId: 'c', toIndex: 0 },
    { type: 'set-segment-transition', clipId, segmentId: 'a', transition: 'circle' },
    { type: 'set-segment-transition-style', clipId, segmentId: 'a', length: 'long' },
  );
  const [moved] = styled.clips as [Clip];
  expect(cutBounds(moved).map(({ cut, kind }) => [cut.id, kind])).toEqual([
    ['a', 'moved'],
    ['b', 'joined'],
  ]);
  const [same] = edited(styled, ...everywhereCommands(moved, moved.segments[1]!)).clips as [Clip];
  expect(same.segments.map(({ transitionIn }) => transitionIn)).toEqual([undefined, 'circle', 'circle']);
  expect(same.segments[2]?.transitionLength).toBe('long');
});
