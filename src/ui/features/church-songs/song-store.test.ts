import { expect, test, vi } from 'vitest';
import { auth } from '#ui/account/auth-store.ts';
import { followHeard, songs } from './song-store.ts';

test('songs leave the page with their user, come back with him, and one that arrives by itself joins them', async () => {
  const signIn = (email: string) => auth.set({ state: { signedIn: true, email } as never });
  const versions = [{ index: 0, mime: 'audio/mpeg', audioBase64: 'AA==' }];
  const made = [{ takeId: 'first', versions }];
  let tellArrived = () => {};
  const church = {
    songHeard: async () => ({ ok: true, songs: auth.get().state?.email === 'one' ? [...made] : [] }),
    onSongArrived(listener: () => void) {
      tellArrived = listener;
    },
  };
  vi.stubGlobal('qxDesktop', { church });
  const shown = () => songs.get().heard.map(({ takeId }) => takeId);
  signIn('one');
  followHeard();
  await expect.poll(shown).toEqual(['first']);
  const [first] = songs.get().heard;
  made.unshift({ takeId: 'second', versions });
  tellArrived();
  await expect.poll(shown).toEqual(['second', 'first']);
  // It may be playing.
  expect(songs.get().heard[1]).toEqual(first);
  signIn('other');
  expect(shown()).toEqual([]);
  signIn('one');
  await expect.poll(shown).toEqual(['second', 'first']);
});
