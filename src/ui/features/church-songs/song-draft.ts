import { holds, tidied } from '#ai/create/field-rules.ts';
import { LYRIC_SECTIONS, type Lyrics, SECTION_LINES, SONG_MAX, type Song } from '#ai/create/pick-song.ts';
import { FORM, LYRICS, SECTIONS } from './ko-songs.ts';

/** Contains the fields of all kinds of songs, so that changing the kind loses no input. */
export type SongForm = Required<Omit<Song, 'lyrics'>>;
export type Sheet = Record<keyof Lyrics, string>;

const linesOf = (text: string) => text.split('\n').map(tidied).filter(Boolean);

export const sheetOf = ({ verse1, chorus, verse2 }: Lyrics): Sheet => ({
  verse1: verse1.join('\n'),
  chorus: chorus.join('\n'),
  verse2: verse2.join('\n'),
});

export const lyricsOf = ({ verse1, chorus, verse2 }: Sheet): Lyrics => ({
  verse1: linesOf(verse1),
  chorus: linesOf(chorus),
  verse2: linesOf(verse2),
});

export const hasWords = (sheet: Sheet) => LYRIC_SECTIONS.some((section) => sheet[section].trim());

/** Returns what the user must fill in first, or null. */
export function formFault({ kind, name, verse, theme }: SongForm): string | null {
  if (kind === 'word') return tidied(verse) ? null : FORM.needs.verse;
  if (kind === 'theme' && !tidied(name)) return FORM.needs.name;
  return tidied(theme) ? null : FORM.needs.theme;
}

/** The server may write lines twice as long as it can sing, so its own lyrics are checked, too. */
export function sectionFault(sheet: Sheet, section: keyof Sheet): string | null {
  const lines = linesOf(sheet[section]);
  if (lines.length < SECTION_LINES.min || lines.length > SECTION_LINES.max)
    return LYRICS.lineCount(SECTIONS[section]);
  const long = lines.findIndex((line) => !holds(line, SONG_MAX.line));
  return long < 0 ? null : LYRICS.longLine(SECTIONS[section], long + 1);
}
