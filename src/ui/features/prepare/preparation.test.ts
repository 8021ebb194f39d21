import { expect, onTestFinished, test, vi } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import type { TranscribeModelState, TranscribeState } from '#transcribe/types.ts';
import { auth } from '#ui/account/auth-store.ts';
import { createPreparation, preparationOf } from './preparation.ts';

const project = { id: 'one', name: '강의', source: { path: '/a.mp4', durationSeconds: 60 } } as Project;
const transcript = { language: 'ko', words: [], sentences: [] };

function setUp() {
  const model: TranscribeModelState = {
    id: 'm',
    status: 'missing',
    progress: null,
    deviceSupported: true,
    sizeBytes: 1000,
  };
  const listeners = new Set<(state: TranscribeState) => void>();
  const push = (change: Partial<TranscribeModelState>, job: TranscribeState['job'] = null) => {
    Object.assign(model, change);
    for (const listener of [...listeners]) listener({ model: { ...model }, job });
  };
  const transcribe = {
    getState: vi.fn(async () => ({ model: { ...model }, job: null })),
    downloadModel: vi.fn(async (): Promise<unknown> => ({ ok: true, path: '' })),
    cancelDownload: vi.fn(async () => true),
    start: vi.fn(async (_: object): Promise<unknown> => ({ ok: true, transcript })),
    cancel: vi.fn(async (_: object) => true),
    onState: (listener: (state: TranscribeState) => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  return { model, push, transcribe, bridge: { transcribe } as never, listeners };
}

test('the speech model comes first, with its size and the time left, then the speech is heard', async () => {
  const { push, transcribe, bridge, listeners } = setUp();
  const now = vi.spyOn(Date, 'now').mockReturnValue(0);
  const preparation = createPreparation(bridge, project);
  let arrive = () => {};
  transcribe.downloadModel.mockImplementationOnce(
    () =>
      new Promise((done) => {
        arrive = () => done({ ok: true });
      }),
  );
  const done = preparation.start({ entries: [{ from: '테살린', to: 'Tessaline' }] });
  await vi.waitFor(() => expect(preparation.get().step).toBe('model'));
  push({ status: 'downloading', progress: { receivedBytes: 200, totalBytes: 1000 } });
  expect(preparation.get()).toMatchObject({ model: { done: 200, of: 1000 }, endsAt: null });
  now.mockReturnValue(2000);
  push({ progress: { receivedBytes: 400, totalBytes: 1000 } });
  expect(preparation.get().endsAt).toBe(8000);
  now.mockRestore();
  expect(transcribe.start).not.toHaveBeenCalled();
  arrive();
  await done;
  expect(transcribe.start).toHaveBeenCalledWith(
    expect.objectContaining({ videoPath: '/a.mp4', projectId: 'one', prompt: 'Tessaline' }),
  );
  expect(preparation.get()).toMatchObject({ step: 'done', transcript });
  expect(listeners.size).toBe(0);
});

test('a signed-in user gets the model only after keeping the speech from the server', async () => {
  const { transcribe, bridge } = setUp();
  // The sign-in is read again afterwards, also from a bridge that another test has left.
  vi.stubGlobal('qxDesktop', undefined);
  auth.set({ state: { signedIn: true } as never });
  onTestFinished(() => auth.set({ state: null }));
  const preparation = createPreparation(bridge, project);
  await preparation.start();
  expect(transcribe.downloadModel).not.toHaveBeenCalled();

  transcribe.start.mockResolvedValueOnce({ ok: false, reason: 'model-not-ready', code: 'failed' });
  await preparation.start();
  expect(transcribe.downloadModel).toHaveBeenCalledOnce();
  expect(transcribe.start).toHaveBeenLastCalledWith(expect.objectContaining({ provider: 'whisper' }));
  expect(preparation.get().step).toBe('done');
});

test('failures tell what failed, and a machine without enough memory downloads nothing', async () => {
  const { model, transcribe, bridge } = setUp();
  const preparation = createPreparation(bridge, project);
  transcribe.downloadModel.mockResolvedValueOnce({ ok: false, reason: 'insufficient-disk', code: 'space' });
  await preparation.start();
  expect(preparation.get()).toMatchObject({ step: 'failed', failure: { of: 'model', code: 'space' } });
  model.deviceSupported = false;
  await preparation.start();
  expect(preparation.get().failure).toEqual({ of: 'model', code: 'memory' });
  expect(transcribe.downloadModel).toHaveBeenCalledTimes(1);
  model.status = 'ready';
  transcribe.start.mockRejectedValueOnce(new Error('the core is gone'));
  await preparation.start();
  expect(preparation.get().failure).toEqual({ of: 'speech', code: 'failed' });
});

test('a second project waits for the same model, and stopping one leaves it to the other', async () => {
  const { push, transcribe, bridge } = setUp();
  const [one, two] = ['one', 'two'].map((id) => preparationOf(bridge, { ...project, id }));
  expect(preparationOf(bridge, project)).toBe(one);
  transcribe.downloadModel
    .mockImplementationOnce(() => new Promise(() => {}))
    .mockResolvedValueOnce({ ok: false, reason: 'busy' });
  void one!.start();
  await vi.waitFor(() => expect(transcribe.downloadModel).toHaveBeenCalledTimes(1));
  const done = two!.start();
  await vi.waitFor(() => expect(transcribe.downloadModel).toHaveBeenCalledTimes(2));
  await one!.stop();
  expect(transcribe.cancelDownload).not.toHaveBeenCalled();
  await vi.waitFor(() => {
    push({ status: 'ready' });
    expect(two!.get().step).toBe('done');
  });
  await done;
  expect(one!.get().step).toBe('stopped');
  expect(transcribe.start).toHaveBeenCalledTimes(1);
});

test('only a part that lies in the file is heard as a part', async () => {
  const { model, transcribe, bridge } = setUp();
  model.status = 'ready';
  const section = { from: 30, to: 90 };
  for (const [more, heard] of [
    [{ section }, undefined],
    [{ section, sectionInFile: true as const }, section],
  ] as const) {
    await createPreparation(bridge, { ...project, source: { ...project.source!, ...more } }).start();
    expect(transcribe.start).toHaveBeenLastCalledWith(expect.objectContaining({ section: heard }));
  }
});

test('a late answer of what was stopped changes nothing', async () => {
  const { model, transcribe, bridge } = setUp();
  model.status = 'ready';
  const preparation = createPreparation(bridge, project);
  let answer = (_: unknown) => {};
  transcribe.start.mockImplementationOnce(
    () =>
      new Promise((done) => {
        answer = done;
      }),
  );
  const first = preparation.start();
  await vi.waitFor(() => expect(transcribe.start).toHaveBeenCalled());
  await preparation.stop();
  expect(transcribe.cancel).toHaveBeenCalledWith({ projectId: 'one' });
  answer({ ok: true, transcript });
  await first;
  expect(preparation.get()).toMatchObject({ step: 'stopped', transcript: null });
});

test('a video without sound needs no speech model', async () => {
  const { transcribe, bridge } = setUp();
  const preparation = createPreparation(bridge, { ...project, source: { ...project.source!, silent: true } });
  await preparation.start();
  expect(preparation.get().failure).toEqual({ of: 'speech', code: 'file' });
  expect(transcribe.downloadModel).not.toHaveBeenCalled();
});
