import { BGM_GENRES } from '#media/music/bgm-genres.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { FACET_LABELS } from './ko-music.ts';

const INSTRUMENTS: Record<string, string> = FACET_LABELS.instrument;

/** Reduces mood words to their stem: 「신나는」 and 「신나게」 name one mood. */
const stemOf = (word: string) => word.replace(/(?<=..)[는한운]$|은$/, '');

function namesOf({ mood = '', genre, instruments = [] }: MusicTrack): string[] {
  const { label = '' } = BGM_GENRES.find(({ id }) => id === genre) ?? {};
  const words = [mood, ...label.split(/[· ]/), ...instruments.map((id) => INSTRUMENTS[id] ?? '')];
  return [...new Set(words.filter(Boolean).map(stemOf))];
}

/**
 * Returns the tracks that match most of the moods, genres and instruments in a text. Returns all tracks when the text
 * names none.
 */
export function tracksNamed(tracks: readonly MusicTrack[], text: string): MusicTrack[] {
  const fits = tracks.map(
    (track) => namesOf(track).filter((name) => new RegExp(`(?<![가-힣])${name}`).test(text)).length,
  );
  const most = Math.max(...fits);
  return tracks.filter((_, at) => fits[at] === most);
}
