import { afterEach, expect, test, vi } from 'vitest';
import { cleanCutSettings } from '#editing/longform/cut-settings.ts';
import type { HeldLongform } from '#editing/longform/long-cut.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { followGraft } from '#ui/editor/lines/dict-graft.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import { askLongformPlan, lastWish, skipPlan } from './long-cut-run.ts';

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

test('the form shows the wish again for which a plan was being made when the application ended', () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  const plan = () => new Promise(() => {});
  vi.stubGlobal('qxDesktop', { shorts: { longform: { plan } } });
  const wish = { target: '5-10', mustInclude: '표 읽는 법' } as const;
  void askLongformPlan(sampleProject, { settings: cleanCutSettings(null), title: '' }, wish);
  expect(lastWish(sampleProject.id)).toEqual(wish);
});

test('a plan that couldn’t be kept is given again; whoever has got it gets another, also after a restart', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  let ordered = 0;
  const { ask, reload, orders } = paidRequest('/api/longform-plan', async () => {
    ordered += 1;
    return { ok: true, plan: { title: `계획 ${ordered}`, keep: [{ start: 0, end: 8 }] } };
  });
  const put = vi.fn(async (_: { value: HeldLongform }) => ({ ok: put.mock.calls.length > 1 }));
  // The server doesn't learn how the cut is made.
  const plan = ({ held: _, ...request }: { held: object }) => ask(request);
  vi.stubGlobal('qxDesktop', { shorts: { longform: { plan } }, held: { put }, orders });
  const press = async () => {
    const wish = { target: 'all', mustInclude: '' } as const;
    await askLongformPlan(
      { ...sampleProject, id: 'talk' },
      { settings: cleanCutSettings({}), title: '' },
      wish,
    );
    return put.mock.lastCall![0].value.plan!.title;
  };
  expect([await press(), await press()]).toEqual(['계획 1', '계획 1']);
  reload();
  expect([await press(), await press()]).toEqual(['계획 2', '계획 3']);
});
