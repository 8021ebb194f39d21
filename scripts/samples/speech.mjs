/** Speaks the lines of a sample. Everything else, word times and mouths included, follows from what was heard. */
import { execFile } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);
const RATE = 22050;
const LEAD_SECONDS = 0.5;
const TOKEN = /\[([^|\]]+)\|([^\]]+)\]|(\S+)/g;

const seconds = (milliseconds) => Math.round(milliseconds) / 1000;

/** What to speak, and where in it each written word begins. */
function readLine(text) {
  const words = [];
  let spoken = '';
  for (const [, written, said, plain] of text.matchAll(TOKEN)) {
    const from = spoken.length;
    // The synthesiser knows most rules of pronunciation, but not that ㅂ sounds like ㅁ before ㄴ.
    spoken += `${(said ?? plain).replaceAll('습니', '슴니').replaceAll('닙니', '님니').replaceAll('립니', '림니')} `;
    words.push({ text: written ?? plain, from, to: spoken.length });
  }
  return { spoken: spoken.trimEnd(), words };
}

const VOWELS = ['a', '@', 'o', 'u', 'u-', 'i', 'e', 'E'];
const isPause = ({ name }) => name.startsWith('_');
const syllables = (text) => text.match(/[가-힣]/g)?.length ?? 0;

/** The sound with which a syllable begins; `count` syllables stand before it. */
function onsetOf(sounds, count) {
  const vowels = sounds.flatMap(({ name }, index) => (VOWELS.includes(name) ? [index] : []));
  const vowel = vowels[count];
  if (vowel === undefined) return null;
  return sounds[Math.max(vowels[count - 1] + 1, vowel - 1)];
}

async function speakLine(speak, dir, { voice, rate, pitch, range }, text) {
  const { spoken, words } = readLine(text);
  const file = join(dir, 'line.pcm');
  const { stdout } = await run(speak, [voice, ...[rate, pitch, range].map(String), spoken, file]);
  const events = stdout
    .trim()
    .split('\n')
    .map((line) => line.split(' '));
  const sounds = events
    .filter(([kind]) => kind === 'sound')
    .map(([, at, name]) => ({ at: Number(at), name }));
  // A line of a single word has no mark.
  const marks = [['word', 0, 1], ...events]
    .filter(([kind]) => kind === 'word')
    .map(([, at, place]) => ({ at: Number(at), from: Number(place) - 1 }));
  const end = sounds[sounds.findLastIndex((sound) => !isPause(sound)) + 1].at;

  // Short words are spoken, and marked, as one with their neighbour.
  const startOf = (word) => {
    const mark = marks.findLast(({ from }) => from < word.to);
    const before = syllables(spoken.slice(mark.from, word.from));
    return before === 0
      ? mark.at
      : onsetOf(
          sounds.filter(({ at }) => at >= mark.at),
          before,
        )?.at;
  };
  const starts = [...words.map(startOf), end];
  const timed = words.map((word, index) => {
    const start = starts[index];
    const pause = sounds.find((sound) => isPause(sound) && sound.at > start && sound.at < starts[index + 1]);
    const stop = pause?.at ?? starts[index + 1];
    if (!(stop > start)) throw new Error(`no time for "${word.text}" in "${text}"`);
    return { text: word.text, start, end: stop };
  });
  const pcm = await readFile(file);
  return { samples: new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length >> 1), end, words: timed, sounds };
}

/** Answers where all sounds and words lie, in seconds, and writes a sound file for each person. */
export async function speakText({ people, lines }, speak, dir) {
  const said = [];
  let at = LEAD_SECONDS * 1000;
  for (const [who, text, pause, shot] of lines) {
    const line = await speakLine(speak, dir, people[who], text);
    said.push({ ...line, who, shot, at });
    at += line.end + pause * 1000;
  }
  const length = Math.ceil(at / 1000);

  const tracks = {};
  for (const who of Object.keys(people)) {
    const track = new Int16Array(length * RATE);
    for (const line of said.filter((one) => one.who === who)) {
      track.set(
        line.samples.subarray(0, Math.round((line.end / 1000 + 0.03) * RATE)),
        Math.round((line.at / 1000) * RATE),
      );
    }
    tracks[who] = join(dir, `${who}.pcm`);
    await writeFile(tracks[who], Buffer.from(track.buffer));
  }
  const moved = (line) => (time) => seconds(line.at + time);
  return {
    seconds: length,
    tracks,
    lines: said.map((line) => {
      const on = moved(line);
      return {
        who: line.who,
        shot: line.shot,
        start: on(0),
        end: on(line.end),
        words: line.words.map(({ text, start, end }) => ({ text, start: on(start), end: on(end) })),
        sounds: line.sounds.map(({ at, name }) => ({ at: on(at), name })),
      };
    }),
  };
}

/** As the application stores what was said; the times are measured. */
export function transcriptOf(lines) {
  const words = lines
    .flatMap((line) => line.words)
    .map(({ text, start, end }, index) => ({ index, text, start, end, p: 1 }));
  const sentences = [];
  let first = 0;
  for (const { index, text, end } of words) {
    if (!/[.?!]$/.test(text) && index < words.length - 1) continue;
    const row = words.slice(first, index + 1);
    sentences.push({
      index: sentences.length,
      text: row.map((word) => word.text).join(' '),
      start: row[0].start,
      end,
      wordStart: first,
      wordEnd: index,
    });
    first = index + 1;
  }
  const people = new Set(lines.map(({ who }) => who));
  const speakers = lines.map(({ who, start, end }) => [start, end, `0:${who.toUpperCase()}`]);
  return {
    language: 'ko',
    words,
    sentences,
    timing: 'aligned',
    timingVersion: 2,
    ...(people.size > 1 && { speakers }),
  };
}
