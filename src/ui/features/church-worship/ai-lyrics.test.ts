import { expect, onTestFinished, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { askAboutLyrics, takeArrived } from './ai-lyrics.ts';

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
