import { expect, test, vi } from 'vitest';
import { auth } from '#ui/account/auth-store.ts';
import { followHeard, songs } from './song-store.ts';

test('a song leaves the page with its user, and comes back with him', async () => {
  const signIn = (email: string) => auth.set({ state: { signedIn: true, email } as never });
  const versions = [{ index: 0, mime: 'audio/mpeg', audioBase64: 'AA==' }];
  const songHeard = async () =>
    auth.get().state?.email === 'one' ? { ok: true, takeId: 'take', versions } : { ok: false };
  vi.stubGlobal('qxDesktop', { church: { songHeard } });
  signIn('one');
  followHeard();
  await vi.waitUntil(() => songs.get().heard);
  signIn('other');
  expect(songs.get().heard).toBeNull();
  signIn('one');
  await vi.waitUntil(() => songs.get().heard);
});
