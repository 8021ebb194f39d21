import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { captionsOf, translatedScript } from '#editing/translation/translate-captions.ts';
import type { Caption, Clip, Project } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { sampleProject, wordsMeasured } from '#shared/testing/sample-project.ts';
import type { TranslateRequest } from '#shared/translation.ts';
import { buildStageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { auth, userKey } from '#ui/account/auth-store.ts';
import { MAKE_TEXTS, SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { activity, pageLosses } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import { makeTranslatedCopy, translateClip, translating } from '#ui/features/translate/translate-clip.ts';
import { fetchOrderedVoices, speakNarration } from './arriving-voices.ts';

import { fitNarrations, fittedNarration } from './join-lines.ts';
import { NARRATION_TEXTS, REVOICE_TEXTS } from './ko-narration.ts';
import {
  redoLine,
  retryFailedLine,
  speakAllLines,
  takeVoiceBack,
  translateForNarration,
} from './narration-actions.ts';
import {
  isRereadAsWhole,
  keepEarlierVoices,
  manner,
  narrating,
  replaceText,
  setText,
  takeTextBack,
  textOf,
} from './narration-store.ts';
import { orderedVoices } from './ordered-voices.ts';
import { deleteOwnVoice, keepRecording, ownVoices, sendRecording, startConsent } from './own-voices.ts';
import { removeNarration } from './remove-narration.ts';
import { changeVoice, dubClip } from './revoice.ts';

vi.mock('./narration-audio.ts', () => ({ audioSecondsOf: async () => 1, readNarration: async () => '' }));

let refused: string[] = [];
const speak = vi.fn(async ({ text }: { text: string }) => ({ ok: !refused.includes(text), path: text }));
const VOICE = { ok: true, path: 'voice', trimmed: 0 };
const voice = vi.fn(async (_request: object) => VOICE);
const translate = vi.fn(async ({ lines }: TranslateRequest) => ({ ok: true, lines }));
const keep = vi.fn(async () => ({ ok: true, kept: 1 }));
/** The film leaves out the second half of each of these cuts. */
let halved: string[] = [];
const captions = vi.fn(async ({ candidate }: RenderPayload) => {
  const renderedSegments = candidate!.segments!.map(
    ({ id, sourceStartSeconds: start, sourceEndSeconds: end }) => ({
      id,
      startSeconds: start,
      endSeconds: halved.includes(id!) ? (start + end) / 2 : end,
    }),
  );
  return { timeMap: buildStageTimeMap({ renderedSegments }) };
});
/** The projects on the disk. */
let files = new Map<string, Project>();
vi.stubGlobal('qxDesktop', {
  shorts: {
    tts: {
      speak,
      stitch: async () => ({ ok: true, path: 'track' }),
      keep,
      read: async () => ({ ok: false }),
    },
    ai: { voice },
    translate,
    silence: { estimate: async () => null },
    stage: { captions },
  },
  project: {
    load: async ({ id }: { id: string }) => ({ ok: files.has(id), project: files.get(id) }),
    save: async ({ id, project }: { id: string; project: Project }) => ({ ok: files.set(id, project) }),
  },
});

const clip = sampleProject.clips[0]!;
const narration = () => editor.get().clip!.design.narration;
const told = () => narrating.get().told?.outcome.text;

const project: Project = {
  ...sampleProject,
  clips: [{ ...clip, design: { ...clip.design, silenceTrimMode: 'off' } }],
};

beforeEach(() => {
  files = new Map([[project.id, project]]);
  editor.open(project);
  manner.set({ lang: 'en', voice: 'w1' });
  narrating.set({ earlierVoices: {} });
  vi.clearAllMocks();
  refused = [];
  halved = [];
});

test('sentences that failed side by side come back in their order, whichever is tried first', async () => {
  setText(clip.id, 'A! B! C! D! E!');
  refused = ['B!', 'C!', 'E!'];
  await speakAllLines();
  refused = [];
  for (const index of [1, 1, 0]) await retryFailedLine(index);
  expect(narration()?.lines?.map(({ text }) => text)).toEqual(['A!', 'B!', 'C!', 'D!', 'E!']);
});

test('a sentence that the narration lacks is also told at the next start', async () => {
  setText(clip.id, 'A! 9,900원. C!');
  refused = ['9,900원.'];
  await speakAllLines();
  vi.resetModules();
  const next = await import('./narration-store.ts');
  expect(next.narrating.get().failed[clip.id]).toEqual([{ text: '9,900원.', after: 1 }]);
});

test('a narration that is taken back while a line is spoken stays away', async () => {
  setText(clip.id, 'A! B!');
  await speakAllLines();
  const redone = redoLine(1, 1.1, 'speed');
  editor.undo();
  await redone;
  expect(narration()).toBeUndefined();
});

test('a narration whose clip is deleted for a moment says how to get it', async () => {
  setText(clip.id, 'A! B!');
  const running = speakAllLines();
  editor.dispatch({ type: 'remove-clip', clipId: clip.id });
  await running;
  editor.undo();
  expect(told()).toBe(NARRATION_TEXTS.clipGone);
});

test('a stop frees the panel at once, and the late answer neither speaks on nor disturbs the next run', async () => {
  const answers: (() => void)[] = [];
  const hang = () =>
    new Promise<never>((done) => answers.push(() => done({ ok: true, path: 'late' } as never)));
  speak.mockImplementationOnce(hang).mockImplementationOnce(hang);
  setText(clip.id, 'A! B!');
  const stopped = speakAllLines();
  await vi.waitUntil(() => answers[0]);
  narrating.get().stopper!.stop();
  setText(clip.id, 'C! D!');
  const next = speakAllLines();
  await vi.waitUntil(() => answers[1]);
  answers[0]!();
  await stopped;
  expect([narration(), narrating.get().busy, told()]).toEqual([
    undefined,
    'all',
    expect.stringContaining('1번째'),
  ]);
  answers[1]!();
  await next;
  expect(speak.mock.calls.map(([{ text }]) => text)).toEqual(['A!', 'C!', 'D!']);
});

test("whoever signs in doesn't pay for the rest of another user's narration, who loses nothing by signing in again", async () => {
  const sign = (email: string | null) => auth.set({ state: { signedIn: email !== null, email } as never });
  onTestFinished(() => {
    auth.set({ state: null });
    speak.mockReset();
  });
  const signedInAfter: Record<string, string | null> = { 'A!': null, 'B!': 'minsu', 'C!': 'jiyoung' };
  speak.mockImplementation(async ({ text }) => {
    sign(signedInAfter[text] ?? null);
    return { ok: true, path: text };
  });
  sign('minsu');
  setText(clip.id, 'A! B! C! D! E!');
  await speakAllLines();
  expect(narration()?.lines?.map(({ text }) => text)).toEqual(['A!', 'B!', 'C!']);
  expect(narrating.get().failed[clip.id]?.map(({ text }) => text)).toEqual(['D!', 'E!']);
});

test('nothing is spoken of a text that could not be joined', async () => {
  setText(clip.id, 'A! '.repeat(101));
  await speakAllLines();
  expect([speak.mock.calls, told()]).toEqual([[], expect.stringContaining('100문장')]);
});

const edit = (title: string) => editor.dispatch({ type: 'rename-clip', clipId: clip.id, title });
const leaveFor = (next: () => void) => () => {
  files.set(project.id, editor.get().project);
  next();
};
const MEANWHILE: [string, () => void][] = [
  ['edits the clip', () => edit('바다 2')],
  ['closes the project', leaveFor(editor.close)],
  ['opens another one', leaveFor(() => editor.open({ ...project, id: 'other' }))],
];
const ORDERS: [string, () => Promise<void>, (clips: Clip[]) => unknown, unknown][] = [
  ['a narration', speakAllLines, ([own]) => own!.design.narration?.lines?.length, 2],
  ['another voice', () => changeVoice('e1'), ([own]) => own!.design.narration?.path, 'voice'],
  ['a dub', () => dubClip('hd'), ([own]) => own!.design.narration?.path, 'voice'],
  ['a translation', () => translateClip('en'), ([own]) => translatedScript(own!, 'en') !== '', true],
  ['a translated clip', () => makeTranslatedCopy('en'), (clips) => clips.length, 2],
];

test.each(ORDERS.flatMap(([name, ...order]) => MEANWHILE.map(([does, act]) => ({ name, does, order, act }))))(
  '$name arrives when the user $does meanwhile',
  async ({ order: [run, read, expected], act }) => {
    setText(clip.id, 'A! B!');
    const running = run();
    act();
    await running;
    const { project: open } = editor.get();
    const { clips } = open.id === project.id ? open : files.get(project.id)!;
    expect(read(clips)).toBe(expected);
    expect(files.has('other')).toBe(false);
  },
);

test('a translated clip that a full disk delays comes by itself, so nobody is told to pay for another', async () => {
  vi.useFakeTimers();
  vi.spyOn(qxDesktop!.project, 'save').mockRejectedValueOnce(new Error('ENOSPC'));
  const running = makeTranslatedCopy('en');
  editor.close();
  await running;
  expect(translating.get().outcome?.text).toBe(SAVE_TEXTS.waiting);
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  expect(files.get(project.id)!.clips).toHaveLength(2);
});

test('a late voice waits while others are made, and for a deleted clip that an undo brings back', async () => {
  voice.mockImplementationOnce(async () => {
    editor.dispatch({ type: 'remove-clip', clipId: clip.id });
    return { ok: true, path: 'dub', trimmed: 0 };
  });
  await dubClip('hd');
  editor.undo();
  await changeVoice('e1');
  expect([narration()?.path, earlierPaths()]).toEqual(['voice', ['dub']]);
});

test('a voice stays with the cuts for which it was made, until the user wants it all the same', async () => {
  const { id, sourceStart, sourceEnd } = clip.segments[0]!;
  const trim = (end: number) =>
    editor.dispatch({
      type: 'trim-segment',
      clipId: clip.id,
      segmentId: id,
      sourceStart,
      sourceEnd: end as typeof sourceEnd,
    });
  let losses: string[] | undefined;
  voice.mockImplementationOnce(async () => {
    trim(sourceEnd - 1);
    losses = pageLosses();
    return VOICE;
  });
  await changeVoice('e1');
  // The next page fetches the voice, so closing needn't ask.
  expect([losses, narration(), editor.get().notice]).toEqual([
    [],
    undefined,
    expect.objectContaining({ text: REVOICE_TEXTS.late, action: expect.anything() }),
  ]);
  await editor.get().notice!.action!.onClick();
  expect(narration()?.path).toBe('voice');
});

test('a dub of a line that was corrected meanwhile waits for the user, and one in the clip no longer fits', async () => {
  const correct = (text: string) =>
    editor.dispatch({ type: 'edit-caption-text', clipId: clip.id, captionId: 'a-w0', text });
  const heard = clip.segments[0]!.captions.map(({ fromSeconds: from }) => ({ from, seconds: 1 }));
  const dub = { ...VOICE, heard };
  editor.dispatch({ type: 'remove-segment', clipId: clip.id, segmentId: 'b' });
  voice.mockImplementationOnce(async () => {
    correct('3,800원이에요');
    return dub;
  });
  await dubClip('hd');
  expect([narration(), editor.get().notice?.text]).toEqual([undefined, REVOICE_TEXTS.late]);

  voice.mockResolvedValueOnce(dub);
  await dubClip('hd');
  const isOff = async () => {
    const { project: now, clip: open } = editor.get();
    return 'isOff' in (await fittedNarration(now, open!, narration()!));
  };
  expect(await isOff()).toBe(false);
  correct('3,700원이에요');
  expect(await isOff()).toBe(true);
});

test.each([
  ['another voice', () => changeVoice('e1')],
  ['a dub', () => dubClip('hd')],
])('%s that was removed is asked for as before, and another one only on request', async (_, run) => {
  await run();
  removeNarration();
  await run();
  expect(narration()?.path).toBe('voice');
  expect(editor.get().notice).toBeNull();
  await run();
  const { text, action } = editor.get().notice!;
  expect(text).toBe(REVOICE_TEXTS.same);
  voice.mockResolvedValueOnce({ ...VOICE, path: 'another' });
  await action!.onClick();
  const [[first], ...others] = voice.mock.calls as unknown as [[object], ...unknown[]];
  expect(others).toEqual([[first], [first], [{ ...first, besides: 'voice' }]]);
  const heard = [narration()?.path];
  for (const _back of [1, 2]) {
    await takeVoiceBack(editor.get().clip!);
    heard.push(narration()?.path);
  }
  expect(heard).toEqual(['another', 'voice', 'another']);
  // Its file was deleted.
  keep.mockResolvedValueOnce({ ok: true, kept: 0 });
  await takeVoiceBack(editor.get().clip!);
  expect([narration()?.path, told()]).toEqual(['another', NARRATION_TEXTS.earlierGone]);
});

test.each([
  { name: 'another voice', run: () => changeVoice('e1'), asks: 1 },
  // The core has all lines of the dub, and puts them together anew.
  { name: 'a dub', run: () => dubClip('hd'), asks: 2 },
])('$name follows later cuts for nothing, until they bring new speech', async ({ run, asks }) => {
  const [, second] = clip.segments[0]!.captions;
  const secondAt: number = second!.fromSeconds;
  const heard = [0, secondAt].map((from) => ({ from, seconds: 1 }));
  for (let ask = 0; ask < asks; ask++) voice.mockResolvedValueOnce({ ...VOICE, heard } as never);
  const fitted = async () => {
    const { project: now, clip: open } = editor.get();
    return fittedNarration(now, open!, open!.design.narration!);
  };
  editor.dispatch({ type: 'remove-segment', clipId: clip.id, segmentId: 'b' });
  await run();
  const paid = narration()!;
  expect(await fitted()).toEqual({ narration: paid });

  const trim = { type: 'trim-segment', clipId: clip.id, segmentId: 'a', sourceEnd: 5 } as const;
  editor.dispatch({ ...trim, sourceStart: secondAt });
  expect(await fitted()).toEqual({ narration: { ...paid, path: 'track' } });
  // A film takes the sound that was cut. Whoever takes the cut back has the whole one again.
  const { measured } = await fitNarrations({ project: editor.get().project, clipIds: [clip.id] });
  measured!.forEach(editor.amend);
  expect(narration()?.path).toBe('track');
  editor.undo();
  expect(await fitted()).toEqual({ narration: paid });
  editor.redo();
  removeNarration();
  await run();
  expect(await fitted()).not.toHaveProperty('isOff');
  expect(voice).toHaveBeenCalledTimes(asks);

  editor.dispatch({ type: 'add-segment', clipId: clip.id, segmentId: 'new', sourceStart: 5, sourceEnd: 10 });
  expect(await fitted()).toMatchObject({ isOff: true });
  await run();
  expect([narration()?.path, voice.mock.calls.length]).toEqual(['voice', asks + 1]);
});

test('an earlier voice comes back over other cuts only if the user wants it all the same', async () => {
  const back = () => takeVoiceBack(editor.get().clip!);
  await dubClip('hd');
  editor.dispatch({ type: 'move-segment', clipId: clip.id, segmentId: 'b', toIndex: 0 });
  voice.mockResolvedValueOnce({ ...VOICE, path: 'fitting' });
  await dubClip('hd');
  await back();
  const { text, action } = editor.get().notice!;
  expect([narration()?.path, text]).toEqual(['fitting', NARRATION_TEXTS.earlierCuts]);
  await action!.onClick();
  expect(narration()?.path).toBe('voice');
  await back();
  expect(narration()?.path).toBe('fitting');
});

test('a narration and a dub that others have replaced can be taken back', async () => {
  const heard = () =>
    narration()
      ?.lines?.map(({ text }) => text)
      .join(' ') ?? 'dub';
  const read = (text: string) => {
    setText(clip.id, text);
    return speakNarration();
  };
  await read('A!');
  await dubClip('hd');
  await read('B!');
  expect(editor.get().notice?.text).toBe(NARRATION_TEXTS.sourceStillOff);
  await read('C!');
  // At the next start, the clean-up of sounds leaves them.
  await keepEarlierVoices();
  for (const path of ['A!', 'voice', 'B!']) expect(keep).toHaveBeenCalledWith({ paths: [path] });

  const back: string[] = [];
  for (const _ of [1, 2, 3]) {
    await takeVoiceBack(editor.get().clip!);
    back.push(heard());
  }
  expect(back).toEqual(['B!', 'dub', 'A!']);
});

test('a corrected text is told to be read as a whole, but not one that was read before or is all new', async () => {
  const texts = ['A! B! C!', 'A! D! C!'];
  for (const text of texts) {
    setText(clip.id, text);
    await speakNarration();
  }
  const corrected = [...texts, 'A! E! C!', 'F! G!'].filter((text) => {
    setText(clip.id, text);
    return isRereadAsWhole(editor.get().clip!);
  });
  expect(corrected).toEqual(['A! E! C!']);
  setText(clip.id, 'X! Y!');
  await speakAllLines();
  expect(isRereadAsWhole(editor.get().clip!)).toBe(true);
});

test('a text in the user’s own voice is read differently only when a line is read again', async () => {
  manner.set({ voice: '0a1b2c3d-0000-4000-8000-00000000000f' });
  setText(clip.id, 'A! B!');
  await speakAllLines();
  await speakAllLines();
  await redoLine(1, 1, 'again');
  const asked = voice.mock.calls.map(([request]) => request as { text: string; besides?: string });
  expect(asked.map(({ text, besides }) => [text, besides])).toEqual([
    ['A!', undefined],
    ['B!', undefined],
    ['A!', undefined],
    ['B!', undefined],
    ['B!', 'voice'],
  ]);
});

const earlierPaths = () =>
  narrating.get().earlierVoices[clip.id]?.map(({ narration: { path } }) => path) ?? [];
const LOST = { ok: false, reason: 'late' } as never;
function useLateVoice() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
}

/** Returns the edges of the cuts after a measurement. */
const measure = (by: number) => {
  editor.amend(wordsMeasured(by));
  return editor.get().clip!.segments.map(({ sourceStart, sourceEnd }) => [sourceStart, sourceEnd]);
};

test.each([
  ['another voice', () => changeVoice('e1')],
  ['a dub', () => dubClip('hd')],
])(
  '%s that was ordered before the word times were measured is laid in, and paid for once',
  async (_, run) => {
    useLateVoice();
    const before = measure(0.02);
    voice.mockImplementationOnce(async () => {
      expect(measure(0.07)).not.toEqual(before);
      return LOST;
    });
    await run();
    await run();
    await vi.advanceTimersByTimeAsync(2000);
    const [first, ...others] = voice.mock.calls;
    expect([narration()?.path, others]).toEqual(['voice', [first]]);
  },
);

test('once a lost voice waits at its clip, nothing says any more that it is coming', async () => {
  useLateVoice();
  voice.mockResolvedValueOnce(LOST);
  await changeVoice('e1');
  expect(told()).toBe(REVOICE_TEXTS.coming);
  editor.dispatch({ type: 'remove-clip', clipId: clip.id });
  await vi.advanceTimersByTimeAsync(2000);
  editor.undo();
  expect([earlierPaths(), told()]).toEqual([['voice'], undefined]);
});

test('a lost voice does not replace the one that the user has asked for since, even if that is the earlier one', async () => {
  useLateVoice();
  await changeVoice('e1');
  voice.mockResolvedValueOnce(LOST);
  await changeVoice('e2');
  await changeVoice('e1');
  voice.mockResolvedValueOnce({ ...VOICE, path: 'late' });
  await vi.advanceTimersByTimeAsync(2000);
  expect([narration()?.path, editor.get().notice?.text]).toEqual(['voice', REVOICE_TEXTS.late]);
  await takeVoiceBack(editor.get().clip!);
  expect(narration()?.path).toBe('late');
  await takeVoiceBack(editor.get().clip!);
  expect(narration()?.path).toBe('voice');
});

test('another voice waits for the word times, and for what the film leaves out', async () => {
  let end = () => {};
  vi.spyOn(timing, 'pendingFor').mockReturnValueOnce(true);
  vi.spyOn(timing, 'settled').mockReturnValueOnce(new Promise((done) => (end = done)));
  const changing = changeVoice('e1');
  expect(told()).toBe(MAKE_TEXTS.waiting);
  const [[start, half]] = measure(0.07) as [[number, number]];
  halved = ['a'];
  end();
  await changing;
  expect(voice.mock.calls).toEqual([
    [expect.objectContaining({ spans: [{ start, end: half / 2 }, expect.anything()] })],
  ]);
  captions.mockRejectedValueOnce(new Error('no source'));
  await changeVoice('e2');
  expect([voice.mock.calls.length, told()]).toEqual([1, REVOICE_TEXTS.unread]);
});

test('a dub also has the lines that the user has added while it waited for the word times', async () => {
  const [whole] = project.clips;
  editor.open({ ...project, clips: [{ ...whole!, segments: whole!.segments.slice(0, 1) }] });
  vi.spyOn(timing, 'pendingFor').mockReturnValueOnce(true);
  vi.spyOn(timing, 'settled').mockImplementationOnce(async () => {
    const range = { segmentId: 'new', sourceStart: 5, sourceEnd: 10 };
    editor.dispatch({ type: 'add-segment', clipId: clip.id, ...range });
  });
  await dubClip('hd');
  expect(voice.mock.calls).toMatchObject([[{ lines: Array(4).fill({}) }]]);
});

test('a dubbed line stands where the film plays it, also when a scene plays twice', async () => {
  const [cut] = project.clips[0]!.segments;
  const scene = (id: string) => ({ ...cut!, id, captions: [{ ...cut!.captions[0]!, captionId: id }] });
  editor.open({ ...project, clips: [{ ...project.clips[0]!, segments: [scene('a'), scene('c')] }] });
  halved = ['a'];
  await dubClip('hd');
  const [{ lines, clipSeconds }] = voice.mock.calls[0] as [
    { lines: { start: number }[]; clipSeconds: number },
  ];
  expect([lines.map(({ start }) => start), clipSeconds]).toEqual([[0, 2.5], 7.5]);
});

test.each([
  {
    does: 'goes home',
    act: async () => editor.close(),
    run: () => dubClip('hd'),
    lacks: { trimmed: 2 },
    says: `${REVOICE_TEXTS.dubbed}. ${REVOICE_TEXTS.trimmed(2)}`,
    narrated: 'late',
  },
  {
    does: 'has his own text read and goes home',
    act: async () => editor.close(),
    run() {
      manner.set({ voice: '0a1b2c3d-0000-4000-8000-00000000000f' });
      setText(clip.id, '안녕하세요');
      return speakNarration();
    },
    lacks: {},
    says: NARRATION_TEXTS.done,
    narrated: 'late',
  },
  {
    does: 'adds a narration',
    act: speakAllLines,
    run: () => changeVoice('e1'),
    lacks: {},
    says: NARRATION_TEXTS.done,
    narrated: 'track',
  },
])('a voice whose answer was lost arrives by itself when the user $does', async (row) => {
  const { act, run, lacks, says, narrated } = row;
  useLateVoice();
  voice.mockResolvedValueOnce(LOST);
  await run();
  setText(clip.id, 'A! B!');
  await act();
  files.set(project.id, editor.get().clip ? editor.get().project : files.get(project.id)!);
  voice.mockResolvedValueOnce(LOST);
  voice.mockResolvedValueOnce({ ok: true, path: 'late', ...lacks } as never);
  await vi.advanceTimersByTimeAsync(60_000);
  const [[ordered], ...fetches] = voice.mock.calls as unknown as [[object], ...unknown[]];
  expect(fetches).toEqual(Array(2).fill([{ ...ordered, onlyOpen: true }]));
  const open = editor.get().clip ?? files.get(project.id)!.clips[0]!;
  expect(open.design.narration?.path).toBe(narrated);
  // What the user has made meanwhile stays, and the voice waits for him.
  const isLate = narrated !== 'late';
  expect([earlierPaths().includes('late'), told()]).toEqual([isLate, says]);
});

test('a voice is not called late when a press and the background bring it, or a full disk delays it', async () => {
  useLateVoice();
  const answers: (() => void)[] = [];
  const hang = () =>
    new Promise<never>((done) => answers.push(() => done({ ok: true, path: 'late' } as never)));
  const laid = () => [files.get(project.id)!.clips[0]!.design.narration?.path, earlierPaths()];
  voice.mockResolvedValueOnce(LOST).mockImplementationOnce(hang).mockImplementationOnce(hang);
  await changeVoice('e1');
  await vi.advanceTimersByTimeAsync(2000);
  const again = changeVoice('e1');
  await vi.advanceTimersByTimeAsync(0);
  editor.close();
  const save = vi.spyOn(qxDesktop!.project, 'save');
  save.mockImplementationOnce(async ({ id, project: saved }) => {
    files.set(id, saved);
    answers[0]!();
    await new Promise((done) => setTimeout(done, 1));
    return { ok: true } as never;
  });
  answers[1]!();
  await vi.advanceTimersByTimeAsync(1);
  await again;
  expect(laid()).toEqual(['late', []]);

  files.set(project.id, project);
  editor.open(project);
  save.mockRejectedValueOnce(new Error('ENOSPC'));
  voice.mockResolvedValueOnce({ ok: true, path: 'voice', cut: true } as never);
  const delayed = changeVoice('e1');
  editor.close();
  await delayed;
  const waits = `${SAVE_TEXTS.waiting}. ${REVOICE_TEXTS.changedPartly}`;
  expect([told(), ...laid()]).toEqual([waits, undefined, []]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(laid()).toEqual(['voice', []]);
});

const SAMPLE = { step: 'sample', consentTicket: 'ticket', user: userKey(), before: ['first'] } as const;

test('closing asks while a recorded voice waits to be sent', () => {
  ownVoices.set({ making: SAMPLE });
  keepRecording({ blob: new Blob(), seconds: 40 });
  expect(pageLosses()).toEqual(['recording']);
  ownVoices.set({ making: null });
  expect(pageLosses()).toEqual([]);
});

test('a voice of the user is neither made nor deleted twice after a lost answer', async () => {
  const list = (...ids: string[]) =>
    voice.mockResolvedValueOnce({ ok: true, answer: { voices: ids.map((id) => ({ id })) } } as never);
  const asked = () => voice.mock.calls.map(([request]) => Reflect.get(request, 'step'));
  ownVoices.set({ ids: ['first'], isRead: true });
  list('first', 'lost');
  await startConsent();
  expect([asked(), manner.get().voice]).toEqual([['list'], 'lost']);

  // The server took longer than the user's next consent.
  ownVoices.set({ ids: ['first'], making: SAMPLE });
  list('first', 'late');
  await sendRecording({ blob: new Blob(), seconds: 40 });
  expect([asked(), manner.get().voice]).toEqual([['list', 'list'], 'late']);

  voice.mockResolvedValueOnce(LOST);
  list('first');
  await deleteOwnVoice('late');
  expect([ownVoices.get().ids, told()]).toEqual([['first'], undefined]);
});

test('the typed text stays within reach, however many texts were written in its place', async () => {
  setText(clip.id, '내가 쓴 글');
  await translateForNarration();
  const written = textOf(clip);
  replaceText(clip, '또 다른 글');
  const seen = Array.from({ length: 4 }, () => {
    takeTextBack(clip);
    return textOf(clip);
  });
  expect(seen).toEqual([written, '내가 쓴 글', '또 다른 글', written]);
});

test('a line in the user’s own voice whose answer was lost is fetched, and the next press asks for the same', async () => {
  useLateVoice();
  manner.set({ voice: '0a1b2c3d-0000-4000-8000-00000000000f' });
  setText(clip.id, '첫째 줄.');
  voice.mockResolvedValueOnce(LOST);
  await speakAllLines();
  await vi.advanceTimersByTimeAsync(2000);
  await speakAllLines();
  const [[asked]] = voice.mock.calls as [[object]];
  expect(voice.mock.calls).toEqual([[asked], [{ ...asked, onlyOpen: true }], [asked]]);
  expect(narration()?.path).toBe('voice');
});

test('a voice is noted until its project is on the disk, since a power cut would take it out of the clip', async () => {
  const noted = () => Object.values(orderedVoices()).filter(Boolean).length;
  const before = noted();
  activity.set({ isSaving: true });
  await changeVoice('e5');
  await Promise.resolve();
  expect([narration()?.path, noted()]).toEqual(['voice', before + 1]);
  activity.set({ isSaving: false });
  await vi.waitFor(() => expect(noted()).toBe(before));
});

test('after a restart, the panel says that a voice is still being made, until it can’t come any more', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  voice.mockResolvedValue({ ok: false, reason: 'late' } as never);
  onTestFinished(() => void voice.mockResolvedValue(VOICE));
  await changeVoice('e3');
  // A new page remembers the order, but not what the panel said.
  narrating.set({ told: null });
  fetchOrderedVoices();
  expect(told()).toBe(REVOICE_TEXTS.coming);
  voice.mockResolvedValue({ ok: false, reason: 'gone' } as never);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(told()).toBe(REVOICE_TEXTS.lost);
});

test('an own voice that was stopped stays out of the clip, and is fetched though its answer was lost', async () => {
  useLateVoice();
  manner.set({ voice: '0a1b2c3d-0000-4000-8000-00000000000f' });
  setText(clip.id, '둘째 줄.');
  voice.mockImplementationOnce(async () => {
    narrating.get().stopper!.stop();
    return LOST;
  });
  await speakNarration();
  await vi.advanceTimersByTimeAsync(2000);
  const [[asked]] = voice.mock.calls as [[object]];
  expect([narration(), voice.mock.calls]).toEqual([undefined, [[asked], [{ ...asked, onlyOpen: true }]]]);
});

test('a dub in another language leaves the subtitles of the clip alone, and its lines are paid for once', async () => {
  manner.set({ lang: 'it' });
  await translateClip('fr');
  const translations = () =>
    new Set(captionsOf(editor.get().clip!).map(({ translation }) => translation?.language));
  await dubClip('hd');
  expect([narration()?.path, translate.mock.calls.length]).toEqual(['voice', 2]);
  expect(translations()).toEqual(new Set(['fr']));
  // The page knows nothing of a copy, as after a restart.
  editor.open({ ...editor.get().project, id: 'copy' });
  await dubClip('hd');
  expect(translate).toHaveBeenCalledTimes(2);
});

test('a dubbing tells how many lines it left out', async () => {
  const captions = Array.from(
    { length: 83 },
    (_, place): Caption => ({
      ...clip.segments[0]!.captions[0]!,
      captionId: `${place}`,
      fromSeconds: place,
      toSeconds: place + 1,
      translation: { language: 'en', text: 'Hello' },
    }),
  );
  const segments = [{ ...clip.segments[0]!, sourceStart: 0, sourceEnd: 90, captions }];
  editor.open({ ...project, clips: [{ ...project.clips[0]!, segments }] });
  await dubClip('hd');
  expect([narration()?.path, told()]).toEqual(['voice', expect.stringContaining('3줄은 읽지 않았어요')]);
});
