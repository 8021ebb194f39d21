import { expect, test, vi } from 'vitest';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { failureDetail } from '#shared/failure-detail.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { go } from '#ui/places/place.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { createEditor } from '../project/editor-store.ts';
import { timingByHand } from '../timing/testing/timing-by-hand.ts';
import { createMakeJobs, type MakeJobsOptions, secondsLeft } from './make-jobs.ts';

type Bridge = NonNullable<ReturnType<MakeJobsOptions['bridge']>>;

function open() {
  const editor = createEditor();
  editor.open(sampleProject);
  const renders: { done: (path: string) => void; fail: (text: string) => void }[] = [];
  const shorts = {
    pickSavePath: vi.fn(async (): Promise<unknown> => ({ canceled: false, ticket: 'ticket', name: 'a.mp4' })),
    renderShort: vi.fn(
      (..._: unknown[]) =>
        new Promise((done, fail) => {
          renders.push({
            done: (outputPath) =>
              done({ canceled: false, outputPath, outputUrl: `qx-media://${outputPath}` }),
            fail: (text) => fail(new Error(text)),
          });
        }),
    ),
    renderPreview: async () => ({ previewUrl: 'preview' }),
    quickSavePlace: vi.fn(async (): Promise<unknown> => ({ ready: false, folder: '' })),
    quickSaveHold: vi.fn(async () => ({ ok: true })),
    moveOutput: vi.fn(async (): Promise<unknown> => ({ ok: false, reason: 'failed' })),
    onRenderProgress: () => () => {},
    getAudioLevels: async () => ({
      step: LEVEL_STEP_SECONDS,
      // Each word of the sample sounds during the first half of its second.
      levels: Array.from({ length: 600 }, (_, step) => (step % 30 < 15 ? 0.7 : 0)),
    }),
    diag: { report: vi.fn(async () => ({ ok: true })) },
  };
  const project = {
    load: async () => ({ ok: true, project: sampleProject, sourceStatus: 'ok' }),
    save: vi.fn(async (_: unknown) => ({ ok: true })),
  };
  const bridge = { shorts, project } as unknown as Bridge;
  const timing = timingByHand();
  const jobs = createMakeJobs({ editor, bridge: () => bridge, timing });
  return { editor, jobs, timing, shorts, project, renders };
}

test('the place is asked at the press; the film is made from the clip as it is then', async () => {
  const { editor, jobs, shorts, renders } = open();
  const [film, again] = [jobs.exportOneClip(), jobs.exportOneClip()];
  expect(await again).toBeNull();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  expect(shorts.pickSavePath).toHaveBeenCalledOnce();
  expect(shorts.renderShort.mock.calls[0]).toMatchObject([
    { videoPath: '/sea.mp4', candidate: { id: 'clip' } },
    { saveTicket: 'ticket', projectId: 'project' },
  ]);
  renders[0]!.done('/out/a.mp4');
  expect(await film).toMatchObject({ filePath: '/out/a.mp4' });
  expect(editor.get().clip?.exportedAt).toBeTruthy();
  expect(jobs.get()).toMatchObject({ running: null, finished: { filePath: '/out/a.mp4' } });

  shorts.pickSavePath.mockResolvedValueOnce({ canceled: true, replace: false });
  void jobs.exportOneClip({ replace: '/out/a.mp4' });
  await vi.waitFor(() => expect(renders).toHaveLength(2));
  const questions = shorts.pickSavePath.mock.calls.slice(1) as unknown[][];
  expect(questions).toMatchObject([[{ replace: '/out/a.mp4' }], [{ clipId: 'clip' }]]);
});

test('quick save asks nobody and offers to move the film; saving elsewhere leaves its folder alone', async () => {
  const { jobs, shorts, renders } = open();
  shorts.quickSavePlace.mockResolvedValue({ ready: false, folder: '영상', first: true });
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  expect(shorts.pickSavePath.mock.calls).toMatchObject([[{ quick: true, first: true }]]);
  renders[0]!.done('/영상/a.mp4');
  await vi.waitFor(() => expect(jobs.get().finished?.folder).toBe('영상'));

  await jobs.moveLastOutput();
  expect(jobs.get().finished).toMatchObject({
    filePath: '/영상/a.mp4',
    note: expect.stringContaining('옮기지 못'),
  });
  shorts.moveOutput.mockResolvedValue({ ok: true, filePath: '/새/a.mp4', url: 'new', folder: '새' });
  shorts.quickSavePlace.mockResolvedValue({ ready: true, folder: '새' });
  await jobs.moveLastOutput();
  expect(jobs.get()).toMatchObject({
    quickFolder: '새',
    finished: { filePath: '/새/a.mp4', url: 'new', note: undefined },
  });

  void jobs.exportOneClip({ mode: 'dialog' });
  await vi.waitFor(() => expect(renders).toHaveLength(2));
  expect(shorts.quickSaveHold).toHaveBeenCalledOnce();
  expect(shorts.pickSavePath.mock.lastCall).toEqual([
    { projectId: 'project', clipId: 'clip', title: expect.any(String) },
  ]);
});

test.each(['before', 'after'])(
  'a film whose project is left %s the press is made and noted there',
  async (when) => {
    const { editor, jobs, project, renders } = open();
    const leave = () => editor.open({ ...sampleProject, id: 'next' });
    if (when === 'before') leave();
    void jobs.exportOneClip({}, { project: sampleProject, clip: sampleProject.clips[0]! });
    await vi.waitFor(() => expect(renders).toHaveLength(1));
    if (when === 'after') leave();
    renders[0]!.done('/out/a.mp4');
    await vi.waitFor(() => expect(project.save).toHaveBeenCalledOnce());
    expect(project.save.mock.calls[0]).toMatchObject([
      { id: 'project', project: { clips: [{ exportedAt: expect.any(String) }] } },
    ]);
    expect(editor.get().clip?.exportedAt).toBeUndefined();
  },
);

test('a failure is told and reported, a closed dialog is none', async () => {
  const { jobs, shorts, renders } = open();
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  renders[0]!.fail(`ENOSPC: no space left on device, copyfile '/${'긴 이름'.repeat(99)}'`);
  await vi.waitFor(() => expect(jobs.get().failure?.detail).toMatch(/^디스크가 꽉 찼어요/));
  expect(shorts.diag.report).toHaveBeenCalledOnce();
  jobs.dismiss();
  shorts.pickSavePath.mockResolvedValueOnce({ canceled: true });
  await jobs.exportOneClip();
  expect(jobs.get()).toMatchObject({ running: null, failure: null });
});

test('a film that is asked for during another one comes next; one that a newer one displaces is told so', async () => {
  const { editor, jobs, renders } = open();
  const first = jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  const second = jobs.exportOneClip();
  await vi.waitFor(() => expect(editor.get().notice?.text).toMatch(/^지금 만드는 영상이 끝나면/));
  const third = jobs.exportOneClip();
  expect(await second).toBeNull();
  expect(editor.get().notice?.text).toMatch(/취소/);
  renders[0]!.done('/out/a.mp4');
  await vi.waitFor(() => expect(renders).toHaveLength(2));
  renders[1]!.done('/out/c.mp4');
  expect([(await first)?.filePath, (await third)?.filePath]).toEqual(['/out/a.mp4', '/out/c.mp4']);
});

test('a film takes the place of a preview that was finished while the user did something else', async () => {
  const { jobs, renders } = open();
  const preview = jobs.renderFullPreview();
  go({ screen: 'exports' });
  await preview;
  expect(jobs.get().preview).toMatchObject({ url: 'preview', opens: false });
  const film = jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  renders[0]!.done('/out/a.mp4');
  await film;
  expect(jobs.get()).toMatchObject({ preview: null, finished: { filePath: '/out/a.mp4' } });
});

test('an export whose words are still being timed waits with its ticket; a newer one takes its place', async () => {
  const { editor, jobs, timing, shorts, renders } = open();
  timing.hold();
  await jobs.renderFullPreview();
  expect(jobs.get()).toMatchObject({ running: null, failure: null });
  const older = jobs.exportOneClip();
  await vi.waitFor(() => expect(jobs.get().waiting).toBeTruthy());
  shorts.pickSavePath.mockResolvedValueOnce({ canceled: false, ticket: 'newer', name: 'b.mp4' });
  void jobs.exportOneClip();
  expect(await older).toBeNull();
  expect(jobs.get().waiting?.ticket).toBe('newer');
  expect(editor.get().notice?.text).toContain(sampleProject.clips[0]!.title);
  editor.hush();
  // The export continues when the project is closed meanwhile.
  editor.close();
  timing.release();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  expect(editor.get().notice).toBeNull();
  expect(shorts.renderShort.mock.calls[0]?.[1]).toMatchObject({ saveTicket: 'newer' });
});

test('pauses that a rule cuts before a film are cut in the project, once, also when the user takes the cut back', async () => {
  const { editor, jobs, renders } = open();
  const pauseAuto = { overSeconds: 0.4, keepSeconds: 0.1 };
  const ruled = edited(sampleProject, { type: 'set-design', clipId: 'clip', design: { pauseAuto } });
  editor.open(ruled);
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  const { clip, history } = editor.get();
  expect(clip!.segments.length).toBeGreaterThan(5);
  expect(clip!.design.pauseAuto).toMatchObject({ ran: true });
  expect(history.past.map(({ clips }) => clips[0]!.segments)).toEqual([ruled.clips[0]!.segments]);
  renders[0]!.done('/out/a.mp4');
  await vi.waitFor(() => expect(jobs.get().running).toBeNull());
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(2));
  expect(editor.get().clip!.segments).toBe(clip!.segments);
  renders[1]!.done('/out/b.mp4');
  await vi.waitFor(() => expect(jobs.get().running).toBeNull());
  editor.undo();
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(3));
  expect(editor.get().clip!.segments).toEqual(ruled.clips[0]!.segments);
});

test('a film can be stopped while it is prepared, and only then', async () => {
  const { editor, jobs, shorts, renders } = open();
  const pauseAuto = { overSeconds: 0.4, keepSeconds: 0.1 };
  editor.dispatch({ type: 'set-design', clipId: 'clip', design: { pauseAuto } });
  const { getAudioLevels } = shorts;
  let measure = () => {};
  const slowly = () => new Promise((done) => (measure = () => done(getAudioLevels())));
  Object.assign(shorts, { getAudioLevels: slowly });
  void jobs.exportOneClip();
  await vi.waitFor(() => jobs.get().running!.stop!());
  await vi.waitFor(() => expect(jobs.get()).toMatchObject({ running: null, failure: null }));
  measure();

  Object.assign(shorts, { getAudioLevels });
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  expect(jobs.get().running).toMatchObject({ stop: null });
});

test('the preparations of a film don’t count for the time that is left', async () => {
  const { jobs, shorts, renders } = open();
  let tell = (_percent: number) => {};
  const onRenderProgress = (hear: (progress: object) => void) => {
    tell = (percent) => hear({ percent, index: 0, count: 1 });
    return () => {};
  };
  Object.assign(shorts, { onRenderProgress });
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  tell(0);
  expect(jobs.get().running).toMatchObject({ progress: { percent: 0 }, first: null });
  tell(2);
  expect(jobs.get().running?.first?.percent).toBe(2);
});

test('the time left comes from the pace, and a long message keeps its last whole lines', () => {
  const first = { at: 0, percent: 10 };
  const at = (percent: number) => ({ first, progress: { percent, index: 0, count: 1 } });
  expect(secondsLeft(at(30), 20_000)).toBe(70);
  expect(secondsLeft(at(11), 20_000)).toBeNull();
  expect(failureDetail(new Error(`${'가'.repeat(200)}\n${'나'.repeat(200)}`))).toBe('나'.repeat(200));
  expect(failureDetail('다'.repeat(400))).toHaveLength(300);
});

test('a subtitle file waits for no step that only changes the picture', async () => {
  const { jobs } = open();
  const step = (id: string, pictureOnly?: true) => {
    const run = vi.fn(() => ({}));
    return { run, entry: { id, order: 0, load: async () => run, pictureOnly } };
  };
  const [faces, words] = [step('faces', true), step('words')];
  registerFeatures([{ renderSteps: [faces.entry, words.entry] }]);
  await jobs.readyPayload(undefined, { wordsOnly: true });
  registerFeatures([]);
  expect([faces.run.mock.calls.length, words.run.mock.calls.length]).toEqual([0, 1]);
});

test('a clip that is wanted in another form says that it waits for its word times, and can be given up', async () => {
  const { editor, jobs, timing } = open();
  timing.hold();
  const hand = new AbortController();
  const [wanted, givenUp] = [jobs.readyPayload(), jobs.readyPayload(hand.signal)];
  expect(editor.get().notice?.text).toContain('말에 맞추고');
  hand.abort();
  expect(await givenUp).toBeNull();
  timing.release();
  expect(await wanted).toMatchObject({ candidate: { id: 'clip' } });
});

test('a film shows what was seen at the press, and its preparation leaves later edits alone', async () => {
  const { editor, jobs, timing, shorts, renders } = open();
  const pauseAuto = { overSeconds: 0.4, keepSeconds: 0.1 };
  editor.dispatch({ type: 'set-design', clipId: 'clip', design: { pauseAuto } });
  timing.hold();
  void jobs.exportOneClip();
  await vi.waitFor(() => expect(jobs.get().waiting).toBeTruthy());
  const { captionId } = editor.get().clip!.segments[0]!.captions[0]!;
  editor.dispatch({ type: 'set-design', clipId: 'clip', design: { aspect: '16:9' } });
  editor.dispatch({ type: 'edit-caption-text', clipId: 'clip', captionId, text: '고친 말' });
  const edited = editor.get().clip!;
  timing.release();
  await vi.waitFor(() => expect(renders).toHaveLength(1));
  const [payload] = shorts.renderShort.mock.calls[0] as [{ aspect?: string; candidate: object }];
  expect(payload.aspect).not.toBe('16:9');
  expect(JSON.stringify(payload.candidate)).not.toContain('고친 말');
  const now = editor.get().clip!;
  expect(now.design.aspect).toBe('16:9');
  expect(now.segments[0]!.captions[0]).toBe(edited.segments[0]!.captions[0]);
});
