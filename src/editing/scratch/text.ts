// Cleans texts of a script. Texts from the server are untrusted, and all of them have to be spoken in time.
import { SCENE_SECONDS } from '#shared/scratch/bake.ts';
import type { ScratchLanguage } from '#shared/scratch/plan.ts';

export const HANGUL = /[가-힣]/;

/** Cuts a text to a length without splitting a character that takes two code units. */
const firstUnits = (text: string, limit: number) => text.slice(0, limit).replace(/[\ud800-\udbff]$/, '');

/** Returns an empty string for anything that isn't text. */
export function oneLine(value: unknown, limit = Infinity): string {
  if (typeof value !== 'string') return '';
  return firstUnits(value.replace(/[\p{Cc}\s]+/gu, ' ').trim(), limit).trimEnd();
}

/** Cuts at a word boundary, unless that would waste half of the allowed length. */
export function cutAtWord(text: string, room: number): string {
  if (text.length <= room) return text;
  const cut = firstUnits(text, Math.max(0, room));
  const space = text[room] === ' ' ? room : cut.lastIndexOf(' ');
  return space > room / 2 ? cut.slice(0, space) : cut;
}

export const isIndexOf = (value: unknown, count: number): value is number =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) < count;

/** Characters a second, including spaces. */
export const SPEAKING_SPEED: Record<ScratchLanguage, number> = { ko: 7.5, en: 15, ja: 7 };

const spokenSeconds = (line: string, language: ScratchLanguage) =>
  Math.max(SCENE_SECONDS.min, line.trim().length / SPEAKING_SPEED[language] + SCENE_SECONDS.pad);

/** Estimates the length of the video before its voices are made. */
export const plannedSeconds = (scenes: readonly { text: string }[], language: ScratchLanguage) =>
  scenes.reduce((sum, { text }) => sum + spokenSeconds(text, language), 0);
