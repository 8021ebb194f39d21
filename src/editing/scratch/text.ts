// Texts of a script: the server's are untrusted, and all of them have to be spoken in time.
import { SCENE_SECONDS } from '#shared/scratch/bake.ts';
import type { ScratchLanguage } from '#shared/scratch/plan.ts';

export const HANGUL = /[가-힣]/;

/** Never ends in half a character. */
const firstUnits = (text: string, limit: number) => text.slice(0, limit).replace(/[\ud800-\udbff]$/, '');

/** Empty for anything but a text. */
export function oneLine(value: unknown, limit = Infinity): string {
  if (typeof value !== 'string') return '';
  return firstUnits(value.replace(/[\p{Cc}\s]+/gu, ' ').trim(), limit).trimEnd();
}

/** Ends at a whole word, unless that would cost half the room. */
export function cutAtWord(text: string, room: number): string {
  if (text.length <= room) return text;
  const cut = firstUnits(text, Math.max(0, room));
  const space = text[room] === ' ' ? room : cut.lastIndexOf(' ');
  return space > room / 2 ? cut.slice(0, space) : cut;
}

export const isIndexOf = (value: unknown, count: number): value is number =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) < count;

/** Characters a second, spaces included. */
export const SPEAKING_SPEED: Record<ScratchLanguage, number> = { ko: 7.5, en: 15, ja: 7 };

const spokenSeconds = (line: string, language: ScratchLanguage) =>
  Math.max(SCENE_SECONDS.min, line.trim().length / SPEAKING_SPEED[language] + SCENE_SECONDS.pad);

/** How long the video will be, before any voice was made. */
export const plannedSeconds = (scenes: readonly { text: string }[], language: ScratchLanguage) =>
  scenes.reduce((sum, { text }) => sum + spokenSeconds(text, language), 0);
