import { afterEach, expect, test, vi } from 'vitest';
import type { Template } from '#shared/project/looks/templates.ts';
import type { Layer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import type { ReferenceAnswer } from '#templates/requests.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { applyTemplateById, toggleDirection } from './apply-template.ts';
import { nameHash } from './cards/name-hash.ts';
import { categories, categoryMenuItems, onCategoryPick, submitCategoryName } from './page/categories.ts';
import { createTemplateLinkReader } from './reader/link-reader.ts';
import { offersDirection } from './template-parts.ts';

const pin: Layer = { id: 'pin', kind: 'text', text: '구독', from: 0, to: 1, x: 0, y: 0 };
const template: Template = {
  id: 'mine',
  name: '내 것',
  builtIn: false,
  pinnedLayers: [pin],
  design: {
    layout: 'square-title',
    captionColor: 'green',
    captionFontFamily: 'Gone',
    title: { mode: 'fixed', line1Color: 'cyan', fontFamily: 'Here' },
    background: { kind: 'image', path: '/gone.png', dim: 0 },
    intro: { videoPath: '/here.mp4' },
  },
};
const designs = () => editor.get().project.clips.map(({ design }) => design);
const notice = () => editor.get().notice?.text;

function open() {
  const touch = vi.fn(async () => {});
  const shorts = {
    templates: { list: async () => ({ ok: true, templates: [template] }), touch },
    keep: { get: async () => ({ ok: false }) },
    assets: { listAll: async () => [{ path: '/here.mp4' }] },
    backgrounds: { list: async () => ({ backgrounds: [] }) },
    stickers: { list: async () => ({ stickers: [], emoji: [] }) },
    fonts: { list: async () => [{ family: 'Here' }] },
    listBgmTracks: async () => [],
  };
  vi.stubGlobal('qxDesktop', { shorts });
  editor.open(
    edited(
      sampleProject,
      { type: 'set-design', clipId: 'clip', design: { captionBold: true } },
      { type: 'duplicate-clip', clipId: 'clip', newClipId: 'second', title: '둘째' },
    ),
  );
  return touch;
}
afterEach(() => vi.unstubAllGlobals());

test('a template goes on all clips as one step, without what is gone, and at first only with its look', async () => {
  const touch = open();
  await applyTemplateById('mine', { allClips: true });
  for (const design of designs()) {
    expect(design).toMatchObject({ captionColor: 'green', title: { fontFamily: 'Here' } });
    for (const key of ['captionFontFamily', 'background', 'intro', 'layers'])
      expect(design).not.toHaveProperty(key);
  }
  expect([editor.get().history.past.length, touch.mock.calls.length]).toEqual([1, 1]);
  expect(notice()).toContain('뺀 것: 글꼴, 배경 이미지');
  editor.dispatch({ type: 'rename-clip', clipId: 'clip', title: '다른 이름' });
  expect(notice()).toBeUndefined();

  toggleDirection('mine');
  await applyTemplateById('mine');
  expect(designs().map(({ intro, layers }) => [intro?.videoPath, layers?.length])).toEqual([
    ['/here.mp4', 1],
    [undefined, undefined],
  ]);
  await applyTemplateById('removed');
  expect(notice()).toContain('이제 없어요');
});

test.each([
  [{ speed: 1.2 }, true],
  [{ speed: 1, silenceTrimMode: 'off', outro: { enabled: false } }, false],
] as const)('whether a template with %j can bring more than its look', (design, isOffered) => {
  expect(offersDirection({ ...template, pinnedLayers: undefined, design })).toBe(isOffered);
});

test('one part leaves the rest of the clip as it is', async () => {
  open();
  const [before] = designs();
  await applyTemplateById('mine', { part: 'title' });
  expect([designs()[0], notice()]).toEqual([
    { ...before, title: template.design.title },
    expect.not.stringContaining('뺀 것'),
  ]);

  const part = { zoom: 1 };
  const dualFrame = { split: 0.5, top: part, bottom: part };
  editor.dispatch({ type: 'set-design', clipId: 'clip', design: { dualFrame, captionOffsetY: 12 } });
  editor.dispatch({ type: 'set-title', clipId: 'clip', title: { line1: '바다', offsetY: 20 } });
  await applyTemplateById('mine', { part: 'frame' });
  expect(designs()[0]).toMatchObject({ dualFrame, captionOffsetY: 12, title: { offsetY: 20 } });
});

test('what is read waits for the screen that asked, unless another one is entered first', async () => {
  const reader = createTemplateLinkReader();
  const [asker, other] = [vi.fn(), vi.fn()];
  const readWhileAway = async () => {
    const read = vi.fn(
      async (): Promise<ReferenceAnswer> => ({ ok: true, template, notes: [], preview: '' }),
    );
    const leave = reader.enter('asker', asker);
    const running = Promise.all([reader.start(read, '', 'look'), reader.start(read)]);
    leave();
    reader.enter('other', other);
    await running;
    expect([read.mock.calls.length, reader.phase().kind]).toEqual([1, 'idle']);
  };
  await readWhileAway();
  reader.enter('asker', asker);
  expect([asker.mock.calls, reader.phase().kind]).toEqual([[[template, 'look']], 'done']);
  await readWhileAway();
  reader.enter('third', other);
  reader.enter('asker', asker);
  expect([asker.mock.calls.length, other.mock.calls.length]).toEqual([1, 0]);
});

test('categories keep their templates and the filter through a rename, and let them go when removed', () => {
  for (const name of [...'ABCDEFG', ' ', 'a']) submitCategoryName(name);
  onCategoryPick('mine', 'cat:G', []);
  const menu = categoryMenuItems(categories.get(), 'mine').map(({ id, checked }) =>
    checked ? `[${id}]` : id,
  );
  expect(menu.join(' ')).toBe('cat:A cat:B cat:C cat:D [cat:G] cat-more cat-rename cat-remove');
  onCategoryPick('mine', 'cat-rename', []);
  submitCategoryName('여행');
  expect(categories.get()).toMatchObject({ filter: '여행', of: new Map([['mine', '여행']]), naming: null });
  onCategoryPick('mine', 'cat-remove', ['mine']);
  expect(categories.get()).toMatchObject({ filter: null, of: new Map(), names: [...'ABCDEF'] });
});

test('the fingerprint of a text', () => {
  expect(['abc', ''].map(nameHash)).toEqual(['3.7f9bbh.y0biex', '0.7h0j2b.k4n83c']);
});
