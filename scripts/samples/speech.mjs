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

/** Returns the text to speak, and the position in it at which each written word begins. */
function readLine(text) {
  const words = [];
  let spoken = '';
  for (const [, written, said, plain] of text.matchAll(TOKEN)) {
    const from = spoken.length;
    // Corrects the pronunciation of ㅂ before ㄴ, which sounds like ㅁ. The synthesiser knows most other rules.
    spoken += `${(said ?? plain).replaceAll('습니', '슴니').replaceAll('닙니', '님니').replaceAll('립니', '림니')} `;
    words.push({ text: written ?? plain, from, to: spoken.length });
  }
  return { spoken: spoken.trimEnd(), words };
}

const VOWELS = ['a', '@', 'o', 'u', 'u-', 'i', 'e', 'E'];
const isPause = ({ name }) => name.startsWith('_');
const syllables = (text) => text.match(/[가-힣]/g)?.length ?? 0;

/** Returns the first sound of a syllable. `count` syllables come before it. */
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
  // The synthesiser doesn't report the start of a line with a single word, so it is added.
  const marks = [['word', 0, 1], ...events]
    .filter(([kind]) => kind === 'word')
    .map(([, at, place]) => ({ at: Number(at), from: Number(place) - 1 }));
  const end = sounds[sounds.findLastIndex((sound) => !isPause(sound)) + 1].at;

  // The synthesiser joins short words with their neighbours and reports only the first, so the others are found by
  // counting syllables.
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

/** Returns the times of all sounds and words in seconds, and writes a sound file for each person. */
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

/** Returns the transcript in the application's own format, with the measured times. */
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
