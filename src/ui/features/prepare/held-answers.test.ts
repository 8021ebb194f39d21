import { expect, onTestFinished, test, vi } from 'vitest';
import { cleanCutSettings } from '#editing/longform/cut-settings.ts';
import { askCandidates, type RecommendAsk, shownKeyOf } from '#editing/proposals/asking/ask.ts';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import { newId, type RecommendCandidate } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { applyFlowCommands } from '#ui/editor/films/clip-steps.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askOf } from '#ui/features/pick/flow/ask-choices.ts';
import { flowOf, setFlow, toldOf } from '#ui/features/pick/flow/flow-store.ts';
import { askMoreCandidates, askScenes } from '#ui/features/pick/flow/recommend-run.ts';
import { ASK, RUN } from '#ui/features/pick/ko-pick.ts';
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

test('scenes that come by themselves are shown to whoever asks for them, and not ordered again', async () => {
  const recommend = vi.fn(async (): Promise<object> => ({ ok: false, reason: 'late' }));
  const waiting: unknown[] = [];
  let latest: { candidates: RecommendCandidate[]; orders: string[] } | undefined;
  const held = { list: async () => ({}), take: async () => waiting.shift() ?? null, drop: async () => true };
  vi.stubGlobal('qxDesktop', { held, shorts: { recommend } });
  editor.open(sampleProject);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    editor.close();
  });
  const { id } = sampleProject;
  const ask = { ...askOf(sampleProject, null), lengths: ['30s', '60s'] };
  const surf = { ...ask, lengths: ['30s'], instructions: '파도' };
  const texts = { id: 'a', title: '바다', hook: '', reason: '', emphasisKeywords: [] };
  async function come(wish: RecommendAsk, length = '30s', asked = shownKeyOf(editor.get().project)) {
    const startSeconds = (latest?.candidates.at(-1)?.endSeconds ?? 0) + 1;
    const endSeconds = startSeconds + Number.parseInt(length, 10);
    const candidates = [{ ...texts, startSeconds, endSeconds }];
    latest = { candidates, orders: [newId()] };
    const answer = async () => ({ ok: true as const, ...latest! });
    const told = await askCandidates(answer, sampleProject, { ...wish, lengths: [length] }, newId);
    if (told.ok) waiting.push({ ...told.arrival, asked });
    await takeHeldAnswers(id);
    return flowOf(id).view;
  }
  const press = async (wish: RecommendAsk) => {
    const before = recommend.mock.calls.length;
    await askScenes(editor.get().project, wish);
    return recommend.mock.calls.length - before;
  };

  const atFirst = shownKeyOf(sampleProject);
  setFlow(id, { view: 'ai', draft: ask });
  expect([await come(ask, '30s', atFirst), await come(ask, '60s', atFirst)]).toEqual(['ai', 'cards']);
  expect(await press(ask)).toBe(2);
  expect(toldOf(flowOf(id))).toEqual({ text: RUN.coming });

  // Who is writing another wish goes on, and then returns to the one whose scenes he hasn't seen.
  setFlow(id, { view: 'ai', draft: ask });
  expect(await come(surf)).toBe('ai');
  expect(toldOf(flowOf(id))).toEqual({ text: RUN.cameBehind(ASK.cards) });
  expect(await press(surf)).toBe(0);
  expect(flowOf(id).view).toBe('cards');
  expect(await press(surf)).toBe(1);

  // Those that were lost come while the user presses for further scenes.
  recommend.mockImplementationOnce(async () => {
    await come({ ...surf, instructions: '등대', avoid: [] });
    return { ok: true, ...latest };
  });
  const { project } = editor.get();
  await askMoreCandidates(project, project.recommendations!);
  expect(flowOf(id).outcome?.text).toBe(RUN.added(1));
});

test('a long cut that comes while clips are being added becomes one more, and waits when it can’t', async () => {
  const { id: projectId, transcript } = sampleProject;
  const plan = { keep: [{ start: 0, end: 4 }] };
  const value = {
    plan,
    orders: ['planned'],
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
    { ...value, orders: ['second'], title: '둘째' },
    { ...value, orders: ['third'], title: '셋째' },
  ]);
  while (waiting.size > 0) await takeHeldAnswers(projectId);
  expect(
    editor
      .get()
      .project.clips.slice(2)
      .map(({ title }) => title),
  ).toEqual(['둘째', '셋째']);
});
