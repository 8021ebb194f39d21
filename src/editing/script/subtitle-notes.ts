// Subtitle files also tell who speaks and what is heard: "(진행자) 안녕하세요", "(청중 웃음)". Nobody says these words.

import { endsSentence, tidy } from './speech.ts';
import type { SubtitleCue } from './subtitle-file.ts';
import { spreadWords } from './transcript-tools.ts';

/** The sound can also stand behind the one who makes it: "(청중) 웃음". */
const NOTE = /[([]([^()[\]]{1,12})[)\]](?: (웃음|박수)(?=\s|$))?/g;
const SOUND = /(?:웃음|박수|음악|환호|함성|기침|한숨|침묵|laughter|applause|music)$/i;
/**
 * A file in which the same note stands before this many sentences names who speaks, also those who speak only once. In
 * others, words in brackets are part of what is said.
 */
const FEWEST_TURNS = 2;

/** Removes the notes, and begins a new cue where another speaker goes on. */
export function withoutSubtitleNotes(cues: readonly SubtitleCue[]): SubtitleCue[] {
  const turns = new Map<string, number>();
  for (const { text } of cues) {
    for (const { 0: note, 1: name = '', index } of text.matchAll(NOTE)) {
      const before = text.slice(0, index);
      const beginsSentence = before.trim() === '' || endsSentence(before);
      // "(주)한빛" is one word.
      const isWord = /^\S/.test(text.slice(index + note.length));
      // Nobody is called (1).
      if (beginsSentence && !isWord && /^\p{L}/u.test(name) && !SOUND.test(name))
        turns.set(name, (turns.get(name) ?? 0) + 1);
    }
  }
  const namesSpeakers = Math.max(...turns.values()) >= FEWEST_TURNS;
  const isSpeaker = (name: string) => namesSpeakers && turns.has(name);
  return cues.flatMap((cue) => {
    const texts = cue.text
      .replace(NOTE, (note, name: string, heard?: string) =>
        heard || SOUND.test(name) ? ' ' : isSpeaker(name) ? '\n' : note,
      )
      .split('\n')
      .map(tidy)
      .filter(Boolean);
    if (texts.length === 1) return [{ ...cue, text: texts[0]! }];
    return spreadWords(texts, cue).map((span, at) => ({ ...span, text: texts[at]! }));
  });
}
