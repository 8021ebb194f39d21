import { afterEach, expect, test, vi } from 'vitest';
import { cleanCutSettings } from '#editing/longform/cut-settings.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { followGraft } from '#ui/editor/lines/dict-graft.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askLongformPlan, lastWish, noteLongCut, skipPlan } from './long-cut-run.ts';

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

test('a cut with other settings or an earlier wish uses the plan that is paid for; a press without any change, or another wish, orders one', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  let ordered = 0;
  const plan = async () => {
    ordered += 1;
    return { ok: true, plan: { title: `계획 ${ordered}`, keep: [{ start: 0, end: 8 }] } };
  };
  let cut: { plan?: { title?: string } } = {};
  const put = async ({ value }: { value: object }) => {
    cut = value;
    return { ok: true };
  };
  vi.stubGlobal('qxDesktop', { shorts: { longform: { plan } }, held: { put, list: async () => ({}) } });
  const [clip] = sampleProject.clips as [Clip];
  const press = async (settings: object, mustInclude = '', clips = [clip]) => {
    const ask = { settings: cleanCutSettings(settings), title: '' };
    await askLongformPlan({ ...sampleProject, id: 'talk', clips }, ask, { target: 'all', mustInclude });
    return cut.plan?.title;
  };
  expect(await press({})).toBe('계획 1');
  // The application ended before the cut was in its project.
  expect(await press({})).toBe('계획 1');
  noteLongCut('talk', [clip.id], cut);
  expect(await press({ tempo: 'fast', fillers: false })).toBe('계획 1');
  noteLongCut('talk', [clip.id], cut);
  // The clip was deleted by mistake.
  expect(await press({ tempo: 'fast', fillers: false }, '', [])).toBe('계획 1');
  expect(await press({ tempo: 'fast', fillers: false })).toBe('계획 2');
  expect(await press({}, '표 읽는 법')).toBe('계획 3');
  noteLongCut('talk', [clip.id], cut);
  // Back to the first wish, whose cut isn't the latest any more.
  expect(await press({ tempo: 'fast', fillers: false })).toBe('계획 2');
});
