/*
 * Checks what happens when picks overlap: several downloads at once, and an AI choice that arrives
 * after the user's own. The first test settles each download by hand to control the order. The
 * second uses a paid request with a fake answer and counts the calls, because a repeated call
 * would cost again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { MusicTrack } from '#media/music/types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import { askAiMusicPick, createMusicPicker } from './music-picker.ts';
import { musicTracks } from './music-store.ts';

afterEach(() => vi.unstubAllGlobals());

test('only the latest pick becomes the music or shows its failure, and a failed one can be picked again', async () => {
  // Holds the resolver of each download by track id, so the test decides when and how it ends.
  const running = new Map<string, (answer: object) => void>();
  const fetchBgm = vi.fn(({ id }) => new Promise((resolve) => running.set(id, resolve)));
  vi.stubGlobal('qxDesktop', { shorts: { fetchBgm, onBgmProgress: () => () => {} } });
  const onPick = vi.fn();
  const { pickMusicTrack, state } = createMusicPicker(onPick);
  const pick = (id: string) => pickMusicTrack({ id, remote: true } as MusicTrack);
  const offline = { ok: false, reason: 'offline' };

  // "c" is picked twice while its download runs, and both picks share that download.
  const picks = ['a', 'b', 'c', 'c'].map(pick);
  running.get('a')!({ ok: true });
  running.get('b')!(offline);
  await Promise.all(picks.slice(0, 2));
  // "a" arrived and "b" failed, but neither is the latest pick, so no error shows and "c" alone is
  // still loading.
  expect(state.get()).toEqual({ downloads: { c: 0 }, error: '' });
  running.get('c')!(offline);
  await Promise.all(picks);
  expect(state.get().error).toContain('인터넷');

  const again = pick('c');
  running.get('c')!({ ok: true });
  await again;
  // "a" was downloaded before, so this pick finishes without another fetch that the test would
  // have to settle.
  await pick('a');
  expect(onPick.mock.calls).toEqual([['c'], ['a']]);
  // One fetch each for "a" and "b", and two for "c", whose first one failed.
  expect(fetchBgm).toHaveBeenCalledTimes(4);
});

test('the music that a user has chosen stays when the one chosen for him comes later', async () => {
  const tracks = ['a', 'b'].map((id) => ({ id, label: id, genre: '', mood: '', source: 'bundled' }));
  // Picks the first track it is offered, so the result shows which tracks were sent.
  const generate = vi.fn(async ({ tracks: [track] }: { tracks: { id: string }[] }) => ({
    ok: true,
    result: { fit: true, trackId: track!.id, reason: '잘 어울려요' },
  }));
  const { ask, reload, orders } = paidRequest('/api/copy', generate);
  vi.stubGlobal('qxDesktop', { shorts: { listBgmTracks: () => tracks, copy: { generate: ask } }, orders });
  await musicTracks.reload();
  editor.open(sampleProject);
  const musicId = () => editor.get().clip!.design.bgm?.id;
  // Not awaited, so that the user's own choice below comes before the answer.
  const asked = askAiMusicPick();
  const bgm = { id: 'b', volume: 0.2, fade: true, ducking: true };
  editor.dispatch({ type: 'set-design', clipId: 'clip', design: { bgm } });
  await asked;
  expect(musicId()).toBe('b');
  // Takes back the user's "b", so the next press may set music again.
  editor.undo();
  await askAiMusicPick();
  // The answer that wasn't used is paid for, so nothing is asked again.
  expect([musicId(), generate.mock.calls.length]).toEqual(['a', 1]);
  // Another press must not bring the same track for another payment, nor must one after it was undone.
  editor.undo();
  await askAiMusicPick();
  expect([musicId(), generate.mock.calls.length]).toEqual(['b', 2]);
  // After a restart, the answer that the clip already has comes first.
  reload();
  await askAiMusicPick();
  expect([musicId(), generate.mock.calls.length]).toEqual(['a', 3]);
});
