import { expect, onTestFinished, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askAboutLyrics, takeArrived } from './ai-lyrics.ts';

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
  expect(editor.get().clip!.lyrics!.lines).toMatchObject([{ text: '아침 햇살', time: { start: 12 } }]);
});

test('an answer waits for the project that was left, and is taken once', async () => {
  const lines = [{ text: '아침 햇살', start: 1, end: 3, sure: true }];
  vi.stubGlobal('qxDesktop', { church: { worshipLyricSync: async () => ({ ok: true, lines }) } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const lyricsAfterOpening = () => {
    editor.open(sampleProject);
    takeArrived();
    return editor.get().clip!.lyrics?.lines;
  };

  editor.open(sampleProject);
  const asking = askAboutLyrics();
  editor.close();
  await asking;
  expect(lyricsAfterOpening()).toMatchObject([{ text: '아침 햇살', time: { start: 1, end: 3 } }]);
  expect(lyricsAfterOpening()).toBeUndefined();
});
