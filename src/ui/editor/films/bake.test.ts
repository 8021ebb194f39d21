import { expect, test } from 'vitest';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { withLanguage, withoutLanguage } from '#editing/translation/ko-languages.ts';
import { exportAiInfo } from '#shared/ai-label.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { createEditor } from '../project/editor-store.ts';
import { createBake, libraryRecord } from './bake.ts';

// Another test in the same process may have registered features, whose steps would run here.
registerFeatures([]);

test.each([
  [true, ['scratch']],
  [false, []],
])('scenes made from scratch (by an AI: %s) reach the label through the record alone', (ai, kinds) => {
  const source = { ...sampleProject.source!, scratch: { template: 'story', ai, scenes: [] } };
  const project: Project = { ...sampleProject, source };
  const { id } = project.clips[0]!;
  const film = { payload: buildPayload(project, id)!, record: libraryRecord(project, id) };
  expect(exportAiInfo(film).kinds).toEqual(kinds);
});

test('a film tells of everything that may ask for a credit, wherever the clip shows it', () => {
  const [clip] = sampleProject.clips;
  const layer = (id: string, path: string) =>
    ({ id, kind: 'image', path, from: 0, to: 1, x: 0, y: 0, w: 0.2 }) as const;
  const recordOf = (emoji: string) => {
    const design = {
      ...clip!.design,
      layers: [layer('a', '/library/photo.jpg'), layer('b', emoji)],
      background: { kind: 'image', path: '/library/wall.jpg', dim: 0 } as const,
      bgm: undefined,
      brand: undefined,
    };
    return libraryRecord({ ...sampleProject, clips: [{ ...clip!, design }] }, clip!.id);
  };
  const moving = '/emoji/anim-512/emoji_u1f600.png';
  expect(recordOf(moving)).toMatchObject({
    emojiCredit: true,
    stockPaths: ['/library/photo.jpg', moving, '/library/wall.jpg'],
  });
  const own = ['/emoji/anim-512/emoji_uqx-heart.png', '/emoji/3d-512/emoji_u1f600.png'];
  expect(own.map((path) => recordOf(path).emojiCredit)).toEqual([undefined, undefined]);
});

test('a post about a translated clip is in the language that its viewers read', () => {
  const translated = edited(
    sampleProject,
    {
      type: 'set-caption-translations',
      clipId: 'clip',
      entries: [{ captionId: 'a-w0', language: 'en', text: 'We came to the sea' }],
    },
    {
      type: 'set-design',
      clipId: 'clip',
      design: { captionBilingual: 'only' },
    },
  );
  const { text, language } = libraryRecord(translated, 'clip');
  expect([text.split('\n')[0], language]).toEqual(['We came to the sea', 'en']);
  expect(withoutLanguage(withLanguage('바다에 왔어요', 'en'))).toBe('바다에 왔어요');
});

test('elements of a clip that isn’t open keep to their scenes when its pauses are cut', async () => {
  const layer = { id: 'text', kind: 'text', text: '끝', from: 9, to: 9.5, x: 0.1, y: 0.1, w: 0.5 } as const;
  const closed = edited(
    sampleProject,
    { type: 'add-layer', clipId: 'clip', layer: layer as never },
    { type: 'set-design', clipId: 'clip', design: { pauseAuto: { overSeconds: 0.4, keepSeconds: 0.1 } } },
  );
  // The sample's words sound during the first half of each second.
  const levels = Array.from({ length: 600 }, (_, step) => (step % 30 < 15 ? 0.7 : 0));
  const bridge = { shorts: { getAudioLevels: async () => ({ step: LEVEL_STEP_SECONDS, levels }) } };
  const bake = createBake(createEditor(), () => bridge as never);
  const { project } = await bake.prepareClipsForBake(closed, ['clip']);
  const [clip] = project.clips;
  const [cut] = clip!.segments.filter(({ sourceStart }) => sourceStart >= 8.5);
  expect(joinedLength(clip!)).toBeLessThan(7);
  expect(clip!.design.layers![0]!.from).toBeCloseTo(
    joinedLength(clip!) - (cut!.sourceEnd - cut!.sourceStart),
    0,
  );
});
