import { expect, onTestFinished, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { auth } from '#ui/account/auth-store.ts';
import { chooseNewestSermon, chooseSermon, dropProposals, findStories, newDrama } from './new-drama-flow.ts';
import { runsStore } from './runs-store.ts';

const words = Array.from({ length: 60 }, (_, index) => ({
  index,
  text: '말씀',
  start: index,
  end: index + 1,
}));
const sentences = [{ text: '말씀', start: 0, end: 60, wordStart: 0, wordEnd: 59 }];
const source = { ...sampleProject.source!, durationSeconds: 60 };
const project = { ...sampleProject, source, transcript: { language: 'ko', words, sentences } };
const runs: object[] = [];
const dramaRuns = async () => ({ ok: true, runs });
const FOUND = {
  ok: true,
  orders: ['first'],
  isRepeated: false,
  picks: [{ start: 0, end: 25, title: '돌아온 아들' }],
};
const dramaPick = vi.fn(async () => FOUND);

test('stories that were found are there after a restart, and none is picked by itself when one has a drama', async () => {
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
  });
  const load = async () => ({ ok: true, project, sourceStatus: 'ok' });
  vi.stubGlobal('qxDesktop', { project: { load }, church: { dramaPick, dramaRuns, onDramaProgress() {} } });
  const before = auth.get();
  onTestFinished(() => auth.set(before));
  auth.set({ state: { signedIn: true } as typeof before.state });
  runsStore.set({ runs: null });
  const atStart = newDrama.get();
  const titles = () => newDrama.get().proposals.map(({ title }) => title);

  await chooseSermon(project.id);
  await findStories();
  newDrama.set(atStart);
  await chooseSermon(project.id);
  expect(titles()).toEqual(['돌아온 아들']);
  dropProposals();
  await findStories();
  expect([titles(), dramaPick.mock.calls.length]).toEqual([['돌아온 아들'], 1]);
  // After a restart, the core repeats an answer that the page may have lost.
  dramaPick.mockResolvedValueOnce({ ...FOUND, isRepeated: true });
  dramaPick.mockResolvedValueOnce({ ...FOUND, picks: [{ start: 30, end: 55, title: '잃은 양' }] });
  await findStories();
  expect([titles(), dramaPick.mock.calls.length]).toEqual([['잃은 양', '돌아온 아들'], 3]);

  const pickedAfterRestart = async (status: string) => {
    // The times of the words have become more exact since the drama was begun.
    runs.splice(0, 1, { items: [{ status, projectId: project.id, pieces: [{ start: 30.2, end: 55.1 }] }] });
    runsStore.set({ runs: null });
    newDrama.set(atStart);
    await chooseSermon(project.id);
    return newDrama.get().picked.map((index) => titles()[index]);
  };
  expect(await pickedAfterRestart('paused')).toEqual([]);
  expect(await pickedAfterRestart('failed')).toEqual(['잃은 양']);
});

test('a short film is neither taken for a sermon nor searched for stories', async () => {
  const film = { ...project, source: { ...source, durationSeconds: 14 } };
  const load = async ({ id }: { id: string }) => ({ ok: true, project: id === 'film' ? film : project });
  vi.stubGlobal('qxDesktop', { project: { load }, church: { dramaPick, dramaRuns, onDramaProgress() {} } });
  await chooseNewestSermon(['film', 'sermon']);
  expect(newDrama.get().projectId).toBe('sermon');
  await chooseSermon('film');
  dramaPick.mockClear();
  await findStories();
  expect([newDrama.get().failure, dramaPick.mock.calls]).toEqual(['short-video', []]);
});

test('a sermon that was heard in the background can be searched without opening it', async () => {
  const before = auth.get();
  onTestFinished(() => auth.set(before));
  auth.set({ state: { signedIn: true } as typeof before.state });
  const { transcript, ...unopened } = project;
  const load = async ({ id }: { id: string }) => ({ ok: true, project: { ...unopened, id } });
  const getHeld = async ({ projectId }: { projectId: string }) => (projectId === 'heard' ? transcript : null);
  vi.stubGlobal('qxDesktop', {
    project: { load },
    transcribe: { getHeld },
    shorts: { dictionary: { list: async () => ({ ok: true, entries: [{ from: '말씀', to: '말씀이' }] }) } },
    church: { dramaPick, dramaRuns, onDramaProgress() {} },
  });
  await chooseNewestSermon(['unheard', 'heard']);
  expect(newDrama.get()).toMatchObject({ projectId: 'heard', failure: null });
  dramaPick.mockClear();
  await findStories();
  expect(dramaPick.mock.calls).toMatchObject([[{ projectId: 'heard', sentences: [{ start: 0, end: 60 }] }]]);
  expect(newDrama.get().proposals[0]!.segment.words[0]!.text).toBe('말씀이');
  await chooseSermon('unheard');
  expect(newDrama.get().failure).toBe('no-words');
});
