import { afterEach, expect, test, vi } from 'vitest';
import type { Clip } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { musicStep } from './auto-music.ts';
import { setAutoMusic } from './music-store.ts';

afterEach(() => vi.unstubAllGlobals());

test('new clips get music only when it is wished, keep what their look brought, and avoid what others have', async () => {
  const tracks = ['a', 'b', 'c'].map((id) => ({ id, source: 'bundled', genre: 'lofi' }));
  vi.stubGlobal('qxDesktop', { shorts: { listBgmTracks: () => tracks } });
  const clip = (id: string, music?: string): Clip => ({
    id,
    title: '',
    hook: '',
    segments: [],
    design: music ? { bgm: { id: music, volume: 0.2, fade: true, ducking: true } } : {},
  });
  const project = {
    ...sampleProject,
    clips: [clip('silent'), clip('new'), clip('old', 'a'), clip('styled', 'c')],
  };
  const musicAfter = async () => {
    const commands = await musicStep.commands!({ project, clipIds: ['new', 'styled'] }, {});
    return edited(project, ...commands).clips.map(({ design }) => design.bgm?.id);
  };
  expect(await musicAfter()).toEqual([undefined, undefined, 'a', 'c']);
  setAutoMusic(true);
  expect(await musicAfter()).toEqual([undefined, 'b', 'a', 'c']);
});
