import { afterEach, expect, test, vi } from 'vitest';
import { cleanCutSettings } from '#editing/longform/cut-settings.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { followGraft } from '#ui/editor/lines/dict-graft.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askLongformPlan, skipPlan } from './long-cut-run.ts';

afterEach(() => {
  editor.close();
  vi.unstubAllGlobals();
});

test('a plan that is skipped while the second hearing is awaited is never asked for', async () => {
  const { id: projectId } = sampleProject;
  const plan = vi.fn(async () => ({ ok: false }));
  vi.stubGlobal('qxDesktop', {
    transcribe: {
      onGraft: () => () => {},
      onDictProgress: (hear: (progress: object) => void) => {
        queueMicrotask(() => hear({ projectId, etaMs: 5000 }));
        return () => {};
      },
    },
    shorts: { longform: { plan, cancel: async () => {} } },
  });
  editor.open(sampleProject);
  followGraft([]);
  await Promise.resolve();
  const making = askLongformPlan(
    sampleProject,
    { settings: cleanCutSettings(null), title: '' },
    { target: 'all', mustInclude: '' },
  );
  skipPlan(projectId);
  await making;
  expect(plan).not.toHaveBeenCalled();
});
