import { expect, test, vi } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject, wordsMeasured } from '#shared/testing/sample-project.ts';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { FACE_TEXTS, TALK_TEXTS } from '../ko-frame.ts';
import { createPlaceActions } from './place-actions.ts';

const faceAt = (cx: number) => ({ cx, cy: 0.4, h: 0.2, aspect: 1.7778 });
const { sourceStart, sourceEnd } = sampleProject.clips[0]!.segments[0]!;
const TRACKED = {
  ok: true,
  cancelled: false,
  many: true,
  faces: { a: faceAt(0.3) },
  people: [faceAt(0.25), faceAt(0.75)],
  tracks: {
    a: {
      range: [sourceStart, sourceEnd],
      faceTrack: [[sourceStart, 0.3, 0.4, 0.2]],
      shots: [sourceStart + 1],
    },
  },
};

function open(answer: unknown, crop?: unknown, product?: unknown, voices?: unknown) {
  const editor = createEditor();
  editor.open(sampleProject);
  const call = vi.fn(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const finders = {
    faces: { analyze: call, track: call, onProgress: () => () => {} },
    product: { find: async () => product },
    talkLocal: vi.fn(async () => voices),
    source: { bars: async () => ({ ok: true, crop }) },
  };
  return { editor, call, finders, actions: createPlaceActions(editor, () => finders as never) };
}

test('tracks, splits and the mode are one undo step', async () => {
  const { editor, actions } = open(TRACKED);
  await actions.setFaceFollow('smooth');
  const { design, segments } = editor.get().clip!;
  expect(design.faceFollow).toBe('smooth');
  expect(segments).toHaveLength(sampleProject.clips[0]!.segments.length + 1);
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test.each([
  ['track', { ok: false, reason: 'unsupported' }, '지원 안 됨'],
  ['track', new Error('gone'), '못 찾음'],
  ['punch', { ok: true, faces: { a: null } }, '얼굴 없음'],
  ['smooth', { ok: false, reason: 'busy' }, FACE_TEXTS.busy],
  ['smooth', { ok: false, reason: 'no-model' }, FACE_TEXTS.noModel],
  ['smooth', { ...TRACKED, faces: { a: null } }, '얼굴 없음'],
  ['smooth', { ...TRACKED, cancelled: true }, FACE_TEXTS.stopped],
] as const)('%s is not switched on after %j', async (mode, answer, note) => {
  const { editor, actions } = open(answer);
  await actions.setFaceFollow(mode);
  expect(editor.get().clip!.design.faceFollow).toBeUndefined();
  expect(editor.get().notice?.text).toBe(note);
  expect(actions.get().busy).toBeNull();
});

test('faces reach the clip for which they were searched, also when its project was left', async () => {
  const { editor, actions } = open(TRACKED, null, null, { ok: true, speakers: null });
  const save = vi.fn(async (_: { project: Project }) => ({ ok: true }));
  vi.stubGlobal('qxDesktop', { project: { load: async () => ({ ok: true, project: sampleProject }), save } });
  const running = actions.runLayout('talk');
  const other = { ...sampleProject, id: 'other' };
  editor.open(other);
  await running;
  expect(editor.get()).toMatchObject({ project: other, notice: null });
  expect(save.mock.lastCall![0].project.clips[0]!.design.dualFrame).toBeDefined();
});

const PRODUCT = { cx: 0.7, cy: 0.5, w: 0.15, h: 0.3 };
type Search = (actions: ReturnType<typeof open>['actions']) => Promise<void>;

test.each<[string, Search]>([
  ['faces were', (actions) => actions.runLayout('talk')],
  ['a product was', (actions) => actions.findProduct()],
])('a framing that was set by hand while %s searched stays, and gives way at a press', async (_, search) => {
  const product = { ok: true, product: PRODUCT, away: [], places: [], reason: null };
  const { editor, actions } = open(TRACKED, null, product, { ok: true, speakers: null });
  const running = search(actions);
  editor.dispatch({ type: 'set-design', clipId: 'clip', design: { videoZoom: 2 } });
  await running;
  expect(editor.get().clip!.design).toMatchObject({ videoZoom: 2 });
  expect(editor.get().clip!.design.dualFrame).toBeUndefined();
  editor.get().notice!.action!.onClick();
  await vi.waitFor(() => expect(editor.get().clip!.design.dualFrame).toBeDefined());
  editor.undo();
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test('a person who is followed already is not looked for again', async () => {
  const { call, actions } = open(TRACKED);
  await actions.followPerson(faceAt(0.25));
  await actions.followPerson(faceAt(0.25));
  expect(call).toHaveBeenCalledOnce();
});

test('two frames that were set by themselves are the same again when the bars come back', async () => {
  const { editor, actions } = open(TRACKED, { x: 0.2, y: 0, w: 0.6, h: 1 });
  const frames = () => editor.get().clip!.design.dualFrame;
  await actions.runLayout('talk');
  const first = frames();
  await actions.cropSourceBars();
  expect(frames()).not.toEqual(first);
  actions.keepSourceBars();
  expect(editor.get().clip!.design).toMatchObject({ dualFrame: first, keepSourceBars: true });
});

test('both people are framed anew for another frame, unless the user has framed them', async () => {
  const { editor, actions } = open(TRACKED);
  const frames = () => editor.get().clip!.design.dualFrame;
  const set = (design: object) => editor.dispatch({ type: 'set-design', clipId: 'clip', design });
  await actions.runLayout('talk');
  const first = frames()!;
  set({ aspect: '1:1' });
  const square = frames()!;
  expect(square.bottom.zoom).toBeGreaterThan(first.bottom.zoom!);
  editor.undo();
  expect(frames()).toEqual(first);
  set({ aspect: '1:1' });
  expect(frames()).toEqual(square);
  const own = { ...square, split: 0.4 };
  set({ dualFrame: own });
  set({ aspect: '9:16' });
  expect(frames()).toEqual(own);
});

test('two who are never seen together get their frames only when the user insists', async () => {
  const { editor, actions } = open({ ...TRACKED, many: false });
  await actions.runLayout('talk');
  expect(editor.get().clip!.design.dualFrame).toBeUndefined();
  editor.get().notice!.action!.onClick();
  expect(editor.get().clip!.design.dualFrame).toBeDefined();
});

test('each piece of a cut that was split at a shot gets the face of its own camera', async () => {
  const faceTrack = [
    [sourceStart, 0.3, 0.4, 0.2],
    [sourceStart + 0.75, 0.3, 0.4, 0.2],
    [sourceStart + 1, 0.8, 0.4, 0.3],
    [sourceEnd - 0.01, 0.8, 0.4, 0.3],
  ];
  const { editor, actions } = open({ ...TRACKED, tracks: { a: { ...TRACKED.tracks.a, faceTrack } } });
  await actions.setFaceFollow('smooth');
  expect(
    editor
      .get()
      .clip!.segments.slice(0, 2)
      .map(({ face }) => face?.cx),
  ).toEqual([0.3, 0.8]);
});

test('a second camera is searched for faces at its own times, and they go when the cut shows another', async () => {
  const track = { range: [sourceStart + 5, sourceEnd + 5], faceTrack: [[sourceStart + 5, 0.3, 0.4, 0.2]] };
  const { editor, call, actions } = open({ ...TRACKED, faces: {}, tracks: {} });
  call.mockResolvedValueOnce({ ...TRACKED, tracks: { a: track } });
  const cut = () => editor.get().clip!.segments[0]!;
  const before = cut();
  const show = (angle: string | null) =>
    editor.dispatch({ type: 'set-segment-angles', clipId: 'clip', angles: { a: angle } });
  const side = {
    id: 'side',
    path: '/side.mp4',
    name: '',
    offset: 5,
    durationSeconds: 99,
    width: 1,
    height: 1,
  };
  editor.dispatch({ type: 'set-camera-angles', angles: [side] });
  show('side');
  await actions.setFaceFollow('track');
  const segments = [{ id: 'a', start: sourceStart + 5, end: sourceEnd + 5 }];
  expect(call).toHaveBeenCalledWith(expect.objectContaining({ videoPath: '/side.mp4', segments }));
  expect(cut()).toMatchObject({ faceAngle: 'side', faceTrack: [[sourceStart, 0.3, 0.4, 0.2]] });
  show(null);
  expect(cut()).toEqual(before);
});

test('a clip of very many cuts is asked for in several requests, and is still one undo step', async () => {
  const clip = sampleProject.clips[0]!;
  const segments = Array.from({ length: 450 }, (_, index) => ({ ...clip.segments[0]!, id: `cut${index}` }));
  const project = { ...sampleProject, clips: [{ ...clip, segments }] };
  const editor = createEditor();
  editor.open(project);
  const analyze = async (request: { segments: { id: string }[] }) => ({
    ok: true,
    faces: Object.fromEntries(request.segments.slice(0, 200).map(({ id }) => [id, faceAt(0.3)])),
  });
  await createPlaceActions(editor, () => ({ faces: { analyze } }) as never).setFaceFollow('track');
  expect(editor.get().clip!.segments.every((cut) => cut.face)).toBe(true);
  editor.undo();
  expect(editor.get().project).toBe(project);
});

test('a product goes above the speaker, who fills the frame while it is away; all in one undo step', async () => {
  const away = [{ from: sourceStart + 1, to: sourceEnd }];
  const { editor, actions } = open(TRACKED, null, {
    ok: true,
    product: PRODUCT,
    away,
    places: [],
    reason: null,
  });
  await actions.findProduct();
  const { design, segments } = editor.get().clip!;
  expect(design.dualFrame!.top!.alignX).toBeGreaterThan(design.dualFrame!.bottom!.alignX!);
  expect(segments.slice(0, 2).map(({ focus }) => focus)).toEqual([undefined, 'bottom']);
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);

  const failing = open(TRACKED, null, { ok: false, reason: 'failed' });
  await failing.actions.findProduct();
  expect(failing.editor.get()).toMatchObject({
    project: sampleProject,
    notice: { text: FACE_TEXTS.productFailed },
  });
});

const mouthRows = Array.from({ length: 40 }, (_, frame) => frame / 4).flatMap((t) =>
  [0, 1].map((who) => [t, 0.25 + who / 2, 0.4, 0.2, who, Number(t >= 4) === who ? 0.1 : 0.02, 0.01]),
);

const TWO_VOICES = {
  ok: true,
  speakers: [
    [0, 4, 'A'],
    [4, 10, 'B'],
  ],
};
const TALKING = { ...TRACKED, tracks: { a: { ...TRACKED.tracks.a, faceTrackPeople: mouthRows } } };

test('a talk is divided by its voices though word times have moved the cuts meanwhile', async () => {
  const { editor, finders, actions } = open(TALKING);
  finders.talkLocal.mockImplementation(async () => {
    editor.amend(wordsMeasured(0.07));
    return TWO_VOICES;
  });
  await actions.runLayout('speaker');
  expect(editor.get().clip!.segments.map(({ focus }) => focus)).toEqual(['top', 'top', 'bottom', 'bottom']);
});

test.each([
  [TWO_VOICES, ['top', 'top', 'bottom', 'bottom'], TALK_TEXTS.switches(1)],
  [
    { ok: true, speakers: null },
    [undefined, undefined, undefined],
    TALK_TEXTS.bothFrames(TALK_TEXTS.oneVoice),
  ],
  [
    { ok: false, reason: 'model' },
    [undefined, undefined, undefined],
    TALK_TEXTS.bothFrames(TALK_TEXTS.notSplit('model')),
  ],
])('a talk whose voices come as %j is laid out in one undo step', async (voices, focuses, note) => {
  const { editor, actions } = open(TALKING, null, null, voices);
  await actions.runLayout('speaker');
  const { design, segments } = editor.get().clip!;
  expect([Boolean(design.dualFrame), segments.map(({ focus }) => focus)]).toEqual([true, focuses]);
  expect(editor.get().notice?.text).toBe(note);
  editor.undo();
  expect(editor.get().project).toBe(sampleProject);
});

test('in two frames, a shot that shows only one person is one picture of that person', async () => {
  const closeUp = mouthRows.filter(([time, , , , who]) => time! < 1 || who === 0);
  const faceTrack = [sourceStart, sourceEnd - 0.01].map((time) => [time, 0.3, 0.4, 0.2]);
  const track = {
    ...{ ...TALKING.tracks.a, faceTrack },
    ...{
      faceTrackPeople: closeUp,
      // At the middle of the first shot, one person looks away.
      faceTrackPeopleGaps: [
        [0.4, 0.6, 1],
        [1, 5, 1],
      ],
    },
  };
  const { editor, actions } = open({ ...TALKING, tracks: { a: track } });
  await actions.runLayout('talk');
  const [both, one] = editor.get().clip!.segments;
  expect([both!.focus, both!.dualTop, one!.focus]).toEqual([undefined, undefined, 'top']);
  expect(one!.dualTop).toBeDefined();
});

test('a queued talk waits until its clip is open, is finished when that was left halfway, and comes once', async () => {
  const { editor, call, actions } = open(TRACKED, null, null, { ok: true, speakers: null });
  const segments = [{ id: 'c', sourceStart: 10, sourceEnd: 15 }];
  editor.dispatch({ type: 'add-clip', clipId: 'other', title: '산', segments });
  const framed = () => editor.get().project.clips.map(({ design }) => Boolean(design.dualFrame));
  editor.openClip('clip');
  actions.queueTalk(['clip', 'other']);
  editor.openClip('other');
  await vi.waitFor(() => expect(framed()).toEqual([true, true]));
  call.mockClear();
  editor.undo();
  await new Promise((done) => setTimeout(done));
  expect(call).not.toHaveBeenCalled();
});
