// Makes a title of the name that a video already has, for scenes in which no sentence says what they are about.
import { bareWord, splitParticle } from '#shared/particles.ts';
import type { Line } from './clear-sentences.ts';
import { roomFor } from './plain-sentences.ts';

/** What videos' names hold beside their subject: hashtags, notes in brackets, and the channel or series after a bar. */
const BESIDE = /#\S+|\[[^\]]*\]|\([^)]*\)|【[^】]*】|\s[|｜·–—-]\s.*$/g;
const ENDING = /\.[a-z\d]{2,4}$/i;

export interface VideoName {
  title: string;
  /** The things in it of which the talk speaks. */
  things: readonly string[];
}

/** A file is also called after its day, its camera, its version or the speaker: "붓 인터뷰 A캠 0003", "토요강연 이박사님". */
const LABEL =
  /\d|(?:^|\s)(?:\S*캠|가편|원본|수정본?|최종|편집본?|녹화|full)(?=\s|$)|[가-힣](?<!하나|하느|예수|주)님$/i;

/**
 * Returns null for a name of one word, for a file's label, for one that can't be read at a glance, and for one that the
 * talk never touches.
 */
export function videoName(name: string, talk: readonly Line[]): VideoName | null {
  const title = name
    .replace(ENDING, '')
    .replace(/_+/g, ' ')
    .replace(BESIDE, ' ')
    .replace(/\s+/g, ' ')
    .replace(/[.…]+$/, '')
    .trim();
  if (!title.includes(' ') || LABEL.test(title) || title.length > roomFor(title)) return null;
  const words = title.split(' ').map((word) => splitParticle(bareWord(word).toLowerCase()).stem);
  const things = [...new Set(words)].filter((word) => talk.some(({ nouns }) => nouns.has(word)));
  return things.length > 0 ? { title, things } : null;
}

/** Whether several sentences of a scene speak of what the video is called after, and of most of it. */
export function isAbout(scene: readonly Line[], { things }: VideoName): boolean {
  const said = things.filter((thing) => scene.some(({ nouns }) => nouns.has(thing)));
  const about = scene.filter(({ nouns }) => said.some((thing) => nouns.has(thing)));
  return 2 * said.length >= things.length && about.length > 1;
}
