// @vitest-environment jsdom
import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cleanCutSettings } from '#editing/longform/cut-settings.ts';
import { type HeldLongform, heldLongformCommands } from '#editing/longform/long-cut.ts';
import { idsFrom } from '#shared/ids.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { PickedClips } from '#ui/features/pick/pick.ts';
import { askLongformPlan, useLongCut } from './long-cut-run.ts';

const take = ({ commands }: PickedClips) => editor.dispatchAll(commands);
function Screen() {
  useLongCut(sampleProject, take);
  return null;
}

test('a plan that comes after the cut was made without it becomes one more cut, and only one', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.spyOn(pauses, 'wordsPlaced').mockResolvedValue(undefined as never);
  const plan = vi.fn(async (_: { held: HeldLongform }) => ({ ok: false, reason: 'late' }));
  const shorts = { longform: { plan, supported: async () => true } };
  vi.stubGlobal('qxDesktop', { shorts });
  editor.open({ ...sampleProject, clips: [] });
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(createElement(Screen)));
  onTestFinished(async () => {
    await act(async () => root.unmount());
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
    editor.close();
  });
  const ask = { settings: cleanCutSettings(null), title: '' };
  await act(() => askLongformPlan(editor.get().project, ask, { target: 'all', mustInclude: '' }));
  const late = { ...plan.mock.lastCall![0].held, plan: { keep: [{ start: 0, end: 4 }] } };
  for (const count of [2, 2]) {
    editor.dispatchAll(heldLongformCommands(editor.get().project, late, idsFrom('order'), '')!);
    expect(editor.get().project.clips).toHaveLength(count);
  }
});
