/*
 * Checks how the pauses of a clip follow the measured loudness, the pause rule and edits to its
 * cuts. Each test opens a project in its own editor, gives createPauses a made-up loudness curve
 * and starts following, which requests the levels at once. The answer arrives asynchronously, so
 * the tests wait for the store to report it. Later edits and rule changes update the bands within
 * the call itself and need no wait.
 */
import { expect, test, vi } from 'vitest';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { cutWords } from '#editing/script/script-words.ts';
import { writtenTranscript } from '#editing/script/transcript-tools.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from '../project/editor-store.ts';
import { createPauses } from './pauses.ts';

/** Each word of the sample sounds during the first half of its second. */
const levels = Array.from({ length: 600 }, (_, step) => (step % 30 < 15 ? 0.7 : 0));

test('pauses are known once the sound is, those that are switched off stay, and all others go at once', async () => {
  const editor = createEditor();
  editor.open(sampleProject);
  // Replaced by each read with the function that answers it, so the test decides when a
  // measurement ends.
  let measured = (_: number[]) => {};
  const read = () =>
    new Promise<{ step: number; levels: number[] }>((done) => {
      measured = (found) => done({ step: LEVEL_STEP_SECONDS, levels: found });
    });
  const pauses = createPauses(editor, () => read as never);
  const unfollow = pauses.follow();
  expect([pauses.get().bands.length, pauses.why()]).toEqual([0, expect.stringContaining('찾고')]);
  measured(levels);
  await vi.waitFor(() => expect(pauses.get().measured).toBe(true));
  // The curve is silent for 15 of every 30 steps, half a second, which is shorter than the 0.7
  // seconds of the usual rule.
  expect(pauses.get().bands).toEqual([]);
  pauses.setRule({ overSeconds: 0.4, keepSeconds: 0.1 });
  const { bands } = pauses.get();
  expect(bands.length).toBeGreaterThan(5);

  pauses.toggle(bands[0]!.key);
  pauses.runPauseBatch();
  // The batch cut every pause but the one switched off. One band and one key in `off` leave
  // nothing to cut, hence the reason below.
  expect(pauses.get().bands.map(({ key }) => key)).toEqual([bands[0]!.key]);
  expect(pauses.why()).toContain('없어요');
  editor.undo();
  expect(editor.get().clip!.segments).toBe(sampleProject.clips[0]!.segments);
  // The choice was made with `amend`, so undoing the batch brings the cuts back but leaves the
  // pause switched off.
  expect([...pauses.get().off]).toEqual([bands[0]!.key]);

  // A late response for a closed source must not affect the next one.
  const path = '/next.mp4';
  const late = measured;
  editor.open({ ...sampleProject, id: 'next', source: { ...sampleProject.source!, path } });
  late(levels);
  // An answer without levels counts as a failed measurement.
  measured([]);
  await vi.waitFor(() => expect(pauses.get().failed).toBe(true));
  expect(pauses.get().bands).toEqual([]);
  unfollow();
});

test('a sentence is struck out of a subtitle line at the pause after it, and the silence before it stays in sight', async () => {
  const lines = [
    { text: '버터가 비싸요.', start: 0, end: 2 },
    { text: '아, 버터요. 그래서 다들 섞으라고 했어요.', start: 3, end: 7 },
  ];
  const isLoud = (at: number) => at < 2 || (at >= 3 && at < 4.2) || (at >= 4.6 && at < 7);
  const curve = Array.from({ length: 210 }, (_, bin) => (isLoud(bin / 30) ? 0.7 : 0));
  const editor = createEditor();
  const segments = [{ id: 'cut', sourceStart: 0, sourceEnd: 7 }];
  editor.open(
    edited(
      { ...sampleProject, clips: [] },
      { type: 'set-transcript', transcript: writtenTranscript(lines) },
      { type: 'add-clip', clipId: 'clip', title: '', segments },
    ),
  );
  const read = async () => ({ step: LEVEL_STEP_SECONDS, levels: curve });
  const pauses = createPauses(editor, () => read as never);
  const unfollow = pauses.follow();
  await vi.waitFor(() => expect(pauses.get().measured).toBe(true));

  // Read after the wait, because measuring may move the words to where they are heard.
  const { clip, project } = editor.get();
  // Words 2 and 3 are "아," and "버터요.", the first sentence of the second line.
  const picked = [{ cut: clip!.segments[0]!, words: { from: 2, to: 3 } }];
  editor.dispatchAll(cutWords(clip!, project.transcript!.words, picked, () => 'rest').commands);
  const cuts = editor.get().clip!.segments;
  // The second cut begins at 137/30, one step before the sound returns at 4.6.
  expect(cuts.map(({ sourceStart, sourceEnd }) => [sourceStart, sourceEnd])).toEqual([
    [0, 3],
    [4.567, 7],
  ]);
  expect(cuts[1]!.captions.map(({ text }) => text)).toEqual(['그래서 다들 섞으라고 했어요.']);
  // Silence runs from 2 to 3, one second. The usual rule keeps 0.2 of it, so the band starts at
  // 2.2.
  expect(pauses.get().bands).toMatchObject([{ from: 2.2, to: 3, pauseSeconds: 1 }]);
  unfollow();
});
