import { expect, onTestFinished, test, vi } from 'vitest';
import { auth } from '#ui/account/auth-store.ts';
import { FORM } from './ko-songs.ts';
import type { SongForm } from './song-draft.ts';
import {
  changeSheet,
  earlierOf,
  followHeard,
  makeSong,
  songs,
  takeSheetBack,
  writeLyrics,
} from './song-store.ts';

test('songs leave the page with their user, come back with him, and one that arrives by itself joins them', async () => {
  const signIn = (email: string) => auth.set({ state: { signedIn: true, email } as never });
  const versions = [{ index: 0, mime: 'audio/mpeg', audioBase64: 'AA==' }];
  const made = [{ takeId: 'first', versions }];
  let tellArrived = () => {};
  const church = {
    songHeard: async () => {
      const isOne = auth.get().state?.email === 'one';
      return { ok: true, songs: isOne ? [...made] : [], isComing: isOne && made.length < 2 };
    },
    onSongArrived(listener: () => void) {
      tellArrived = listener;
    },
    songMake: vi.fn(async (_: object) => ({ ok: false })),
  };
  vi.stubGlobal('qxDesktop', { church });
  const shown = () => songs.get().heard.map(({ takeId }) => takeId);
  signIn('one');
  followHeard();
  await expect.poll(shown).toEqual(['first']);
  await expect.poll(() => songs.get().isComing).toBe(true);
  const [first] = songs.get().heard;
  made.unshift({ takeId: 'second', versions });
  tellArrived();
  await expect.poll(shown).toEqual(['second', 'first']);
  // It may be playing.
  expect(songs.get().heard[1]).toEqual(first);
  await makeSong({} as SongForm);
  expect(church.songMake.mock.calls).toMatchObject([[{ heard: ['second', 'first'] }]]);
  signIn('other');
  expect(shown()).toEqual([]);
  signIn('one');
  await expect.poll(shown).toEqual(['second', 'first']);
});

test('lyrics whose answer was lost arrive by themselves, behind those that the user works with', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  auth.set({ state: { signedIn: true, email: 'one' } as never });
  const isLost = new Set(['봄', '여름']);
  const songLyrics = vi.fn(async ({ song, onlyOpen }: { song: SongForm; onlyOpen?: true }) => {
    if (isLost.has(song.theme) && !onlyOpen) return { ok: false, reason: 'late' };
    return { ok: true, lyrics: { verse1: [song.theme], chorus: [], verse2: [] } };
  });
  vi.stubGlobal('qxDesktop', { church: { songLyrics } });
  const write = (theme: string) => writeLyrics({ theme } as SongForm);
  const shown = () => {
    const { sheet, failure } = songs.get();
    return [sheet.verse1, earlierOf().map(({ verse1 }) => verse1), failure];
  };
  await write('봄');
  expect(shown()).toEqual(['', [], null]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(shown()).toEqual(['봄', [], null]);
  await write('여름');
  await write('가을');
  await vi.advanceTimersByTimeAsync(2000);
  expect(shown()).toEqual(['가을', ['봄', '여름'], null]);
  // The fields still hold those for another theme.
  isLost.add('겨울');
  await write('겨울');
  await vi.advanceTimersByTimeAsync(2000);
  expect(songs.get()).toMatchObject({ note: FORM.came, failure: null });
  takeSheetBack();
  expect(songs.get()).toMatchObject({ sheet: { verse1: '겨울' }, note: null });
  // So do those that come while he writes some himself.
  songLyrics.mockImplementationOnce(async () => {
    changeSheet({ verse1: '눈' });
    return { ok: true, lyrics: { verse1: ['첫눈'], chorus: [], verse2: [] } };
  });
  await write('첫눈');
  expect([songs.get().sheet.verse1, earlierOf().at(-1)?.verse1]).toEqual(['눈', '첫눈']);
});

test('lyrics whose fields were emptied can be taken back', async () => {
  let written = 0;
  const songLyrics = async () => {
    written += 1;
    return { ok: true, lyrics: { verse1: [`${written}`], chorus: ['후렴'], verse2: [] } };
  };
  vi.stubGlobal('qxDesktop', { church: { songLyrics } });
  const write = () => writeLyrics({ theme: '빛' } as SongForm);
  const empty = () => changeSheet({ verse1: '', chorus: '', verse2: '' });
  const verse = () => songs.get().sheet.verse1;
  await write();
  for (const _ of ['once', 'again']) {
    empty();
    takeSheetBack();
    expect(verse()).toBe('1');
  }
  changeSheet({ verse1: '하나' });
  await write();
  expect([verse(), earlierOf().at(-1)?.verse1]).toEqual(['2', '하나']);
});

test('lyrics that are being written during a power cut arrive at the next start', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const kept = new Map<string, string>();
  const getItem = (key: string) => kept.get(key) ?? null;
  vi.stubGlobal('localStorage', { getItem, setItem: (key: string, text: string) => kept.set(key, text) });
  const songLyrics = vi.fn(async () => ({ ok: true, lyrics: { verse1: ['겨울'], chorus: [], verse2: [] } }));
  songLyrics.mockReturnValueOnce(new Promise(() => {}));
  const church = { songLyrics, songHeard: async () => ({ ok: true, songs: [] }), onSongArrived() {} };
  vi.stubGlobal('qxDesktop', { church });
  void writeLyrics({ theme: '겨울' } as SongForm);
  await vi.advanceTimersByTimeAsync(0);

  vi.resetModules();
  const next = await import('./song-store.ts');
  (await import('#ui/account/auth-store.ts')).auth.set(auth.get());
  next.followHeard();
  await vi.advanceTimersByTimeAsync(5000);
  expect(next.songs.get().earlierSheets.map(({ verse1 }) => verse1)).toContain('겨울');
});
