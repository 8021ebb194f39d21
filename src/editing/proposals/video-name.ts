// Makes a title of the name that a video already has, for scenes in which no sentence says what they are about.
import { bareWord, splitParticle } from '#shared/particles.ts';
import type { Line } from './clear-sentences.ts';
import { roomFor } from './plain-sentences.ts';

/** What videos' names hold beside their subject: hashtags, notes in brackets, and the channel or series after a bar. */
const BESIDE = /#\S+|\[[^\]]*\]|\([^)]*\)|【[^】]*】|\s[|｜·–—-]\s.*$/g;
const ENDING = /\.[a-z\d]{2,4}$/i;

/** Returns an empty text for a name of one word and for one that can't be read at a glance. */
export function titleFromName(name: string): string {
  const title = name
    .replace(ENDING, '')
    .replace(/_+/g, ' ')
    .replace(BESIDE, ' ')
    .replace(/\s+/g, ' ')
    .replace(/[.…]+$/, '')
    .trim();
  return title.includes(' ') && title.length <= roomFor(title) ? title : '';
}

/** Whether several sentences of a scene speak of what a video is called after. No camera's name passes. */
export function isAboutName(scene: readonly Line[], title: string): boolean {
  const words = new Set(title.split(' ').map((word) => splitParticle(bareWord(word).toLowerCase()).stem));
  return scene.filter(({ nouns }) => [...nouns].some((noun) => words.has(noun))).length > 1;
}
