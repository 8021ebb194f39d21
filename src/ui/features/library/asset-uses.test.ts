/*
 * Checks the way from added files to layers and messages: planning against a project, a whole drop
 * through a stubbed desktop bridge, the place of a new picture and the notice after an add. The
 * planning cases use an editor of their own, while the drop case opens the shared one, because
 * `dropFilesOnEditor` reads and changes that. Korean texts are compared literally, so changed
 * wording or a changed order of the parts fails here.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { LibraryAddResult } from '#media/library/types.ts';
import { type Layer, MAX_LAYERS } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { createEditor, editor as openEditor } from '#ui/editor/project/editor-store.ts';
import { assetUseCommands } from './asset-uses.ts';
import { dropFilesOnEditor, dropSummary, planDrop } from './file-drop.ts';
import { libraryAddNotice } from './ko-library.ts';

// The drop case replaces the global `qxDesktop`, which would otherwise stay replaced for the cases
// after it.
afterEach(() => vi.unstubAllGlobals());

const clipId = sampleProject.clips[0]!.id;
const text = (id: string): Layer => ({
  id,
  kind: 'text',
  text: '글',
  from: 0,
  to: 1,
  x: 0,
  y: 0,
});
/**
 * The path follows from the name alone, so files in one list need different names to stay
 * distinct.
 */
const file = (kind: 'layers' | 'music' | 'fonts', name: string) => ({
  kind,
  name,
  file: name,
  path: `/library/${name}`,
});

// The five files below are counted once each. On the picture that gives 2 placed, 1 as background
// music, 1 font and 1 stored, because the second track finds the music place taken. With room for
// one more layer, the second picture joins that track, hence 2 stored and a reason at the end.
test.each([
  ['beside the picture', null, 0, false, '넣었어요 · 글꼴 1개 · 보관함에 4개'],
  ['on it', { x: 1, y: 0.5 }, 0, false, '넣었어요 · 화면에 2개 · 배경음 · 글꼴 1개 · 보관함에 1개'],
  [
    'on an almost full clip',
    { x: 0, y: 0 },
    MAX_LAYERS - 1,
    false,
    /화면에 1개 .* 보관함에 2개 · 요소는 한 클립에/,
  ],
  ['on locked layers', { x: 0, y: 0 }, 0, true, /^넣었어요 · 배경음 · 글꼴 1개 · 보관함에 3개 · .*잠/],
])('files dropped %s', (_, point, layerCount, layersLocked, summary) => {
  const editor = createEditor();
  // Text layers use up room without being counted as pictures further down.
  const layers = Array.from({ length: layerCount }, (_each, index) => text(`t${index}`));
  editor.open(edited(sampleProject, { type: 'set-design', clipId, design: { layers } }));
  editor.lock({ layersLocked });
  const added = [
    file('layers', 'a.png'),
    file('layers', 'b.png'),
    file('music', 'a.mp3'),
    file('music', 'b.mp3'),
    file('fonts', 'a.ttf'),
  ];
  const plan = planDrop(added, editor.get(), { clipId, at: 0, point });
  expect(dropSummary(plan, { added, failed: [] }, false)).toMatch(summary);
  editor.dispatchAll(plan.commands);
  const pictures = editor.get().clip!.design.layers?.filter((layer) => layer.kind === 'image') ?? [];
  // A drop at x 1 would put half of the picture outside the frame, so this also checks that the
  // place was clamped. The number has to agree with what the summary claimed.
  expect(pictures.filter(({ x, w }) => x >= 0 && x + w <= 1)).toHaveLength(plan.counts.placed);
});

test.each([
  ['rests between two frames', () => {}, 1.457],
  ['has moved on meanwhile', () => playhead.seek(0.3), 0.3],
])('a dropped picture is shown unless the playhead %s', async (_, meanwhile, seconds) => {
  const added = [file('layers', 'a.png')];
  const addPaths = async () => {
    // Runs after the drop has noted its start time and before the layer is planned, which is when
    // a user could move the playhead.
    meanwhile();
    return { added, failed: [] };
  };
  // `onProgress` has to return a function because the drop calls it to stop listening. `listAll`
  // is needed because the library is read again after the add.
  const assets = { addPaths, onProgress: () => () => {}, listAll: async () => [] };
  vi.stubGlobal('qxDesktop', { shorts: { getPathForFile: async () => '/a.png', assets } });
  openEditor.open(sampleProject);
  playhead.settle(4, 1.007);
  await dropFilesOnEditor([new File([], 'a.png')], { x: 0.5, y: 0.5 });
  // The layer starts at 1.007 in both cases, even after the seek to 0.3: the start is taken at the
  // drop, not when copying has ended.
  expect(openEditor.get().clip!.design.layers).toMatchObject([{ from: 1.007 }]);
  expect(playhead.get().seconds).toBeCloseTo(seconds);
});

// Without a drop point the default place counts, here x 0.6 and y 0.14. The band starts at y 0.5,
// so the picture has to move down; the corner ends at x 0.25, so it has to move left while y
// stays.
test.each([
  ['the whole frame', { x: 0, y: 0, w: 1, h: 1 }, { x: 0.6, y: 0.14 }],
  ['a band lower down', { x: 0, y: 0.5, w: 1, h: 0.25 }, { x: 0.6, y: 0.5294 }],
  ['the left corner', { x: 0, y: 0, w: 0.25, h: 0.25 }, { x: 0, y: 0.14 }],
])('a picture lands in sight when the stage shows %s', (_, view, place) => {
  const clip = sampleProject.clips[0]!;
  expect(assetUseCommands('layer', file('layers', 'a.png'), { clip, at: 0, view })).toMatchObject([
    { layer: place },
  ]);
});

const heic = { name: 'a.heic', reason: 'needs-mac' };
// The rows cover success, partial success, failure and an empty result. The last one gives null,
// so that there is nothing to announce.
test.each<[LibraryAddResult, string | null]>([
  [{ added: [{ ...file('layers', 'a.png'), firstFrame: true }], failed: [] }, '1개 넣었어요 · 첫 장만'],
  [
    { added: [file('music', 'a.mp3')], failed: [heic] },
    '1개 넣음 · 1개 못 넣음 — HEIC 사진은 JPEG로 저장해서 넣어 주세요',
  ],
  [{ added: [], failed: [heic] }, '넣지 못했어요 — HEIC 사진은 JPEG로 저장해서 넣어 주세요'],
  [{ added: [], failed: [] }, null],
])('the notice after an add', (result, notice) => {
  expect(libraryAddNotice(result)).toBe(notice);
});
