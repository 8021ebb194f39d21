import { expect, test, vi } from 'vitest';
import type { CapcutAnswer, CapcutProject, CapcutProjects } from '#exports/capcut/requests.ts';
import { capcutLine, createCapcutFlow } from './capcut-flow.ts';

const projects = ['new', 'old'].map((folder) => ({ folder, empty: true }) as CapcutProject);

const exportCapcut = vi.fn<() => Promise<CapcutAnswer>>();

function flowWith(found: Partial<CapcutProjects>, answer?: CapcutAnswer) {
  exportCapcut.mockReset().mockImplementation(async () => answer ?? Promise.reject(new Error('gone')));
  return createCapcutFlow({
    shorts: {
      capcutProjects: async () => ({ root: '/drafts', running: false, projects, ...found }),
      exportCapcut,
      onCapcutProgress: () => () => {},
    },
    payload: async () => ({}),
    isScratchAi: () => false,
    sourceName: () => 'a.mp4',
  });
}

test.each<[Partial<CapcutProjects>, string]>([
  [{ root: null, running: true }, 'no-root'],
  [{ running: true }, 'running'],
  [{ projects: [] }, 'no-empty'],
  [{ projects: [], hint: 'encrypted' }, 'encrypted'],
])('the answer %j blocks the way as %s', async (found, reason) => {
  const flow = flowWith(found);
  await flow.find();
  expect(flow.get().state).toEqual({ kind: 'blocked', reason });
});

test('a closed save dialog leads back to the list, and the pick outlasts a new search', async () => {
  const flow = flowWith({}, { ok: false, way: 'video', canceled: true });
  await flow.find();
  flow.pick('old');
  await flow.find();
  await flow.makeCapcutVideo();
  expect(flow.get().state).toEqual({ kind: 'list', projects, picked: 'old' });
});

test('a film that found the disk full says so, and leads to the film again', async () => {
  const flow = flowWith({}, { ok: false, way: 'video', reason: 'failed', cause: 'space' });
  await flow.makeCapcutVideo();
  expect(flow.get().state).toMatchObject({ line: expect.stringContaining('꽉 찼어요'), next: 'video' });
});

test('a failed call is told in our words, but not to a dialog that was closed', async () => {
  const flow = flowWith({});
  await flow.fillCapcutDraft(projects, 'new');
  expect(capcutLine(flow.get().state)).toContain('잘 안됐어요');
  exportCapcut.mockImplementationOnce(async () => {
    flow.close();
    throw new Error('gone');
  });
  await flow.fillCapcutDraft(projects, 'new');
  expect(flow.get().state.kind).toBe('filling');
});

test('a dialog that closes while its clip is prepared asks for nothing', async () => {
  const flow = flowWith({});
  const making = flow.makeCapcutVideo();
  flow.close();
  await making;
  expect(exportCapcut).not.toHaveBeenCalled();
});

test('what a closed dialog began is still being made, and the next one says so', async () => {
  const first = flowWith({});
  let finish = (_: CapcutAnswer) => {};
  exportCapcut.mockReturnValueOnce(new Promise((done) => (finish = done)));
  const making = first.makeCapcutVideo();
  await vi.waitFor(() => expect(exportCapcut).toHaveBeenCalled());
  first.close();
  const next = flowWith({});
  await next.makeCapcutVideo();
  expect(capcutLine(next.get().state)).toContain('아직 만들고 있어요');
  finish({ ok: false, way: 'video', canceled: true });
  await making;
});
