// Subtitle files also tell who speaks and what is heard: "(진행자) 안녕하세요", "(청중 웃음)". Nobody says these words.

import { tidy } from './speech.ts';
import type { SubtitleCue } from './subtitle-file.ts';
import { spreadWords } from './transcript-tools.ts';

const NOTE = /[([]([^()[\]]{1,12})[)\]]/g;
const FIRST_NOTE = new RegExp(`^${NOTE.source}`);
const SOUND = /(?:웃음|박수|음악|환호|함성|기침|한숨|침묵|laughter|applause|music)$/i;
/** A note that begins this many cues names a speaker. Other words in brackets are part of what is said. */
const FEWEST_TURNS = 2;

/** Removes the notes, and begins a new cue where another speaker goes on. */
export function withoutSubtitleNotes(cues: readonly SubtitleCue[]): SubtitleCue[] {
  const turns = new Map<string, number>();
  for (const { text } of cues) {
    const name = FIRST_NOTE.exec(text)?.[1];
    if (name) turns.set(name, (turns.get(name) ?? 0) + 1);
  }
  const isSpeaker = (name: string) => (turns.get(name) ?? 0) >= FEWEST_TURNS;
  return cues.flatMap((cue) => {
    const texts = cue.text
      .replace(NOTE, (note, name: string) => (SOUND.test(name) ? ' ' : isSpeaker(name) ? '\n' : note))
      .split('\n')
      .map(tidy)
      .filter(Boolean);
    if (texts.length === 1) return [{ ...cue, text: texts[0]! }];
    return spreadWords(texts, cue).map((span, at) => ({ ...span, text: texts[at]! }));
  });
}
