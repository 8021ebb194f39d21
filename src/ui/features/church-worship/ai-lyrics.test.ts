import { expect, onTestFinished, test, vi } from 'vitest';
import type { LyricLine, Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import { aiLyrics, askAboutLyrics, earlierLyrics, type LyricMode, takeLyricsBack } from './ai-lyrics.ts';

test('what the user has corrected on the stage meanwhile stays', async () => {
  const timed = { start: 12, end: 14, sure: true };
  vi.stubGlobal('qxDesktop', {
    church: { worshipLyricSync: async () => ({ ok: true, lines: [timed] }) },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  editor.open({ ...sampleProject, clips: [] });
  const clipId = 'song';
  const segments = [{ id: 'whole', sourceStart: 11, sourceEnd: 20 }];
  editor.dispatch({ type: 'add-clip', clipId, title: '찬양', segments });
  editor.openClip(clipId);
  const lyrics = { lines: [{ id: 'one', text: '아침 햇쌀', time: { start: 11, end: 13 } }] };
  editor.dispatch({ type: 'set-caption-lyrics', clipId, lyrics, anew: true });
  const asking = askAboutLyrics();
  const { captionId } = editor.get().clip!.segments[0]!.captions[0]!;
  editor.dispatch({ type: 'edit-caption-text', clipId, captionId, text: '아침 햇살' });
  await asking;
  const shown = () => editor.get().clip!.lyrics!.lines;
  expect(shown()).toMatchObject([{ text: '아침 햇살', time: { start: 12 } }]);

  // What another answer replaces stays within reach.
  Object.assign(timed, { start: 15, end: 16 });
  await askAboutLyrics();
  const starts = [shown()[0]!.time!.start];
  for (const _ of ['the first answer', 'what was there before', 'the second answer']) {
    takeLyricsBack(editor.get().clip!);
    starts.push(shown()[0]!.time!.start);
  }
  expect(starts).toEqual([15, 12, 11, 15]);

  // So does an answer that is undone.
  Object.assign(timed, { start: 17, end: 18 });
  await askAboutLyrics();
  editor.undo();
  expect(shown()[0]!.time!.start).toBe(15);
  const offered = earlierLyrics(editor.get().clip!).map(({ lines }) => lines[0]!.time!.start);
  expect(offered.sort()).toEqual([11, 12, 17]);
});

test.each<[string, LyricMode, LyricLine[], LyricLine[]]>([
  [
    'times that the user has set',
    'fit',
    [{ id: 'one', text: '아침 햇살' }],
    [{ id: 'one', text: '아침 햇살', time: { start: 0, end: 2 } }],
  ],
  ['lyrics that he has written', 'transcribe', [], [{ id: 'one', text: '주 은혜 놀라워' }]],
])('late lyrics lie behind %s meanwhile, and his frames stay', async (_name, mode, ordered, byHand) => {
  const words = [{ text: '아침 햇살', start: 6, end: 7 }];
  const moment = { who: 'solo', shot: 'wide', part: '', box: null, confidence: 1 } as const;
  const moments = [
    { ...moment, start: 0, end: 5 },
    { ...moment, start: 5, end: 9 },
  ];
  const focus = { genre: '', moments, cast: [], bpm: null };
  const fit = { starts: [0], split: null, title: null, focus, focusAsked: true };
  async function worshipLyricSync() {
    write(byHand);
    frame('second', 2);
    return { ok: true, words, ...(mode === 'fit' && fit) };
  }
  vi.stubGlobal('qxDesktop', { church: { worshipLyricSync } });
  onTestFinished(() => void vi.unstubAllGlobals());
  editor.open({ ...sampleProject, clips: [] });
  const clipId = mode;
  const segments = [
    { id: 'first', sourceStart: 0, sourceEnd: 5 },
    { id: 'second', sourceStart: 5, sourceEnd: 9 },
  ];
  editor.dispatch({ type: 'add-clip', clipId, title: '찬양', segments });
  editor.openClip(clipId);
  const write = (lines: LyricLine[]) =>
    editor.dispatch({ type: 'set-caption-lyrics', clipId, lyrics: { lines }, anew: true });
  const frame = (segmentId: string, zoom: number) =>
    editor.dispatch({
      type: 'set-segment-frame',
      clipId,
      segmentId,
      frame: { zoom, alignX: 50, alignY: 50 },
    });
  write(ordered);
  frame('first', 1.5);
  frame('second', 1.5);
  aiLyrics.set({ mode });
  await askAboutLyrics();
  const clip = () => editor.get().clip!;
  expect(clip().lyrics!.lines).toEqual(byHand);
  expect(clip().segments.map((cut) => cut.frame?.zoom)).toEqual([mode === 'fit' ? undefined : 1.5, 2]);
  expect(aiLyrics.get().cameBehind).toBe(clipId);
  takeLyricsBack(clip());
  expect(clip().lyrics!.lines).toMatchObject([{ text: '아침 햇살', time: { start: 6 } }]);
  takeLyricsBack(clip());
  expect(clip().lyrics!.lines).toEqual(byHand);
});

test('an answer reaches the project that was closed meanwhile, also after a full disk has refused it', async () => {
  const lines = [{ text: '아침 햇살', start: 1, end: 3, sure: true }];
  const worshipLyricSync = vi.fn(async () => ({ ok: true, lines }));
  const save = vi.fn(async (_request: { project: Project }) => ({ ok: true }));
  const load = async () => ({ ok: true, project: sampleProject });
  vi.stubGlobal('qxDesktop', { church: { worshipLyricSync }, project: { load, save } });
  onTestFinished(() => void vi.unstubAllGlobals());
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers();
  editor.open(sampleProject);
  const asking = askAboutLyrics();
  editor.close();
  save.mockRejectedValueOnce(new Error('ENOSPC'));
  await asking;
  expect(aiLyrics.get().failure?.reason).toBe('waiting');
  await vi.advanceTimersByTimeAsync(2000);
  expect(save).toHaveBeenCalledTimes(2);
  expect(save.mock.lastCall![0].project.clips[0]!.lyrics!.lines).toMatchObject([
    { text: '아침 햇살', time: { start: 1, end: 3 } },
  ]);
});

test('after a restart, the form shows what was asked for, and the next press brings other times', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  onTestFinished(() => void vi.unstubAllGlobals());
  let made = 0;
  const answer = async () => {
    made += 1;
    return { ok: true, lines: [{ text: '아침 햇살', start: made, end: made + 1, sure: true }] };
  };
  const { ask, reload, orders } = paidRequest('/api/church/lyric-sync', answer);
  vi.stubGlobal('qxDesktop', { church: { worshipLyricSync: ask }, orders });
  editor.open(sampleProject);
  aiLyrics.set({ mode: 'transcribe', hints: '햇살' });
  await askAboutLyrics();
  await vi.waitUntil(() => kept.has('saved-orders'));
  reload();
  vi.resetModules();
  const { aiLyrics: next } = await import('./ai-lyrics.ts');
  expect(next.get()).toMatchObject({ mode: 'transcribe', hints: '햇살' });
  await askAboutLyrics();
  expect(made).toBe(2);
});

test('lyrics that were ordered before a restart come by themselves, and a press meanwhile orders no others', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  onTestFinished(() => void vi.unstubAllGlobals());
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers();
  let answer = (_: object) => {};
  const worshipLyricSync = vi.fn(async (_: object) => new Promise<object>((done) => (answer = done)));
  vi.stubGlobal('qxDesktop', { church: { worshipLyricSync } });
  const start = async () => {
    vi.resetModules();
    const [{ editor: open }, page] = [
      await import('#ui/editor/project/editor-store.ts'),
      await import('./ai-lyrics.ts'),
    ];
    open.open(sampleProject);
    return { ...page, lines: () => open.get().clip!.lyrics?.lines };
  };
  void (await start()).askAboutLyrics();

  const { aiLyrics: next, fetchOrderedLyrics, askAboutLyrics: press, lines } = await start();
  expect(next.get().ordered.clip).toBeTruthy();
  fetchOrderedLyrics();
  await vi.advanceTimersByTimeAsync(2000);
  const pressed = press();
  answer({ ok: true, orders: ['first'], lines: [{ text: '아침 햇살', start: 1, end: 3, sure: true }] });
  await pressed;
  expect(lines()).toMatchObject([{ text: '아침 햇살', time: { start: 1 } }]);
  expect(next.get()).toMatchObject({ ordered: { clip: null }, runningFor: null });
  const [first, second] = worshipLyricSync.mock.calls.map(([request]) => request);
  expect([second, worshipLyricSync.mock.calls.length]).toEqual([{ ...first, onlyOpen: true }, 2]);
});
