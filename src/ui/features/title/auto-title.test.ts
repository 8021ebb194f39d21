import { afterEach, expect, test, vi } from 'vitest';
import { geometryFor } from '#geometry/render-geometry.ts';
import { failed } from '#shared/answer.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import type { Layer, Project } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { faceLooks } from '#ui/features/stage/picture/known-faces.ts';
import { placeTitles } from './auto-title.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  faceLooks.set({ looks: [] });
});

test('before a film each title leaves the face that its look would put it on, but for those placed by hand', async () => {
  const project = edited(
    { ...sampleProject, source: { ...sampleProject.source!, width: 1080, height: 1920 } },
    ...['left', 'placed'].flatMap((clipId): EditCommand[] => [
      { type: 'add-clip', clipId, title: '', segments: [{ id: clipId, sourceStart: 0, sourceEnd: 5 }] },
      { type: 'set-title', clipId, title: { line1: '제목' } },
    ]),
    { type: 'set-title', clipId: 'placed', title: { positionPreset: 'title-top-caption-bottom' } },
  );
  const face = { cx: 0.5, cy: 0.2, h: 0.15, aspect: 9 / 16 };
  const analyze = vi.fn(async ({ segments }: { segments: { id: string }[] }) => ({
    ok: true,
    faces: Object.fromEntries(segments.map(({ id }) => [id, { ...face }])),
  }));
  const captions = async ({ textPositionPreset }: RenderPayload) => ({
    textRects: {
      playRes: { x: 1080, y: 1920 },
      title: { x: 200, y: textPositionPreset === 'title-middle-caption-bottom' ? 860 : 300, w: 680, h: 190 },
      captions: [],
    },
  });
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze }, stage: { captions } } });
  const clipIds = project.clips.map(({ id }) => id);
  const moved: EditCommand = {
    type: 'set-auto-title',
    clipId: 'left',
    spot: { positionPreset: 'title-middle-caption-bottom', offsetY: 0, foundIn: 'blur-background 9:16' },
  };
  expect(await placeTitles({ project, clipIds })).toEqual({ measured: [moved] });

  // Above a wide video the title can't cover a face, so nobody waits for a search.
  analyze.mockClear();
  const wide = { ...project, source: { ...project.source!, path: '/wide.mp4', width: 1920, height: 1080 } };
  expect((await placeTitles({ project: wide, clipIds })).measured).toEqual([]);
  expect(analyze).not.toHaveBeenCalled();

  // After a restart the faces are unknown, and the search may be refused.
  faceLooks.set({ looks: [] });
  vi.stubGlobal('qxDesktop', {
    shorts: { faces: { analyze: async () => failed('busy') }, stage: { captions } },
  });
  expect(await placeTitles({ project, clipIds })).toEqual({ measured: [] });

  // The face of a photo is avoided, too.
  const inPhoto = async (asked: Parameters<typeof analyze>[0]) => {
    const { faces } = await analyze(asked);
    return {
      ok: true,
      faces: Object.fromEntries(asked.segments.map(({ id }) => [id, null])),
      inPhotos: faces,
    };
  };
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze: inPhoto }, stage: { captions } } });
  expect(await placeTitles({ project, clipIds })).toEqual({ measured: [moved] });

  // The title isn't moved again, whoever comes to sit behind it, unless it gets another look or frame.
  faceLooks.set({ looks: [] });
  face.cy = 0.5;
  const movesAfter = async (...edits: EditCommand[]) =>
    (await placeTitles({ project: edited(project, ...edits), clipIds })).measured!.length;
  const template = BUILT_IN_TEMPLATES.find(({ design }) => design.layout === 'blur-background')!;
  expect(await movesAfter(moved)).toBe(0);
  expect(await movesAfter(moved, { type: 'apply-template', clipId: 'left', template })).toBe(1);
  expect(await movesAfter(moved, { type: 'set-design', clipId: 'left', design: { aspect: '4:5' } })).toBe(1);

  // While a title is typed, its first letters are clear of the face that the rest would lie on.
  face.cy = 0.2;
  faceLooks.set({ looks: [] });
  const longer: EditCommand = { type: 'set-title', clipId: 'left', title: { line1: '제목이 길어요' } };
  const begun: EditCommand = { ...moved, spot: { foundIn: 'blur-background 9:16' } };
  const moves = [movesAfter(begun), movesAfter(begun, longer), movesAfter(moved, longer)];
  expect(await Promise.all(moves)).toEqual([0, 1, 0]);
});

test.each(['제목', ''])('cards under %j return to their places with their frame', async (line1) => {
  const card = (id: string, y: number) => ({
    ...{ id, from: 0, to: 3, kind: 'motion', template: 'price-tag', theme: 'ink', lines: ['9,900원'] },
    ...{ x: 0.1, y, found: { at: { x: 0.1, y }, wanted: { x: 0.1, y } } },
  });
  const size = { offsetX: 0, offsetY: 0, w: 0.8, h: 0.1 };
  const captions = async ({ aspect }: RenderPayload) => ({
    textRects: {
      playRes: geometryFor(aspect).playRes,
      title: { x: 100, y: aspect === '4:5' ? 650 : 100, w: 800, h: 200 },
      captions: [],
    },
    layerRects: { name: size, price: size },
  });
  const analyze = async () => ({ ok: true, faces: { a: null }, people: null });
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze }, stage: { captions } } });
  const placed = async (project: Project) =>
    edited(project, ...(await placeTitles({ project, clipIds: ['shop'] })).measured!);
  const framed = (project: Project, aspect: '4:5' | '1:1') =>
    placed(edited(project, { type: 'set-design', clipId: 'shop', design: { aspect } }));
  const begun = edited(
    { ...sampleProject, source: { ...sampleProject.source!, width: 1920, height: 1080 } },
    { type: 'add-clip', clipId: 'shop', title: '', segments: [{ id: 'a', sourceStart: 0, sourceEnd: 5 }] },
    ...(line1 ? [{ type: 'set-title', clipId: 'shop', title: { line1 } } as const] : []),
    ...[card('name', 0.5), card('price', 0.56)].map(
      (layer): EditCommand => ({ type: 'add-layer', clipId: 'shop', layer: layer as Layer }),
    ),
  );
  const cardsIn = ({ clips }: Project) =>
    clips.find(({ id }) => id === 'shop')!.design.layers!.map(({ y }) => y);
  const first = await framed(begun, '1:1');
  const other = await framed(first, '4:5');
  expect(cardsIn(other)).not.toEqual(cardsIn(first));
  expect(cardsIn(await framed(other, '1:1'))).toEqual(cardsIn(first));
});

test('a card that was added to a clip from elsewhere leaves the face that it lies on', async () => {
  const at = { x: 0.1, y: 0.42 };
  const card = {
    id: 'card',
    from: 0,
    to: 3,
    kind: 'text',
    text: '9,900원',
    ...at,
    found: { at, wanted: at },
  };
  const project = edited(sampleProject, { type: 'add-layer', clipId: 'clip', layer: card as Layer });
  const face = { cx: 0.5, cy: 0.4, h: 0.3, aspect: 16 / 9 };
  const analyze = async () => ({ ok: true, faces: { a: face, b: face }, people: null });
  const captions = async () => ({ layerRects: { card: { offsetX: 0, offsetY: 0, w: 0.8, h: 0.08 } } });
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze }, stage: { captions } } });
  editor.open(project);
  const { measured } = await placeTitles({ project, clipIds: ['clip'] });
  expect(measured).toMatchObject([{ type: 'settle-layer', patch: { y: expect.closeTo(0.535, 2) } }]);
});
