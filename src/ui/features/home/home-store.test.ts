import { expect, test, vi } from 'vitest';
import { isLongProject } from '#ui/editor/controls/auto-recommend.ts';
import { go, placeNow } from '#ui/places/place.ts';

test('a video that took its time opens only for whoever still waits for it', async () => {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  };
  vi.stubGlobal('localStorage', storage);
  let arrive = () => {};
  const file = { path: '/a.mp4', name: '강의.mp4', mediaInfo: null, playbackUrl: '' };
  vi.stubGlobal('qxDesktop', {
    project: {
      fingerprint: async () => ({ fingerprint: 'f' }),
      list: async () => [],
      create: async () => ({ ok: true }),
    },
    shorts: {
      auth: { getState: async () => ({ signedIn: true }) },
      selectVideo: () => new Promise((done) => (arrive = () => done({ canceled: false, file }))),
      onDownloadProgress: () => () => {},
    },
  });
  const { intake, newProject } = await import('./home-store.ts');

  const take = async (leaveFor: string) => {
    go({ screen: 'longform' });
    intake.pickFile();
    await vi.waitFor(() => expect(intake.get().busy).toBe('file'));
    go({ screen: leaveFor, projectId: leaveFor === 'editor' ? 'other' : undefined });
    arrive();
    await vi.waitFor(() => expect(intake.get().busy).toBe(false));
  };
  await take('editor');
  await vi.waitFor(() => expect(newProject.get().arrived?.name).toBe('강의'));
  expect(placeNow()).toEqual({ screen: 'editor', projectId: 'other' });
  expect(isLongProject(newProject.get().arrived!.id)).toBe(true);

  await take('home');
  await vi.waitFor(() => expect(placeNow().screen).toBe('road'));
  expect(newProject.get().arrived).toBeNull();
  vi.unstubAllGlobals();
});
