// Filters the tracks that the music browser shows.
import type { MusicGenre } from '#media/music/bgm-genres.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { searchKey } from '#shared/letters.ts';
import { FACET_LABELS } from './ko-music.ts';

export type MusicFacet = 'genre' | 'mood' | keyof typeof FACET_LABELS;
/** "all" switches a filter off. The genre may also be "mine", "favorites" or "recent". */
type MusicFilter = Record<MusicFacet | 'query', string>;

export const DEFAULT_MUSIC_FILTER: MusicFilter = {
  genre: 'all',
  mood: 'all',
  tempo: 'all',
  use: 'all',
  instrument: 'all',
  length: 'all',
  query: '',
};

const lengthClass = (seconds: number) => (seconds < 70 ? 'short' : seconds < 80 ? 'medium' : 'long');

export const visibleBgmTracks = (tracks: readonly MusicTrack[], currentId?: string) =>
  tracks.filter(({ id, hidden }) => !hidden || id === currentId);

export function filterMusicTracks(
  tracks: readonly MusicTrack[],
  filter: MusicFilter,
  { favorites = [], recent = [] }: { favorites?: readonly string[]; recent?: readonly string[] } = {},
): MusicTrack[] {
  const query = searchKey(filter.query);
  const kept = tracks.filter((track) => {
    const { id, label, title, artist, mood = '', seconds } = track;
    const shelves = [
      track.source === 'user' && 'mine',
      favorites.includes(id) && 'favorites',
      recent.includes(id) && 'recent',
    ];
    const has = (facet: MusicFacet, values: readonly unknown[] = []) =>
      filter[facet] === 'all' || values.includes(filter[facet]);
    return (
      has('genre', [track.genre, ...shelves]) &&
      has('mood', [mood]) &&
      has('tempo', [track.tempo]) &&
      has('use', track.uses) &&
      has('instrument', track.instruments) &&
      has('length', [seconds && lengthClass(seconds)]) &&
      searchKey(label + title + artist + mood).includes(query)
    );
  });
  return filter.genre === 'recent' ? kept.sort((a, b) => recent.indexOf(a.id) - recent.indexOf(b.id)) : kept;
}

/** The counts ignore the other filters. */
export function musicFacetOptions(
  facet: MusicFacet,
  tracks: readonly MusicTrack[],
  genres: readonly MusicGenre[],
) {
  const labels =
    facet === 'genre'
      ? Object.fromEntries(genres.map(({ id, label }) => [id, label]))
      : facet === 'mood'
        ? Object.fromEntries(tracks.flatMap(({ mood }) => (mood ? [[mood, mood]] : [])))
        : FACET_LABELS[facet];
  return Object.entries<string>(labels)
    .map(([value, label]) => {
      const count = filterMusicTracks(tracks, { ...DEFAULT_MUSIC_FILTER, [facet]: value }).length;
      return { value, label, count };
    })
    .filter(({ count }) => count > 0 || facet !== 'genre');
}
