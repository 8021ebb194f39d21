import { expect, onTestFinished, test, vi } from 'vitest';
import { cleanCutSettings } from '#editing/longform/cut-settings.ts';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { applyFlowCommands } from '#ui/editor/films/clip-steps.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { takeHeldAnswers, takeHeldTranscript } from './held-answers.ts';

test('a transcript that the project was saved with before a power cut waits no longer', async () => {
  const { id: projectId } = sampleProject;
  const held = { list: async () => ({ [projectId]: ['transcript'] }), take: async () => null, drop: vi.fn() };
  vi.stubGlobal('qxDesktop', { held });
  editor.open(sampleProject);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    editor.close();
  });
  await takeHeldAnswers(projectId);
  expect(held.drop.mock.calls).toEqual([[{ projectId, kind: 'transcript' }]]);
});

test('speech that was heard meanwhile becomes captions in the editor, unless the user has brought his own', async () => {
  const { id: projectId, transcript } = sampleProject;
  const withoutCaptions = sampleProject.clips.map((clip) => ({
    ...clip,
    segments: clip.segments.map((cut) => ({ ...cut, captions: [] })),
  }));
  const unheard = { ...sampleProject, transcript: undefined, clips: withoutCaptions };
  const own = { ...transcript!, words: [], sentences: [] };
  const getHeld = vi.fn(async () => transcript);
  const drop = vi.fn(async () => true);
  const dictionary = { list: async () => null };
  vi.stubGlobal('qxDesktop', { held: { drop }, transcribe: { getHeld }, shorts: { dictionary } });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    editor.close();
  });

  editor.open(unheard);
  await takeHeldTranscript(projectId);
  expect(editor.get().project.clips[0]!.segments[0]!.captions).not.toEqual([]);
  await vi.waitFor(() => expect(drop.mock.calls).toEqual([[{ projectId, kind: 'transcript' }]]));

  editor.open(unheard);
  getHeld.mockImplementationOnce(async () => {
    editor.dispatch({ type: 'set-transcript', transcript: own });
    return transcript;
  });
  await takeHeldTranscript(projectId);
  expect(editor.get().project.transcript).toEqual(own);
});

test('a long cut that comes while clips are being added becomes one more, and waits when it can’t', async () => {
  const { id: projectId, transcript } = sampleProject;
  const plan = { keep: [{ start: 0, end: 4 }] };
  const value = {
    id: 'planned',
    plan,
    settings: cleanCutSettings(null),
    title: '다듬은 영상',
    transcriptKey: transcriptKeyOf(transcript!),
  };
  const waiting = new Map<string, unknown>([['longform', value]]);
  const held = {
    list: async () => ({ [projectId]: [...waiting.keys()] }),
    async take({ kind }: { kind: string }) {
      const taken = waiting.get(kind) ?? null;
      waiting.delete(kind);
      return taken;
    },
    put: async (put: { kind: string; value: unknown }) => ({ ok: waiting.set(put.kind, put.value) }),
    drop: vi.fn(async () => true),
  };
  vi.stubGlobal('qxDesktop', { held });
  vi.spyOn(pauses, 'wordsPlaced').mockResolvedValue(undefined as never);
  editor.open({ ...sampleProject, clips: [] });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
    editor.close();
  });

  await takeHeldAnswers(projectId, async () => false);
  expect([...waiting.keys()]).toEqual(['longform']);

  const segments = [{ id: 'cut', sourceStart: 0, sourceEnd: 3 }];
  activity.set({ isSaving: true });
  const adding = applyFlowCommands(editor, [{ type: 'add-clip', clipId: 'own', title: '직접', segments }]);
  await Promise.all([adding, takeHeldAnswers(projectId)]);
  expect(editor.get().project.clips.map(({ title }) => title)).toEqual(['직접', '다듬은 영상']);
  expect(waiting.size).toBe(0);
  // The core keeps it until the project is on the disk.
  expect(held.drop).not.toHaveBeenCalled();
  activity.set({ isSaving: false });
  await vi.waitFor(() =>
    expect(held.drop.mock.calls).toEqual([[{ projectId, kind: 'longform', isTaken: true }]]),
  );

  // The window was closed after the project was saved, and before the core knew.
  waiting.set('longform', value);
  await takeHeldAnswers(projectId);
  expect(editor.get().project.clips).toHaveLength(2);
  await vi.waitFor(() => expect(held.drop).toHaveBeenCalledTimes(2));

  // Two others have come since.
  waiting.set('longform', [
    { ...value, id: 'second', title: '둘째' },
    { ...value, id: 'third', title: '셋째' },
  ]);
  while (waiting.size > 0) await takeHeldAnswers(projectId);
  expect(
    editor
      .get()
      .project.clips.slice(2)
      .map(({ title }) => title),
  ).toEqual(['둘째', '셋째']);
});
