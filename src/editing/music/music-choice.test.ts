import { expect, test } from 'vitest';
import type { MusicTrack } from '#media/music/types.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { assignClipMusic, recommendMusicTracks, speechPace } from './music-choice.ts';
import { DEFAULT_MUSIC_FILTER, filterMusicTracks, musicFacetOptions } from './music-filter.ts';

const track = (id: string, facts: Partial<MusicTrack>): MusicTrack => ({
  id,
  fileName: id,
  source: 'bundled',
  title: id,
  label: id,
  artist: '',
  ...facts,
});
const TRACKS = [
  track('mine', { source: 'user', label: '봄 날'.normalize('NFD') }),
  track('study', { genre: 'lofi', mood: '감성', tempo: 'slow', seconds: 80, uses: ['study'] }),
  track('walk', { genre: 'lofi', mood: '밝은', tempo: 'medium', seconds: 65, instruments: ['piano'] }),
  track('tears', { genre: 'emotional', mood: '감성', tempo: 'slow', seconds: 120, remote: true }),
];
const ids = (tracks: readonly MusicTrack[]) => tracks.map(({ id }) => id).join(' ');
const clip = (id: string, title = ''): Clip => ({ id, title, hook: '', design: {}, segments: [] });

test.each([
  [{ genre: 'mine' }, 'mine'],
  [{ genre: 'favorites' }, 'tears'],
  [{ genre: 'recent' }, 'walk mine'],
  [{ genre: 'lofi', mood: '감성' }, 'study'],
  [{ use: 'study', length: 'long' }, 'study'],
  [{ instrument: 'piano', tempo: 'slow' }, ''],
  [{ query: '봄날' }, 'mine'],
])('the filter %j keeps "%s"', (filter, kept) => {
  const extras = { favorites: ['tears'], recent: ['walk', 'mine'] };
  expect(ids(filterMusicTracks(TRACKS, { ...DEFAULT_MUSIC_FILTER, ...filter }, extras))).toBe(kept);
});

test('a genre without tracks is not offered', () => {
  const genres = ['rock', 'lofi'].map((id) => ({ id, label: id }));
  expect(musicFacetOptions('genre', TRACKS, genres)).toEqual([{ value: 'lofi', label: 'lofi', count: 2 }]);
});

test('suggestions are ready tracks, by the pace of the speech and then by length', () => {
  const paceOf = (text: string, end: number) => speechPace([{ text, start: 0, end }]);
  expect([2, 1.2, 1, 0.9].map((end) => paceOf('안녕하세요, 여러…!', end))).toEqual([
    'slow',
    'medium',
    'fast',
    null,
  ]);
  expect(recommendMusicTracks(TRACKS, { clipId: 'a', pace: 'medium', clipSeconds: 70 })).toMatchObject([
    { track: { id: 'walk' }, why: '말 빠르기에 맞아요' },
    { track: { id: 'study' }, why: '끝까지 이어져요' },
  ]);
  const firstFor = (clipId: string) =>
    recommendMusicTracks(TRACKS, { clipId, pace: null, clipSeconds: 0 })[0];
  expect(firstFor('a')).not.toEqual(firstFor('b'));
});

test('clips get different tracks while there are any, and hear of a better one that must be fetched', () => {
  const choices = [...assignClipMusic([clip('a'), clip('c'), clip('e', '눈물의 편지')], TRACKS).values()];
  expect(new Set(choices.slice(0, 2).map(({ track }) => track?.id))).toEqual(new Set(['study', 'walk']));
  expect(choices[2]).toMatchObject({ track: { genre: 'lofi' }, better: { id: 'tears' } });
  expect(assignClipMusic([clip('a')], TRACKS, { skips: { a: 1 } }).get('a')).not.toEqual(choices[0]);
  expect(assignClipMusic([clip('a')], TRACKS.slice(3)).get('a')).toEqual({ track: null, better: null });
});
