import { afterEach, expect, test, vi } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { coverBurnedSubtitles } from './cover-subtitles.ts';
import { coversAfter } from './follow-covers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';

const clipId = 'clip';
afterEach(() => vi.unstubAllGlobals());

/** Builds three cuts of two seconds, the last one mirrored, and returns the layers that the cover has added. */
async function cover(findSubtitles: () => Promise<unknown>, taken = 0) {
  vi.stubGlobal('qxDesktop', { shorts: { text: { findSubtitles } } });
  const segments = [0, 3, 6].map((at) => ({ id: `cut${at}`, sourceStart: at, sourceEnd: at + 2 }));
  const others = Array.from(
    { length: taken },
    (_, at): EditCommand => ({
      type: 'add-layer',
      clipId,
      layer: { id: `t${at}`, kind: 'text', text: '가', from: 0, to: 1, x: 0, y: 0 },
    }),
  );
  editor.open(
    edited(
      { ...sampleProject, clips: [] },
      { type: 'add-clip', clipId, title: '', segments },
      { type: 'set-design', clipId, design: { aspect: '16:9', layout: 'original-fit' } },
      { type: 'set-mirror', clipId, segmentId: 'cut6', mirror: true },
      ...others,
    ),
  );
  await coverBurnedSubtitles();
  return editor.get().clip!.design.layers!.slice(taken);
}
const found = async () => ({ ok: true, band: { x: 0.1, y: 0.8, w: 0.5, h: 0.1 } });

test('one cover hides the band in the whole source, wherever cuts show it, and is one undo step', async () => {
  const band = { x: 0.1, y: 0.8, w: 0.5, h: 0.1 };
  const hides = [{ start: 0, ...band }];
  const leave = editor.follow(coversAfter);
  // The mirrored cut shows it further to the right.
  expect(await cover(found)).toMatchObject([{ from: 0, to: 6, x: 0.101, w: 0.798, strength: 3, hides }]);
  editor.dispatch({ type: 'set-mirror', clipId, segmentId: 'cut6', mirror: false });
  expect(editor.get().clip!.design.layers).toMatchObject([{ x: 0.101, w: 0.498, hides }]);
  leave();
  editor.undo();
  editor.undo();
  expect(editor.get().clip!.design.layers ?? []).toEqual([]);
  expect(await cover(() => Promise.reject(new Error('off')))).toMatchObject([{ from: 0, to: 6, y: 0.74 }]);
  expect(editor.get().notice?.text).toBe(ELEMENT_TEXTS.noBand);
});

test('a cover opens only when the user presses for it, since he may be typing when it comes', async () => {
  await cover(found);
  const { picked, notice } = editor.get();
  expect([picked, notice?.text]).toEqual([null, ELEMENT_TEXTS.covered]);
  notice!.action!.onClick();
  expect(editor.get().picked?.kind).toBe('layer');
});
