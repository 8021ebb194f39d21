/*
 * Checks how music is chosen automatically, for a set of clips and for typed requests. The desktop
 * bridge is replaced by a stub that lists a few tracks, and the resulting commands are applied to
 * a sample project to see which track each clip ends up with.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Clip } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { addMusic, musicForClips } from './auto-music.ts';
import { musicTracks } from './music-store.ts';

afterEach(() => vi.unstubAllGlobals());

test('a clip gets music that no other clip has', async () => {
  const tracks = ['a', 'b', 'c'].map((id) => ({ id, source: 'bundled', genre: 'lofi' }));
  vi.stubGlobal('qxDesktop', { shorts: { listBgmTracks: () => tracks } });
  // The stub must be in place before this, because musicForClips reads the store without loading
  // it.
  await musicTracks.reload();
  const clip = (id: string, music?: string): Clip => ({
    id,
    title: '',
    hook: '',
    segments: [],
    design: music ? { bgm: { id: music, volume: 0.2, fade: true, ducking: true } } : {},
  });
  const project = { ...sampleProject, clips: [clip('new'), clip('old', 'a'), clip('styled', 'c')] };
  // Only the first clip is to get music. The others hold "a" and "c", which leaves "b".
  const commands = musicForClips(project, project.clips.slice(0, 1));
  expect(edited(project, ...commands).clips.map(({ design }) => design.bgm?.id)).toEqual(['b', 'a', 'c']);
});

test.each([
  ['신나는 음악 깔아줘', ['disco']],
  ['잔잔한 피아노 음악 깔아줘', ['waltz']],
  ['음악 넣어줘', ['late', 'waltz']],
])('「%s」 gets music of that kind', async (text, ids) => {
  // "waltz" and "late" both have a piano, so the second request reaches "waltz" alone only if its
  // mood word counts too.
  const tracks = [
    { id: 'disco', source: 'bundled', genre: 'disco', mood: '신나는', instruments: ['guitar'] },
    { id: 'waltz', source: 'bundled', genre: 'acoustic', mood: '잔잔한', instruments: ['piano', 'guitar'] },
    { id: 'late', source: 'bundled', genre: 'lofi', mood: '감성', instruments: ['piano'] },
  ];
  vi.stubGlobal('qxDesktop', { shorts: { listBgmTracks: () => tracks } });
  const [clip] = sampleProject.clips;
  const found = new Set<string | undefined>();
  // The clips differ only in their id. The last case expects two different tracks among them, so
  // the set gathers what all six get.
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) {
    const other = { ...clip!, id };
    const project = { ...sampleProject, clips: [other] };
    const context = { project, clip: other, cutsLocked: false, layersLocked: false };
    const step = { intent: 'bgm-add' as const, args: { size: 'normal' as const }, text };
    const outcome = await addMusic(step, context);
    if ('commands' in outcome) found.add(edited(project, ...outcome.commands).clips[0]!.design.bgm?.id);
  }
  expect([...found].sort()).toEqual(ids);
});

test('「음악 켜줘」 keeps the music that the clip has', async () => {
  // The one track on offer isn't the clip's own, so a replacement would show up as commands
  // instead of a reason.
  vi.stubGlobal('qxDesktop', { shorts: { listBgmTracks: () => [{ id: 'disco', source: 'bundled' }] } });
  const clip = {
    ...sampleProject.clips[0]!,
    design: { bgm: { id: 'waltz', volume: 0.2, fade: true, ducking: true } },
  };
  const context = { project: sampleProject, clip, cutsLocked: false, layersLocked: false };
  const step = { intent: 'bgm-add' as const, args: { size: 'normal' as const }, text: '음악 켜줘' };
  expect(await addMusic(step, context)).toEqual({ why: expect.any(String) });
});
