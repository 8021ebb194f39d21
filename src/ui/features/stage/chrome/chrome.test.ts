import { expect, test } from 'vitest';
import { SCRATCH_TEMPLATES } from '#editing/scratch/ko-templates.ts';
import { projectFromRun } from '#editing/scratch/made/made-project.ts';
import { planOf } from '#editing/scratch/testing.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import type { Design } from '#shared/project/project-types.ts';
import type { ScratchBuild } from '#shared/scratch/bake.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { getCaptionStyleOptions } from '#subtitles/style/caption-style.ts';
import { middleEllipsis } from '../view/ko-view.ts';
import { COVERED, wrapChromeText } from './chrome-layouts.ts';
import { readStageGuides } from './guide-prefs.ts';

test.each([
  ['  \n ', 2, []],
  ['가나다라 마바사', 2, ['가나다라', '마바사']],
  ['가나다라 마바사아 자차카타 파하', 2, ['가나다라', '마바사아…']],
  ['가나다라마바사아자차', 1, ['가나다라…']],
  ['가 나다라마바사아', 2, ['가 나다라마', '바사아']],
])('the caption %j in %i lines', (text, most, lines) => {
  expect(wrapChromeText(text, 1, 4.8, most)).toEqual(lines);
});

test('stored guides are taken whole or not at all', () => {
  const read = (text: string) => {
    localStorage.setItem('stage-guides', text);
    return readStageGuides();
  };
  const chosen = { deadzone: true, grid: true, platform: 'tiktok' };
  expect(read(JSON.stringify(chosen))).toEqual(chosen);
  for (const text of [
    '{',
    '[]',
    JSON.stringify({ ...chosen, platform: 'other' }),
    JSON.stringify({ ...chosen, grid: 1 }),
  ])
    expect(read(text)).toEqual(read('null'));
});

test('a long name loses its middle, and no half of a letter', () => {
  expect(middleEllipsis('abcdefghijklmnopqrstu')).toBe('abcdefghi…lmnopqrstu');
  expect(middleEllipsis('🌊'.repeat(21))).toBe(`${'🌊'.repeat(4)}…${'🌊'.repeat(5)}`);
});

const clipId = 'clip';
/** How far captions stand inside the part of the frame that no platform covers, in pixels. */
function roomOfCaptions(project = sampleProject, id = clipId): number {
  const payload = buildPayload(project, id)!;
  const { alignment, marginV, outline, fontSize } = getCaptionStyleOptions(payload.layout, payload);
  const covered = 1920 * (alignment === 8 ? COVERED.none.top : COVERED.none.bottom);
  return marginV - outline + (payload.captionLineMode === 'one' ? fontSize : 0) - covered;
}

test('captions that nobody moved keep clear of the texts of every platform', () => {
  expect(roomOfCaptions()).toBeGreaterThanOrEqual(0);
  for (const template of BUILT_IN_TEMPLATES) {
    const project = edited(sampleProject, { type: 'apply-template', clipId, template });
    expect.soft(roomOfCaptions(project), template.name).toBeGreaterThanOrEqual(0);
  }
  for (const { id } of SCRATCH_TEMPLATES) {
    const reel = { scenes: [{ start: 0, end: 4, voiceAt: 0 }], duration: 4 };
    const file = { path: '/reel.mp4', name: 'reel.mp4', playbackUrl: '', mediaInfo: null };
    const told = { fingerprint: 'f', voiceSeconds: [4], kinds: ['photo'], words: [null] };
    const build = { file, reel, ...told } as unknown as ScratchBuild;
    const run = {
      plan: planOf(1, id),
      picks: [] as never[],
      language: 'ko',
      credits: [] as never[],
      build,
    } as const;
    expect.soft(roomOfCaptions(projectFromRun(run, 'p', ''), 'p-clip'), id).toBeGreaterThanOrEqual(0);
  }
});

test.each<[string, Design, (number | undefined)[]]>([
  ['that nobody moved', {}, [-48, undefined, -48, undefined, -48]],
  ['that the user moved', { captionOffsetY: -10 }, [-10, -10, -10, -10, -10]],
  ['of an older clip, which follow its next look', { captionOffsetY: 0 }, [0, 0, -48, undefined, -48]],
])('captions %s have a fitting place in each layout and format', (_, design, offsets) => {
  const looks: Design[] = [
    design,
    { layout: 'original-fit' },
    { layout: 'top-gradient' },
    { aspect: '16:9' },
    { aspect: '9:16' },
  ];
  let project = sampleProject;
  const found = looks.map((look) => {
    project = edited(project, { type: 'set-design', clipId, design: look });
    return project.clips[0]!.design.captionOffsetY;
  });
  expect(found).toEqual(offsets);
});

test('captions of one row stay where the user has put them when their frame becomes wide', () => {
  const design: Design = { layout: 'top-gradient', captionLineMode: 'one', captionOffsetY: -40 };
  const stored = { ...sampleProject, clips: [{ ...sampleProject.clips[0]!, design }] };
  const project = edited(stored, { type: 'set-design', clipId, design: { aspect: '16:9' } });
  expect(project.clips[0]!.design.captionOffsetY).toBe(-40);
});

test('a title under the video has a fitting place in each format, unless the user moved it', () => {
  const template = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-below')!;
  const offsets = (offsetY?: number) => {
    let project = edited(sampleProject, { type: 'apply-template', clipId, template });
    if (offsetY !== undefined) project = edited(project, { type: 'set-title', clipId, title: { offsetY } });
    return (['9:16', '1:1', '4:5', '9:16'] as const).map((aspect) => {
      project = edited(project, { type: 'set-design', clipId, design: { aspect } });
      return project.clips[0]!.design.title?.offsetY;
    });
  };
  expect([offsets(), offsets(-30)]).toEqual([
    [-43, -27, -27, -43],
    [-30, -30, -30, -30],
  ]);
});

test('captions that make room for an automatically placed title keep clear at the top, too', () => {
  const segments = [{ id: 'cut', sourceStart: 0, sourceEnd: 5 }];
  const project = edited(
    sampleProject,
    { type: 'add-clip', clipId: 'new', title: '', segments },
    { type: 'set-title', clipId: 'new', title: { line1: '제목' } },
    { type: 'set-auto-title', clipId: 'new', spot: { positionPreset: 'title-bottom-caption-top' } },
  );
  expect(roomOfCaptions(project, 'new')).toBeGreaterThanOrEqual(0);
});
