import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { SCRATCH_TEMPLATES } from '#editing/scratch/ko-templates.ts';
import { dropScene, setSceneLine } from '#editing/scratch/plan/plan-edits.ts';
import { prepareRun } from '#editing/scratch/run/run-request.ts';
import { planOf } from '#editing/scratch/testing.ts';
import { newRun } from '#scratch/run/record/new-run.ts';
import { type Revision, revised, UNKNOWN_BASE, type Version } from '#shared/changes.ts';
import type { ScratchRunRequest } from '#shared/scratch/run.ts';
import { auth } from '#ui/account/auth-store.ts';
import { endSheets, sheets } from '#ui/account/sheets.ts';
import { pageLosses } from '#ui/editor/project/activity.ts';
import { AI_FAILURES } from '#ui/features/ai-make/ko-ai-make.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { MESSAGES, RESULT, PLAN as TEXTS } from '../ko-scratch.ts';
import { madeNews } from '../made-news.ts';
import { showAsFilmed } from './as-filmed.ts';
import { askPlan, askQuestions, isOutdated, pickAnswer, shownQuestions } from './ask-plan.ts';
import { askFeels, choicesOf, runFeel } from './feel-flow.ts';
import { pageKept, restorePage } from './kept-page.ts';
import {
  backToEarlierPicture,
  backToEarlierScript,
  cutPlan,
  editInput,
  editPlan,
  emptied,
  emptyPage,
  emptyWithUndo,
  mayUndoEmptying,
  page,
  preparedRun,
  undoEmptying,
} from './page-state.ts';
import { dropFiles, readInputLink, readItemLink } from './read-input.ts';
import { goOn, openMade, resumeRun, runScript } from './run-flow.ts';
import { backToEarlierFilm, NO_RUN, runs, writtenFeels } from './run-state.ts';
import { listenScene, previewScene } from './scene-previews.ts';

vi.mock('#ui/features/sound/listening.ts', () => ({ toggleListening: vi.fn() }));
vi.mock('#ui/features/home/home-store.ts', () => ({ projectList: { refresh: vi.fn() } }));

const storage = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => storage.get(key) ?? null,
  setItem: (key: string, value: string) => void storage.set(key, value),
});

const PLAN = { ok: true, plan: planOf(4, 'cartoon') };
const call = () => vi.fn<(payload: Record<string, unknown>) => Promise<object>>(async () => ({ ok: true }));
let kept: Version | null = null;
const newCore = () => ({
  keepPage: vi.fn(async (revision: Revision): Promise<object> => {
    const version = revised(kept, structuredClone(revision));
    kept = version ?? kept;
    return version ? { ok: true } : { ok: false, reason: UNKNOWN_BASE };
  }),
  seed: call(),
  keptPage: async () => ({ page: kept?.value }),
  read: call(),
  plan: call(),
  voice: call(),
  asset: call(),
  run: call(),
  resume: call(),
  runs: vi.fn(async () => ({ ok: true, runs: [] as object[] })),
  pictures: vi.fn(async (): Promise<object> => ({ ok: false, reason: 'notfound' })),
  made: call(),
  load: call(),
  create: call(),
  list: vi.fn(async () => [{ name: '제목' }]),
});
let core = newCore();

function held<Value>() {
  let answer = (_: Value) => {};
  const promise = new Promise<Value>((resolve) => (answer = resolve));
  return { promise, answer };
}

function built({ flow, plan, picks }: Partial<ScratchRunRequest>, more = {}) {
  const scenes = plan!.scenes.map((_, at) => ({ start: at * 2, end: at * 2 + 2, voiceAt: at * 2 }));
  const file = { path: '/reel.mp4', name: 'reel.mp4', playbackUrl: '', mediaInfo: null };
  const build = {
    projectId: 'made',
    file,
    fingerprint: 'f',
    reel: { scenes, duration: 8 },
    kinds: picks,
    words: [],
    voiceSeconds: [],
    bgmId: null,
  };
  return {
    ok: true,
    flow,
    plan,
    picks,
    build,
    language: 'ko',
    credits: [],
    sceneFacts: [],
    fellBack: 0,
    ...more,
  };
}

async function nextStart() {
  vi.resetModules();
  const next = {
    ...(await import('./page-state.ts')),
    ...(await import('./scene-previews.ts')),
    ...(await import('./run-state.ts')),
    ...(await import('./feel-flow.ts')),
  };
  await (await import('./kept-page.ts')).restorePage();
  (await import('#ui/account/auth-store.ts')).auth.set(auth.get());
  return next;
}

/** The server's answer with another version of the film. */
const feelsAnswer = (id: string) => ({
  ok: true,
  feels: [{ id, top: '다른 말', scenes: [0, 1, 2].map((from) => ({ from, text: '다른 말' })) }],
});

async function makeFilm() {
  core.plan.mockResolvedValueOnce({ ...PLAN, planId: crypto.randomUUID() });
  await askPlan();
  core.load.mockResolvedValue({ ok: true, project: { id: 'made', clips: [] } });
  core.run.mockImplementation(async (run) => built(run));
  await runScript();
}

beforeEach(async () => {
  core = newCore();
  core.plan.mockResolvedValue(PLAN);
  const shorts = {
    scratch: { ...core, onRunProgress: () => () => {} },
    stock: { status: async () => ({ sources: [] }) },
    auth: { getState: async () => null },
    consent: { get: async () => null },
    getPathForFile: async ({ name }: File) => `/${name}`,
  };
  vi.stubGlobal('qxDesktop', { shorts, project: core });
  auth.set({ state: { signedIn: true } as never });
  go({ screen: 'scratch' });
  await restorePage();
  runs.set({ ...NO_RUN, earlierFilms: [] });
  page.set(emptyPage());
  emptied.set({ pages: [] });
  editInput({ text: '고양이 이야기' });
});

test('only the photos that fit are read', async () => {
  core.read.mockImplementation(async ({ paths }) => ({
    ok: true,
    photos: (paths as string[]).map((path, index) => ({ index, base64: path })),
  }));
  const files = (names: string) => [...names].map((name) => ({ name: `${name}.JPG` }) as File);
  await dropFiles([{ name: 'x.zip' } as File]);
  expect(page.get().message).toMatchObject({ at: 'input' });
  await dropFiles(files('abcd'));
  await dropFiles([...files('efghijklmnop'), { name: 'x.zip' } as File]);
  expect(core.read.mock.lastCall![0].paths).toHaveLength(6);
  expect(page.get().input.photos).toHaveLength(10);
});

test.each([
  ['link', readInputLink, () => page.get().input.link],
  ['link of an item', (name: string) => readItemLink(1, name), () => page.get().items[1]!.link],
  ['document', (name: string) => dropFiles([{ name } as File]), () => page.get().input.doc],
])('of two that are given, the newer %s counts, whichever is read first', async (_, give, taken) => {
  const answerOf = (name: string) => ({ ok: true, url: name, name, text: name });
  const slow = held<object>();
  core.read.mockReturnValueOnce(slow.promise).mockResolvedValueOnce(answerOf('new.pdf'));
  const first = give('old.pdf');
  await vi.waitUntil(() => core.read.mock.calls.length === 1);
  await give('new.pdf');
  slow.answer(answerOf('old.pdf'));
  await first;
  expect([page.get().reading, taken()]).toMatchObject([0, { text: 'new.pdf' }]);
});

test.each([
  ['that was in use', false, false],
  ['that was in use before a restart', false, true],
  ['of its film', true, false],
])(
  'material that is entered again has the script %s, and not one that was rejected',
  async (name, isMade, isLater) => {
    const text = `해오름 생강청 ${name}`;
    editInput({ text });
    await askPlan();
    const used = page.get().script!;
    await askPlan();
    const rejected = page.get().script!;
    expect(rejected.settings.flow).not.toBe(used.settings.flow);
    if (isMade) page.set({ earlierScripts: [{ ...used, isMade }] });
    else backToEarlierScript();
    emptyWithUndo();
    const now = isLater
      ? { ...(await nextStart()), ...(await import('./ask-plan.ts')) }
      : { page, editInput, backToEarlierScript, askPlan };
    now.editInput({ text });
    await now.askPlan();
    expect(now.page.get().script!.settings.flow).toBe(used.settings.flow);
    now.backToEarlierScript();
    expect(now.page.get().script!.settings.flow).toBe(rejected.settings.flow);
  },
);

const photoOf = (base64: string) => ({ path: '/photo.jpg', base64, width: 1, height: 1 });
test.each([
  ['topic', { text: '제주도 여행 코스 추천' }, { text: '부산 여행 코스 추천' }],
  ['price', { text: '간식 4,900원' }, { text: '간식 3,900원' }],
  [
    'document',
    { doc: { name: '주보.docx', text: '오전 11시' } },
    { doc: { name: '주보.docx', text: '오후 3시' } },
  ],
  [
    'photo',
    { text: '메뉴', photos: [photoOf('last week')] },
    { text: '메뉴', photos: [photoOf('this week')] },
  ],
])('after a film, another %s gets questions and a script of its own', async (_, before, now) => {
  const ask = async (input: object) => {
    editInput(input);
    core.plan.mockResolvedValueOnce({ ok: true, questions: QUESTIONS });
    await askQuestions();
    await askPlan();
    return core.plan.mock.calls.length;
  };
  expect(await ask(before)).toBe(2);
  page.set({ ...emptyPage(), earlierScripts: [{ ...page.get().script!, isMade: true }] });
  expect(await ask(now)).toBe(4);
});

test('whoever goes back to the length of an earlier script gets that one', async () => {
  await askPlan();
  const { script } = page.get();
  page.set({ seconds: 60 });
  await askPlan();
  page.set({ seconds: 30 });
  const asked = core.plan.mock.calls.length;
  await askPlan();
  expect([page.get().script?.settings.flow, core.plan.mock.calls.length]).toEqual([
    script!.settings.flow,
    asked,
  ]);
  await askPlan();
  expect(core.plan).toHaveBeenCalledTimes(asked + 1);
});

test('a script for input that has changed says so, and one that comes while the user is elsewhere is kept', async () => {
  const asked = askPlan();
  editInput({ text: '강아지 이야기' });
  await asked;
  expect([page.get().script, isOutdated(page.get())]).toMatchObject([
    { planned: { picks: { length: 4 } } },
    true,
  ]);
  editInput({ text: '고양이 이야기' });
  expect(isOutdated(page.get())).toBe(false);
  const { template } = page.get();
  page.set({ template: SCRATCH_TEMPLATES.find(({ id }) => id !== template.id)! });
  expect(isOutdated(page.get())).toBe(true);
  page.set({ template });
  editInput({ text: '강아지 이야기' });

  page.set({ script: null });
  const late = askPlan();
  go({ screen: 'tools' });
  await late;
  expect(page.get()).toMatchObject({ input: { text: '강아지 이야기' }, script: { settings: {} } });
});

test('the page outlives the application with what was ordered for it, and asks before closing on a full disk', async () => {
  const photo = { path: '/a.jpg', base64: 'AA==', width: 1, height: 1 };
  editInput({ text: '할머니가 바닷가에서 주운 고양이가 십 년을 산 이야기예요', photos: [photo] });
  await askPlan();
  editPlan((planned) => ({ ...planned, title: 'edited' }));
  core.voice.mockResolvedValue({ ok: true, file: 'v.mp3', audioBase64: 'AA==' });
  await listenScene(2);
  // The application is killed while the server draws.
  core.asset.mockReturnValue(new Promise(() => {}));
  void previewScene(1);
  await vi.waitUntil(() => core.asset.mock.calls.length > 0);
  expect(pageLosses()).toEqual([]);

  const { input, script } = page.get();
  const next = await nextStart();
  expect(next.page.get()).toMatchObject({ input, script: { ...script, planned: { title: 'edited' } } });
  void next.previewScene(1);
  await next.listenScene(2);
  for (const { calls } of [core.asset.mock, core.voice.mock])
    expect([calls.length, new Set(calls.map(([{ requestId }]) => requestId)).size]).toEqual([2, 1]);

  core.keepPage.mockResolvedValue({ ok: false, reason: 'space' });
  core.asset.mockClear();
  editPlan((planned) => ({ ...planned, title: 'too long' }));
  await vi.waitUntil(() => pageLosses().length > 0);
  await previewScene(3);
  expect([pageLosses(), core.asset.mock.calls]).toEqual([['script'], []]);
  page.set({ script: null });
  expect(pageLosses()).toEqual(['typed']);
  page.set(emptyPage());
  expect(pageLosses()).toEqual([]);
});

const QUESTIONS = [{ q: '누가 쓰나요?', options: ['가게 주인', '직원'], pick: 1 }];
const PRICED = [{ q: '얼마로 말할까요?', options: ['4,900원', '오천 원'], pick: 0 }];
test('whoever enters a topic again after its film has his answers back, and with them its script', async () => {
  core.plan.mockResolvedValueOnce({ ok: true, questions: QUESTIONS });
  await askQuestions();
  pickAnswer(0, 0);
  await askPlan();
  const { script } = page.get();
  emptyWithUndo();
  editInput({ text: '고양이 이야기' });
  await askQuestions();
  await askPlan();
  expect([core.plan.mock.calls.length, page.get().script?.settings.flow]).toEqual([2, script!.settings.flow]);
  core.plan.mockResolvedValueOnce({ ok: true, questions: PRICED });
  await askQuestions();
  expect(shownQuestions(page.get())).toEqual(PRICED);
});

test('answers belong to the text, whatever photos and prices stand beside it', async () => {
  core.plan.mockResolvedValueOnce({ ok: true, questions: QUESTIONS });
  await askQuestions();
  editInput({ product: { price: 4900 } });
  pickAnswer(0, 0);
  editInput({ photos: [{ path: '/a.jpg', base64: 'AA==', width: 1, height: 1 }] });
  await askPlan();
  expect(core.plan.mock.lastCall![0].brief).toEqual(['누가 쓰나요? 가게 주인']);
  editInput({ text: '강아지 이야기' });
  expect(shownQuestions(page.get())).toBe(null);
});

test('a kept page that can’t be read at a start is never written over, and comes at the next try', async () => {
  await askPlan();
  const { script } = page.get();
  const { calls } = core.keepPage.mock;
  vi.resetModules();
  const [next, { restorePage }] = [await import('./page-state.ts'), await import('./kept-page.ts')];
  const before = calls.length;
  const scratch = Object.assign(qxDesktop!.shorts.scratch, {
    keptPage: () => Promise.reject(new Error('held')),
  });
  await expect(restorePage()).rejects.toThrow('held');
  next.page.set({ user: 'somebody' });
  expect(calls.length).toBe(before);
  Object.assign(scratch, core);
  await restorePage();
  expect(next.page.get().script).toEqual(script);
});

test('whatever was typed stays within reach, however often a script is rewritten and the page emptied', async () => {
  await askPlan();
  const again = askPlan();
  editPlan((planned) => ({ ...planned, title: 'typed while waiting' }));
  const { script } = page.get();
  await again;
  expect(page.get()).toMatchObject({ script, message: { text: MESSAGES.latePlan } });
  await askPlan();
  backToEarlierScript();
  expect(page.get().script).toMatchObject(script!);
  cutPlan((planned) => dropScene(planned, 1));
  expect(page.get().script!.planned.plan.scenes).toHaveLength(3);
  backToEarlierScript();
  expect(page.get().script).toBe(script);
  emptyWithUndo();
  expect([page.get().script, page.get().input.text]).toEqual([null, '']);
  editInput({ text: '강아지 이야기' });
  emptyWithUndo();
  const items = [{ name: '1위 고양이' }];
  page.set({ items });
  undoEmptying();
  expect(page.get().input.text).toBe('강아지 이야기');
  undoEmptying();
  expect(page.get()).toMatchObject({ script, input: { text: '고양이 이야기' } });
  undoEmptying();
  expect(page.get().items).toBe(items);
});

test('the script of a page that was emptied is within reach at the next start', async () => {
  await askPlan();
  const { script } = page.get();
  emptyWithUndo();
  editInput({ text: '강아지 이야기' });
  emptyWithUndo();
  const next = await nextStart();
  // What was typed without a script comes back as well, and leaves the script where it is.
  next.undoEmptying();
  expect([next.page.get().input.text, next.mayUndoEmptying()]).toEqual(['강아지 이야기', false]);
  next.backToEarlierScript();
  expect(next.page.get()).toMatchObject({ script, input: { text: '강아지 이야기' } });
});

test('on a shared computer, nobody pays for another user’s script or makes it vanish', async () => {
  const signIn = (email: string) => auth.set({ state: { signedIn: true, email } as never });
  signIn('first');
  const answer = held<object>();
  core.plan.mockReturnValueOnce(answer.promise);
  const asked = askPlan();
  signIn('second');
  await Promise.resolve();
  // The script that is being written still comes to the one who has ordered it.
  expect(page.get().asking).toBe('plan');
  answer.answer(PLAN);
  await asked;
  await vi.waitUntil(() => page.get().user === 'second');
  expect(page.get()).toMatchObject({
    script: null,
    input: { text: '고양이 이야기' },
    message: { at: 'input' },
  });

  await askPlan();
  const { flow } = page.get().script!.settings;
  core.load.mockResolvedValue({ ok: true });
  core.run.mockImplementation(async (run) => built(run));
  await runScript();
  expect([core.run.mock.calls.map(([run]) => run.flow), runs.get().made?.flow]).toEqual([[flow], flow]);

  signIn('first');
  expect([page.get().script?.request.input.text, runs.get().made, mayUndoEmptying()]).toEqual([
    '고양이 이야기',
    null,
    false,
  ]);
  expect(page.get().script!.settings.flow).not.toBe(flow);
  core.asset.mockRejectedValueOnce(new Error('gone'));
  await previewScene(1);
  signIn('second');
  expect(page.get().input.text).toBe('');
  undoEmptying();
  expect(page.get()).toMatchObject({ script: { settings: { flow } }, input: { text: '고양이 이야기' } });
  signIn('first');
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'p.png' });
  await previewScene(1);
  expect(new Set(core.asset.mock.calls.map(([{ requestId }]) => requestId)).size).toBe(1);
});

test('whoever returns to his film isn’t told that it is somebody else’s', async () => {
  const signIn = (email: string) => auth.set({ state: { signedIn: true, email } as never });
  signIn('first');
  await askPlan();
  core.run.mockImplementationOnce(async () => {
    signIn('second');
    return { ok: false, reason: 'account', paused: true };
  });
  await runScript();
  await vi.waitUntil(() => page.get().user === 'second');
  signIn('first');
  expect(runs.get().paused).toMatchObject({ reason: 'cancelled', hasRecord: true });
});

test('the other versions of a film wait for their user, also after a restart', async () => {
  const signIn = (to: typeof auth, email: string) => to.set({ state: { signedIn: true, email } as never });
  signIn(auth, 'third');
  await makeFilm();
  core.plan.mockResolvedValueOnce(feelsAnswer('calm'));
  await askFeels();
  const versions = choicesOf(runs.get().made!.take!);
  signIn(auth, 'fourth');
  const next = await nextStart();
  expect(next.runs.get().made).toBeNull();
  signIn((await import('#ui/account/auth-store.ts')).auth, 'third');
  expect(next.choicesOf(next.runs.get().made!.take!)).toEqual(versions);
});

test('other versions that are being written during a power cut come with the next press', async () => {
  await makeFilm();
  core.plan.mockReturnValueOnce(new Promise(() => {}));
  void askFeels();
  await vi.waitUntil(() => core.plan.mock.calls.length > 1);
  const next = await nextStart();
  core.plan.mockResolvedValueOnce(feelsAnswer('calm'));
  await next.askFeels();
  const [, ordered, repeated] = core.plan.mock.calls;
  expect([repeated, next.runs.get().feels]).toEqual([ordered, { state: 'ready' }]);
});

test('a script that is being written during a power cut arrives at the next start', async () => {
  core.plan.mockReturnValueOnce(new Promise(() => {}));
  void askPlan();
  await vi.waitUntil(() => core.plan.mock.calls.length > 0);
  const next = await nextStart();
  next.editInput({ text: '강아지 이야기' });
  const { fetchLostPlans } = await import('./ask-plan.ts');
  vi.useFakeTimers();
  fetchLostPlans();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(next.page.get().script).toBeTruthy();
  const [[ordered], ...later] = core.plan.mock.calls as [[object]];
  expect(later).toEqual([[{ ...ordered, onlyOpen: true }]]);
});

test('whoever asks for another script after a restart doesn’t get the one that the page has', async () => {
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()];
  const answerOf = (id: string, isRepeated?: true) => ({ ...PLAN, planId: id, orders: [id], isRepeated });
  core.plan.mockResolvedValueOnce(answerOf(first));
  await askPlan();
  const next = await nextStart();
  const { askPlan: askAgain } = await import('./ask-plan.ts');
  core.plan.mockResolvedValueOnce(answerOf(first, true)).mockResolvedValueOnce(answerOf(second));
  await askAgain();
  const { script, earlierScripts } = next.page.get();
  expect([script, ...earlierScripts].map((each) => each!.planned.planId)).toEqual([second, first]);
});

test('a script that is being written for new material during a power cut takes the place of the old one', async () => {
  await askPlan();
  editInput({ text: '강아지 이야기' });
  core.plan.mockReturnValueOnce(new Promise(() => {}));
  void askPlan();
  await vi.waitUntil(() => core.plan.mock.calls.length > 1);
  const next = await nextStart();
  const { fetchLostPlans } = await import('./ask-plan.ts');
  vi.useFakeTimers();
  fetchLostPlans();
  await vi.advanceTimersByTimeAsync(60_000);
  const { script, earlierScripts } = next.page.get();
  expect([script, ...earlierScripts].map((each) => each!.input.text)).toEqual([
    '강아지 이야기',
    '고양이 이야기',
  ]);
});

test('a script whose answer was lost takes its place by itself, or waits behind what the user has corrected since', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  await askPlan();
  const topics = () =>
    [page.get().script, ...page.get().earlierScripts.toReversed()].map((script) => script!.input.text);
  const lose = async (text: string, meanwhile = () => {}) => {
    editInput({ text });
    core.plan.mockResolvedValueOnce({ ok: false, reason: 'late' });
    await askPlan();
    expect(page.get()).toMatchObject({ message: null, lostPlans: [{ input: { text } }] });
    meanwhile();
    await vi.advanceTimersByTimeAsync(60_000);
    return [page.get().message?.text, ...topics()];
  };
  expect(await lose('강아지 이야기')).toEqual([undefined, '강아지 이야기', '고양이 이야기']);
  const correct = () => editPlan((planned) => setSceneLine(planned, 1, '고친 말'));
  expect(await lose('토끼 이야기', correct)).toEqual([
    MESSAGES.latePlan,
    '강아지 이야기',
    '토끼 이야기',
    '고양이 이야기',
  ]);
  const orders = core.plan.mock.calls.length;
  await askPlan();
  expect([topics()[0], core.plan.mock.calls.length]).toEqual(['토끼 이야기', orders]);
  // Whoever has seen it and presses again wants another one.
  await askPlan();
  expect(core.plan.mock.calls.length).toBe(orders + 1);
});

test.each([
  ['voice', listenScene, { ok: true, file: 'v.mp3', audioBase64: 'AA==' }],
  ['asset', previewScene, { ok: true, kind: 'image', file: 'p.png' }],
] as const)(
  '%s: a press keeps its request id until an answer has settled it',
  async (method, press, done) => {
    await askPlan();
    const fails = (reason: string, more = {}) => ({ ok: false, reason, ...more });
    core[method].mockRejectedValueOnce(new Error('gone'));
    for (const answer of [
      fails('upstream'),
      fails('failed', { paidFetchFailed: true }),
      fails('upstream', { refunded: true }),
      done,
    ])
      core[method].mockResolvedValueOnce(answer);
    for (let presses = 0; presses < 5; presses += 1) await press(1);
    const ids = core[method].mock.calls.map(([{ requestId }]) => requestId);
    expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 0, 0, 4]);
  },
);

test('a picture whose answer was lost waits behind the one that was drawn for the corrected line', async () => {
  await askPlan();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  core.asset.mockRejectedValueOnce(new Error('gone'));
  await previewScene(1);
  editPlan((planned) => setSceneLine(planned, 1, '바다'));
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'sea.png' });
  expect(await previewScene(1)).toBe(true);
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'late.png' });
  await vi.advanceTimersByTimeAsync(60_000);
  const [lost, drawn, fetched] = core.asset.mock.calls.map(([{ requestId }]) => requestId);
  expect([fetched === lost, drawn === lost, core.asset.mock.calls.length]).toEqual([true, false, 3]);
  expect(page.get().message?.text).toBe(TEXTS.latePicture);
  const shown = () => page.get().script!.planned.previews![0]!.file;
  expect(shown()).toBe('sea.png');
  backToEarlierPicture(1);
  expect(shown()).toBe('late.png');
});

test('the video takes over what was ordered ahead, though its answer was lost', async () => {
  await askPlan();
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'seen.png' });
  await previewScene(0);
  core.asset.mockRejectedValue(new Error('gone'));
  for (const scene of [0, 1]) await previewScene(scene, '밤 풍경으로');
  core.voice.mockRejectedValueOnce(new Error('gone'));
  await listenScene(2);
  core.run.mockResolvedValue({ ok: false, reason: 'space' });
  await runScript();
  const { steps, scenes, redraws } = newRun(core.run.mock.lastCall![0])!;
  const idOf = (key: string) => steps.find((step) => step.key === key)?.requestId;
  // A picture that the user sees isn't replaced by one that he has never seen. That one comes in the editor.
  expect([scenes[0]!.preview, idOf('image-0')]).toEqual(['seen.png', undefined]);
  const late = core.asset.mock.calls[1]![0].requestId;
  expect(redraws).toMatchObject([
    { scene: 0, status: 'done', file: 'seen.png', used: true },
    { scene: 0, status: 'sent', requestId: late },
  ]);
  expect([idOf('image-1'), idOf('voice-2')]).toEqual([
    core.asset.mock.lastCall![0].requestId,
    core.voice.mock.lastCall![0].requestId,
  ]);
});

test('the pictures of scenes that were taken out wait in the editor, also one whose answer was lost', async () => {
  core.plan.mockResolvedValueOnce({ ok: true, plan: planOf(5, 'cartoon') });
  await askPlan();
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'seen.png' });
  await previewScene(3);
  core.asset.mockRejectedValueOnce(new Error('gone'));
  await previewScene(1);
  const late = core.asset.mock.lastCall![0].requestId;
  cutPlan((planned) => dropScene(dropScene(planned, 3), 1));
  core.run.mockResolvedValue({ ok: false, reason: 'space' });
  await runScript();
  expect(newRun(core.run.mock.lastCall![0])!.redraws).toMatchObject([
    { status: 'done', file: 'seen.png' },
    { status: 'sent', requestId: late },
  ]);
});

test('a picture whose answer was lost arrives without another press, also where its scene has moved', async () => {
  await askPlan();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  core.asset.mockRejectedValueOnce(new Error('gone')).mockRejectedValueOnce(new Error('gone'));
  await previewScene(2);
  core.asset.mockResolvedValue({ ok: true, kind: 'image', file: 'late.png' });
  cutPlan((planned) => dropScene(planned, 0));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(page.get().script!.planned.previews).toMatchObject([{ scene: 1, file: 'late.png' }]);
  expect(new Set(core.asset.mock.calls.map(([{ requestId }]) => requestId)).size).toBe(1);
  expect([core.asset.mock.calls.length, page.get().message]).toEqual([3, null]);
});

test('a voice whose answer was lost is fetched without another press, which then gets it by its id', async () => {
  await askPlan();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  core.voice.mockRejectedValueOnce(new Error('gone')).mockRejectedValueOnce(new Error('gone'));
  await listenScene(2);
  core.voice.mockResolvedValue({ ok: true, file: 'v.mp3', audioBase64: 'AA==' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect([core.voice.mock.calls.length, page.get().message]).toEqual([3, null]);
  cutPlan((planned) => dropScene(planned, 0));
  await listenScene(1);
  expect(new Set(core.voice.mock.calls.map(([{ requestId }]) => requestId)).size).toBe(1);
  expect(page.get().script).toMatchObject({ asked: {}, planned: { voices: [{ scene: 1, file: 'v.mp3' }] } });
});

test('what was ordered for a script arrives while that lies behind another one, or on a page that was emptied', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  core.asset.mockRejectedValue(new Error('gone'));
  core.voice.mockRejectedValueOnce(new Error('gone'));
  await askPlan();
  await previewScene(1);
  await askPlan();
  await previewScene(2);
  await listenScene(2);
  emptyWithUndo();
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'first.png' });
  core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file: 'second.png' });
  await vi.advanceTimersByTimeAsync(60_000);
  undoEmptying();
  const { script, earlierScripts } = page.get();
  expect([...earlierScripts, script].map((each) => each!.planned.previews)).toMatchObject([
    [{ scene: 1, file: 'first.png' }],
    [{ scene: 2, file: 'second.png' }],
  ]);
  const idsOf = (method: 'asset' | 'voice') => core[method].mock.calls.map(([{ requestId }]) => requestId);
  expect([idsOf('asset').slice(2), idsOf('voice')[1]]).toEqual([
    idsOf('asset').slice(0, 2),
    idsOf('voice')[0],
  ]);
});

test('who has reached a limit is told so beside the scene', async () => {
  await askPlan();
  core.asset.mockResolvedValue({ ok: false, reason: 'busy', limit: 'daily', unsent: true });
  await previewScene(1);
  expect(page.get().message).toMatchObject({ at: 1, text: AI_FAILURES.daily });
});

test('a picture for which the user has refused the terms is never ordered by itself', async () => {
  await askPlan();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  core.asset.mockResolvedValueOnce({ ok: false, reason: 'terms', unsent: true });
  const pressed = previewScene(1);
  await vi.waitUntil(() => sheets.get().waiting.length > 0);
  // Not even when the application is closed over the question.
  expect(page.get().script!.asked).toEqual({});
  endSheets('unreadable', 'no');
  await pressed;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(core.asset).toHaveBeenCalledOnce();
});

test('a script that the user has worked on stays, however old, also behind the one that he sees', async () => {
  core.load.mockResolvedValue({ ok: true });
  core.run.mockImplementation(async (run) => built(run));
  core.voice.mockResolvedValue({ ok: true, file: 'v.mp3' });
  for (const work of [
    () => editPlan((planned) => setSceneLine(planned, 1, '고친 말')),
    () => listenScene(1),
    runScript,
    () => {},
    () => {},
  ]) {
    editInput({ text: `${core.plan.mock.calls.length}번째 이야기` });
    await askPlan();
    await work();
  }
  await pageKept();
  vi.setSystemTime(Date.now() + 8 * 24 * 60 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  const { script, earlierScripts } = (await nextStart()).page.get();
  expect([...earlierScripts, script].map((each) => each!.input.text.slice(0, 1))).toEqual([
    '0',
    '1',
    '2',
    '4',
  ]);
});

test('a line is heard once for each voice, and the run takes over that of the chosen one', async () => {
  await askPlan();
  core.voice.mockResolvedValue({ ok: true, file: 'v.mp3', audioBase64: 'AA==' });
  core.run.mockResolvedValue({ ok: false, reason: 'space' });
  const heardInRun = async () => {
    await runScript();
    return (core.run.mock.lastCall![0] as unknown as ScratchRunRequest).scenes[2]!.voicePreview?.file;
  };
  await listenScene(2);
  await listenScene(2);
  expect([core.voice.mock.calls.length, await heardInRun()]).toEqual([1, 'v.mp3']);
  page.set({ voiceId: 'v-0123456789' });
  expect(await heardInRun()).toBeUndefined();
  page.set({ voiceId: undefined });
  expect(await heardInRun()).toBe('v.mp3');
});

test('a picture that was drawn again comes back', async () => {
  await askPlan();
  const shown = () => page.get().script!.planned.previews!.find(({ scene }) => scene === 1)!.file;
  const seen = [];
  for (const file of ['first.png', 'second.png']) {
    core.asset.mockResolvedValueOnce({ ok: true, kind: 'image', file });
    await previewScene(1);
    seen.push(shown());
  }
  for (let press = 0; press < 2; press += 1) {
    backToEarlierPicture(1);
    seen.push(shown());
  }
  expect(seen).toEqual(['first.png', 'second.png', 'first.png', 'second.png']);
});

test('a project that can’t be read is never written over, and a made video tells what it lacks', async () => {
  await askPlan();
  const sceneFacts = ['image', 'stock', 'card', 'card'].map((want) => ({ want, got: 'card' }));
  core.run.mockImplementation(async (run) => built(run, { silent: [1, 3], sceneFacts }));
  core.resume.mockImplementation(() => core.run(core.run.mock.calls[0]![0]));
  core.load.mockResolvedValueOnce({ ok: false, reason: 'corrupt' }).mockRejectedValueOnce(new Error('busy'));
  await runScript();
  const { flow } = runs.get().paused!.view;
  await resumeRun(flow);
  expect([runs.get().paused?.reason, core.create.mock.calls, core.made.mock.calls]).toEqual([
    'project',
    [],
    [],
  ]);

  core.load.mockResolvedValue({ ok: false, reason: 'not-found' });
  await resumeRun(flow);
  expect(core.made).toHaveBeenCalledWith({ flow, projectId: 'made' });
  // There is another film of this title.
  expect(core.create.mock.lastCall![0].name).toBe('첫마디 · 제목');
  expect(page.get().input.text).toBe('');
  expect(placeNow()).toEqual({ screen: 'editor', projectId: 'made' });
  expect(madeNews.get().news?.lacks).toBe('장면 2, 4에는 목소리가 없어요 · 다시 볼 장면이 2개 있어요');

  // The user has deleted the project.
  await openMade(runs.get().made!);
  expect([core.create.mock.calls.length, placeNow().projectId]).toEqual([2, 'made']);
  core.resume.mockResolvedValue({ ok: false, reason: 'notfound' });
  writtenFeels.set(runs.get().made!.take!.first.run, [{}]);
  await openMade(runs.get().made!);
  expect(runs.get()).toMatchObject({ paused: null, made: { lacks: RESULT.gone }, earlierFilms: [] });
});

test('the script of a film that was stopped or is finished can be corrected, and keeps what still fits', async () => {
  await askPlan();
  core.run.mockResolvedValueOnce({ ok: false, reason: 'cancelled', paused: true });
  await runScript();
  const { flow } = runs.get().paused!.view;
  // Without it, the page would offer to write the same script once more.
  expect(page.get().script!.settings.flow).toBe(flow);
  editPlan((planned) => setSceneLine(planned, 1, '지금 36,000원이에요.'));
  core.load.mockResolvedValue({ ok: true });
  core.run.mockImplementation(async (run) => built(run));
  await goOn(flow);
  const { plan, ...request } = core.run.mock.lastCall![0] as unknown as ScratchRunRequest;
  expect([plan.scenes[1]!.text, request]).toMatchObject(['지금 36,000원이에요.', { flow, corrected: true }]);
  expect(page.get().script).toBeNull();

  backToEarlierScript();
  await runScript();
  const [next] = core.run.mock.lastCall!;
  expect([next.from, next.flow === flow]).toEqual([flow, false]);

  // So can those of the films before it.
  editInput({ text: '강아지 이야기' });
  await askPlan();
  await runScript();
  const topics = [1, 2].map(() => {
    backToEarlierScript();
    return page.get().script!.input.text;
  });
  expect(topics).toEqual(['강아지 이야기', '고양이 이야기']);
});

test('the script of a film shows its pictures, first those that were chosen in the editor, and orders none again', async () => {
  await makeFilm();
  const scenes = [0, 1, 2, 3].map((id) => ({ id, text: '', prompt: '', file: `${id}.png`, isDrawn: id < 3 }));
  const pictures = ['0.png', '1.png', '2.png', 'new.png', 'new.mp4'].map((file) => ({
    file,
    requestId: file,
  }));
  core.pictures.mockResolvedValue({ ok: true, projectId: 'made', scenes, pictures });
  const choose = (...images: (string | undefined)[]) =>
    core.load.mockResolvedValue({
      ok: true,
      project: { clips: [], source: { scratch: { scenes: images.map((image) => ({ image })) } } },
    });
  const shown = async () => {
    await showAsFilmed();
    const { planned, request } = page.get().script!;
    const { scenes, picks } = prepareRun(planned, request, page.get().input, page.get().script!.settings);
    return scenes.map(({ preview }, at) => `${picks[at]} ${preview}`);
  };
  choose(undefined, undefined, 'new.png', 'new.mp4');
  backToEarlierScript();
  cutPlan((planned) => dropScene(planned, 1));
  editPlan((planned) => setSceneLine(planned, 0, '강아지가 우산을 써요.'));
  expect(await shown()).toEqual(['image 0.png', 'image new.png', 'video new.mp4']);
  // Whoever goes back to a picture in the script keeps it, until he chooses again in the editor.
  backToEarlierPicture(1);
  expect((await shown())[1]).toBe('image 2.png');
  choose('new.png', undefined, 'new.png', 'new.mp4');
  expect((await shown()).slice(0, 2)).toEqual(['image new.png', 'image 2.png']);
});

test.each([
  ['커피는 ', '이에요.'],
  // The user had written this line anew before it was filmed.
  ['한 잔에 ', '만 받아요.'],
])('a film’s script has its lines as they were corrected last, in either of them: %s…%s', async (...line) => {
  const lineOf = (price: string) => line.join(price);
  const script = ['어서 오세요.', '커피는 3,000원이에요.', '11시에 닫아요.', '또 오세요.'];
  const plan = planOf(
    script.map((text) => ({ text })),
    'cartoon',
  );
  core.plan.mockResolvedValueOnce({ ok: true, plan: { ...plan, hook: '커피 3,000원' } });
  await makeFilm();
  backToEarlierScript();
  const edit = (scene: number, text: string) => editPlan((planned) => setSceneLine(planned, scene, text));
  edit(1, lineOf('3,000원'));
  const scenes = page.get().script!.planned.plan.scenes.map(({ id, text }) => ({ id, text, prompt: '' }));
  core.pictures.mockResolvedValue({ ok: true, projectId: 'made', scenes, pictures: [] });
  const correctFilm = async (price: string) => {
    const lines = script.with(1, lineOf(price));
    const spans = lines.map((_, at) => ({ start: at * 2, end: at * 2 + 2 }));
    const cuts = lines.map((text, at) => ({ sourceStart: at * 2, captions: [{ fromSeconds: 0, text }] }));
    const project = { source: { scratch: { scenes: spans } }, clips: [{ segments: cuts }] };
    core.load.mockResolvedValue({ ok: true, project });
    await showAsFilmed();
    const next = preparedRun(page.get().script!, page.get()).plan;
    return [next.hook, ...next.scenes.slice(1, 3).map(({ text }) => text)];
  };
  edit(2, '10시에 닫아요.');
  expect(await correctFilm('3,500원')).toEqual(['커피 3,500원', lineOf('3,500원'), '10시에 닫아요.']);
  edit(1, lineOf('3,900원'));
  expect((await correctFilm('3,500원'))[1]).toBe(lineOf('3,900원'));
  expect((await correctFilm('4,000원'))[1]).toBe(lineOf('4,000원'));
});

test('a picture that a stopped film has ordered comes with the same press, and not by itself', async () => {
  await askPlan();
  const ordered = crypto.randomUUID();
  const { prompt } = preparedRun(page.get().script!, page.get()).scenes[2]!;
  core.pictures.mockResolvedValue({ ok: true, scenes: [{ id: 2, prompt, ordered }], pictures: [] });
  core.asset.mockResolvedValue({ ok: true, kind: 'image', file: 'late.png' });
  await showAsFilmed();
  expect(core.asset).not.toHaveBeenCalled();
  await previewScene(2);
  expect(core.asset.mock.calls).toMatchObject([[{ requestId: ordered }]]);
});

test('after a film, its own script comes back, and not the one from before a scene was taken out', async () => {
  await askPlan();
  cutPlan((planned) => dropScene(planned, 1));
  editPlan((planned) => setSceneLine(planned, 2, '한 컵에 1,200원이에요.'));
  core.load.mockResolvedValue({ ok: true });
  core.run.mockImplementation(async (run) => built(run));
  page.set({ voiceId: 'v-0123456789' });
  await runScript();
  // Whoever empties the page for the next film still corrects this one.
  editInput({ text: '강아지 이야기' });
  emptyWithUndo();
  backToEarlierScript();
  expect(page.get().script!.planned.plan.scenes.map(({ text }) => text)).toContain('한 컵에 1,200원이에요.');
  // In another voice, all lines would be read anew.
  expect(page.get().voiceId).toBe('v-0123456789');
});

test('scripts that are left when a film is ready come back with their photos and the voice that was heard', async () => {
  const [first, second] = ['a', 'b'].map((path) => [{ path, base64: path, width: 1, height: 1 }]);
  editInput({ photos: first });
  page.set({ voiceId: 'v-0123456789' });
  await askPlan();
  core.voice.mockResolvedValue({ ok: true, file: 'v.mp3' });
  await listenScene(1);
  editInput({ photos: second });
  page.set({ voiceId: undefined });
  await askPlan();
  await listenScene(1);
  await askPlan();
  core.load.mockResolvedValue({ ok: true });
  core.run.mockImplementation(async (run) => built(run));
  await runScript();
  expect(page.get()).toMatchObject({ script: null, input: { photos: [] } });
  backToEarlierScript();
  // The film's own script comes first, since its film may have to be corrected.
  expect(page.get().script).toMatchObject({ isMade: true, input: { text: '고양이 이야기', photos: second } });
  for (let press = 0; press < 2; press += 1) backToEarlierScript();
  expect(page.get()).toMatchObject({ voiceId: 'v-0123456789', input: { photos: first } });
  const next = await nextStart();
  next.backToEarlierScript();
  expect(next.page.get()).toMatchObject({ voiceId: undefined, input: { photos: second } });
});

test('a new link tells its own price, also where a script has come back with an earlier link', async () => {
  const tell = (title: string, price: number) =>
    core.read.mockResolvedValueOnce({ ok: true, url: title, title, text: title, facts: { price } });
  tell('텀블러', 32_000);
  await readInputLink('tumbler.test');
  await askPlan();
  await askPlan();
  core.load.mockResolvedValue({ ok: true });
  core.run.mockImplementation(async (run) => built(run));
  await runScript();
  backToEarlierScript();
  expect(page.get().input.product).toMatchObject({ name: '텀블러', price: 32_000 });
  tell('머그컵', 5000);
  await readInputLink('mug.test');
  expect(page.get().input.product).toEqual({ name: '머그컵', price: 5000 });
});

test('a late script says when it was written for other material than the page shows', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  core.plan.mockResolvedValueOnce({ ok: false, reason: 'unavailable' });
  await askPlan();
  editInput({ text: '강아지 이야기' });
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  const next = await nextStart();
  for (const state of [page.get(), next.page.get()])
    expect([state.script!.input.text, isOutdated(state)]).toEqual(['고양이 이야기', true]);
});

test('a link that is still being read when a film is ready stays for the next one', async () => {
  await askPlan();
  const [end, link] = [held<object>(), held<object>()];
  core.run.mockReturnValue(end.promise);
  core.read.mockReturnValue(link.promise);
  const running = runScript();
  const reading = readInputLink('next.test');
  end.answer(built(core.run.mock.lastCall![0]));
  await running;
  link.answer({ ok: true, url: 'next', text: '다음 글' });
  await reading;
  expect(page.get()).toMatchObject({ reading: 0, script: null, input: { link: { url: 'next' } } });
});

test('the other versions of a film are still there when the next script comes', async () => {
  await makeFilm();
  const written = held<object>();
  core.plan.mockReturnValueOnce(written.promise);
  const asked = askFeels();
  await vi.waitUntil(() => core.plan.mock.calls.length === 2);
  editInput({ text: '강아지 이야기' });
  await askPlan();
  written.answer(feelsAnswer('calm'));
  await asked;
  await askPlan();
  const { made, feels } = runs.get();
  expect([feels?.state, choicesOf(made!.take!).map(({ key }) => key)]).toEqual(['ready', ['calm']]);
  expect(page.get().script).not.toBeNull();
  const next = await nextStart();
  expect(next.choicesOf(next.runs.get().made!.take!)).toEqual(choicesOf(made!.take!));

  const captions = [
    { fromSeconds: 0, text: made!.take!.first.run.plan.scenes[0]!.text.replace(/^\S+/, '고친말') },
  ];
  const project = {
    source: { scratch: { scenes: [{ start: 0, end: 2 }] } },
    clips: [{ segments: [{ sourceStart: 0, captions }] }],
  };
  core.load.mockResolvedValue({ ok: true, project });
  const shown = () => [runs.get().feels?.state, choicesOf(runs.get().made!.take!).map(({ key }) => key)];
  core.plan.mockResolvedValueOnce({ ok: false, reason: 'unavailable' });
  await askFeels();
  expect(shown()).toEqual(['earlier', ['calm']]);
  core.plan.mockResolvedValueOnce(feelsAnswer('punchy'));
  await askFeels();
  expect(shown()).toEqual(['ready', ['punchy']]);

  captions[0]!.text = captions[0]!.text.replace(/^\S+/, '또고친말');
  runs.set({ feels: { state: 'ready', picked: 'punchy' } });
  await runFeel();
  expect([shown()[0], core.seed.mock.calls]).toEqual(['earlier', []]);
});

test('another version of a film has a script of its own, which is corrected without ordering its pictures', async () => {
  await makeFilm();
  core.plan.mockResolvedValueOnce(feelsAnswer('calm'));
  await askFeels();
  runs.set({ feels: { state: 'ready', picked: 'calm' } });
  const seeded = { kind: 'image', file: 'seed.png' };
  const scenes = {
    0: seeded,
    1: { ...seeded, credit: { text: 'Ann' } },
    2: { kind: 'video', file: 'seed.mp4' },
  };
  core.seed.mockResolvedValueOnce({ ok: true, scenes });
  await runFeel();
  const { flow } = runs.get().made!;
  backToEarlierScript();
  // Its film was stopped.
  const drawn = { id: page.get().script!.planned.plan.scenes[0]!.id, file: 'seed.png', isDrawn: true };
  const pictures = [{ file: 'seed.png', requestId: 'copy', thumb: 'small' }];
  core.pictures.mockResolvedValueOnce({ ok: true, scenes: [drawn], pictures });
  await showAsFilmed();
  expect(page.get().script!.planned.previews![0]).toMatchObject({ file: 'seed.png', thumb: 'small' });
  editPlan((planned) => setSceneLine(planned, 0, '고친 말'));
  await runScript();
  const run = core.run.mock.lastCall![0] as unknown as ScratchRunRequest & { from: string };
  expect(run.from).toBe(flow);
  expect(run.plan.scenes.map(({ text }, at) => [text, run.picks[at], run.scenes[at]!.preview])).toEqual([
    ['고친 말', 'image', 'seed.png'],
    // The photographer is named again.
    ['다른 말', 'stock', undefined],
    ['다른 말', 'video', 'seed.mp4'],
  ]);
});

test('the other versions of a film stay within reach while the next film is made, and after it', async () => {
  await makeFilm();
  core.plan.mockResolvedValueOnce(feelsAnswer('calm'));
  await askFeels();
  const versions = choicesOf(runs.get().made!.take!);
  const start = await nextStart();
  start.runs.set({ feels: { state: 'ready', picked: 'calm' } });
  core.seed.mockResolvedValueOnce({ ok: true, scenes: {} });
  core.run.mockReturnValueOnce(new Promise(() => {}));
  void start.runFeel();
  await vi.waitUntil(() => core.run.mock.calls.length === 2);
  const begun = core.run.mock.lastCall![0];
  const afterPowerCut = await nextStart();
  afterPowerCut.runs.set({ feels: { state: 'ready', picked: 'calm' } });
  // The core has a record of this flow.
  core.seed.mockResolvedValueOnce({ ok: false, reason: 'busy' });
  core.resume.mockResolvedValueOnce(built(begun));
  await afterPowerCut.runFeel();
  expect([core.run.mock.calls.length, core.resume.mock.calls]).toEqual([2, [[{ flow: begun.flow }]]]);
  expect(afterPowerCut.runs.get().made).toMatchObject({ flow: begun.flow, take: { feel: 'calm' } });
  editInput({ text: '강아지 이야기' });
  await askPlan();
  const end = held<object>();
  core.run.mockReturnValueOnce(end.promise);
  const running = runScript();
  await vi.waitUntil(() => runs.get().progress);
  const afterCut = await nextStart();
  expect(afterCut.choicesOf(afterCut.runs.get().made!.take!)).toEqual(versions);

  end.answer(built(core.run.mock.lastCall![0]));
  await running;
  const [first] = runs.get().earlierFilms;
  expect([versions.length, choicesOf(first!.take!)]).toEqual([1, versions]);
  backToEarlierFilm();
  expect(runs.get()).toMatchObject({ made: first, earlierFilms: [{ title: PLAN.plan.title }] });

  // No versions were ordered for the second film, so the next script takes its place.
  backToEarlierFilm();
  editInput({ text: '토끼 이야기' });
  await askPlan();
  expect(runs.get().made).toBe(first);

  core.run.mockResolvedValueOnce({ ok: false, reason: 'cancelled', paused: true });
  await runScript();
  expect(runs.get()).toMatchObject({ paused: { hasRecord: true }, made: first });
  runs.set({ earlierFilms: [first!] });
  backToEarlierFilm();
  expect(runs.get().paused).not.toBeNull();
});

test('the home screen goes on with a stopped film as its script was corrected before the restart', async () => {
  await askPlan();
  core.run.mockResolvedValue({ ok: false, reason: 'cancelled', paused: true });
  await runScript();
  const { flow } = runs.get().paused!.view;
  backToEarlierScript();
  editPlan((planned) => setSceneLine(planned, 1, '지금 36,000원이에요.'));
  vi.resetModules();
  (await import('#ui/account/auth-store.ts')).auth.set(auth.get());
  await (await import('./run-flow.ts')).goOn(flow);
  const { plan } = core.run.mock.lastCall![0] as unknown as ScratchRunRequest;
  expect([plan.scenes[1]!.text, core.resume.mock.calls]).toEqual(['지금 36,000원이에요.', []]);
});

test('the other versions of a film stay within reach when its script is corrected and made anew', async () => {
  await makeFilm();
  core.plan.mockResolvedValueOnce(feelsAnswer('calm'));
  await askFeels();
  const first = runs.get().made!;
  backToEarlierScript();
  await runScript();
  expect(runs.get().made!.flow).not.toBe(first.flow);
  expect(runs.get().earlierFilms).toEqual([first]);
});

test.each([
  ['goes on', true],
  ['was stopped', false],
])(
  'after a restart, the page shows its film that %s instead of offering a second order',
  async (_, running) => {
    await askPlan();
    core.run.mockReturnValue(new Promise(() => {}));
    void runScript();
    const { flow } = page.get();
    editInput({ text: 'typed while the film is made' });
    const next = await nextStart();
    runs.set({ progress: null });
    const rows = ['another', flow].map((each) => ({ flow: each, done: 9, all: 13, at: 0, running }));
    core.runs.mockResolvedValue({ ok: true, runs: rows });
    core.resume.mockReturnValue(new Promise(() => {}));
    await (await import('./run-flow.ts')).showOwnFilm();
    const { progress, paused } = next.runs.get();
    expect([progress?.flow, paused?.view.flow]).toEqual(running ? [flow, undefined] : [undefined, flow]);
    expect(core.resume.mock.calls).toEqual(running ? [[{ flow }]] : []);
  },
);

test('other versions can be ordered after restarts while a film is made, and once it is there', async () => {
  const planId = crypto.randomUUID();
  core.plan.mockResolvedValueOnce({ ...PLAN, planId });
  await askPlan();
  core.run.mockReturnValue(new Promise(() => {}));
  void runScript();
  const [run] = core.run.mock.lastCall!;
  const next = await nextStart();
  runs.set({ progress: null });
  core.load.mockResolvedValue({ ok: true });
  core.resume.mockResolvedValue(built(run));
  await (await import('./run-flow.ts')).resumeRun(run.flow as string);
  const film = { feels: null, made: { projectId: 'made', take: { first: { run: { planId } } } } };
  expect(next.runs.get()).toMatchObject(film);
  expect((await nextStart()).runs.get()).toMatchObject(film);
});

test('a run that ends after the user has left takes nobody away from their screen', async () => {
  await askPlan();
  const end = held<object>();
  core.run.mockReturnValue(end.promise);
  const running = Promise.all([runScript(), runScript()]);
  go({ screen: 'tools' });
  end.answer(built(core.run.mock.lastCall![0]));
  await running;
  expect([core.run.mock.calls.length, placeNow().screen, madeNews.get().news?.projectId]).toEqual([
    1,
    'tools',
    'made',
  ]);
  expect(runs.get().made?.take?.first.projectId).toBe('made');
  expect(page.get().input.text).toBe('');
});
