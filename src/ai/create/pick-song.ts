import { asRecord } from '#shared/record.ts';
import { holds, isListOf, isOneOf, tidied } from './field-rules.ts';

export const SONG_OPTIONS = ['song-lyrics', 'song-2m', 'song-3m', 'song-mr'] as const;
export const LYRIC_SECTIONS = ['verse1', 'chorus', 'verse2'] as const;
export type Lyrics = Record<(typeof LYRIC_SECTIONS)[number], string[]>;

const KINDS = ['theme', 'word', 'worship', 'kids', 'free'] as const;
const MOODS = ['ccm', 'worship', 'hymn', 'kids', 'choir'] as const;
const VOICES = ['male', 'female', 'mixed', 'kids'] as const;
const LENGTHS = ['2m', '3m'] as const;
const EVENTS = ['camp', 'anniversary', 'christmas', 'easter', 'motto', 'kids', 'youth', 'other'] as const;
/** The longest texts, in characters. */
export const SONG_MAX = { name: 20, verse: 200, theme: 60, line: 20 };
export const SECTION_LINES = { min: 2, max: 6 };

export interface Song {
  kind: (typeof KINDS)[number];
  mood: (typeof MOODS)[number];
  voice: (typeof VOICES)[number];
  length: (typeof LENGTHS)[number];
  name?: string;
  /** How the name is pronounced in the song. */
  say?: string;
  event?: (typeof EVENTS)[number];
  verse?: string;
  theme?: string;
  lyrics?: Lyrics;
}

const isBlank = (value: unknown) => value == null || (typeof value === 'string' && value.trim() === '');

function subjectOf(kind: Song['kind'], asked: Record<string, unknown>): Partial<Song> | null {
  const theme = tidied(asked.theme);
  const verse = tidied(asked.verse);
  if (kind === 'word' && !holds(verse, SONG_MAX.verse)) return null;
  if (kind === 'word' && isBlank(asked.theme)) return { verse };
  if (!holds(theme, SONG_MAX.theme)) return null;
  if (kind !== 'theme') return kind === 'word' ? { verse, theme } : { theme };
  const { event } = asked;
  const name = tidied(asked.name);
  const say = isBlank(asked.say) ? name : tidied(asked.say);
  return holds(name, SONG_MAX.name) && holds(say, SONG_MAX.name) && isOneOf(EVENTS, event)
    ? { name, say, event, theme }
    : null;
}

function lyricsOf(value: unknown): Lyrics | null {
  const lyrics: Lyrics = { verse1: [], chorus: [], verse2: [] };
  for (const section of LYRIC_SECTIONS) {
    const lines = asRecord(value)?.[section];
    if (!isListOf(lines, SECTION_LINES.min, SECTION_LINES.max)) return null;
    lyrics[section] = lines.map(tidied);
    if (!lyrics[section].every((line) => holds(line, SONG_MAX.line))) return null;
  }
  return lyrics;
}

export function pickSong(value: unknown, option: string): Song | null {
  const asked = asRecord(value) ?? {};
  const { kind = 'theme', mood, voice, length } = asked;
  if (!isOneOf(KINDS, kind) || !isOneOf(MOODS, mood) || !isOneOf(VOICES, voice) || !isOneOf(LENGTHS, length))
    return null;
  const subject = subjectOf(kind, asked);
  if (!subject) return null;
  const song = { kind, mood, voice, length, ...subject };
  if (option === 'song-lyrics') return song;
  const lyrics = lyricsOf(asked.lyrics);
  return lyrics && { ...song, lyrics };
}
