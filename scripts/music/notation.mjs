/**
 * Turns a score into notes.
 *
 * A score has sections of chords and a tune, a band, and a form that tells in which order and how they are played.
 * "|" parts bars, and what stands in a bar shares it evenly. "-" holds what came before, "." is a rest.
 *
 * - `chords`: one a bar, or two with a comma: "Dm9 G7 C/E F,G".
 * - `tune`: lines of four bars, such as "e5 - d5 c5 | bb4 - - . | …".
 * - `keys` and `extra`: x the chord, o softly, d and u strummed down and up, p a power chord, 1 to 6 its notes from
 *   the root upwards.
 * - `bass`: 1, 3, 5 and 8 of the chord, > a step towards the next one.
 * - `drums`: one of the grooves. A section plays the patterns of the one before it unless it has its own.
 * - `form`: a section's letter, then how many of its last bars if not all, then signs: "_" without the tune, "'" the
 *   tune on the second instrument, "+" with everybody, "~" thinned out. The `end` chord and note close the piece.
 * - `band`: an instrument for each part, with the octaves by which it is moved. `mix` changes a part's loudness in dB,
 *   `dull` takes away what lies above so many hertz, and a `machine` plays dead on time.
 */
import { DRUMS, FILLS, GROOVES } from './band.mjs';

const LETTERS = { c: 0, d: 2, e: 4, f: 5, g: 7, a: 9, b: 11 };
const ACCIDENTALS = { '': 0, '#': 1, b: -1 };
/** For each kind of chord, the semitones above the root: the third, the fifth and any added notes. */
const QUALITIES = {
  '': [4, 7],
  m: [3, 7],
  6: [4, 7, 9],
  m6: [3, 7, 9],
  7: [4, 7, 10],
  maj7: [4, 7, 11],
  m7: [3, 7, 10],
  9: [4, 7, 10, 14],
  maj9: [4, 7, 11, 14],
  m9: [3, 7, 10, 14],
  add9: [4, 7, 14],
  sus4: [5, 7],
  '7sus4': [5, 7, 10],
  m7b5: [3, 6, 10],
  dim7: [3, 6, 9],
};
const LOWEST = { bass: 33, root: 45, chord: 54 };
const STRUM_SECONDS = 0.011;
/** Seconds. Long enough for the last chord to be heard before the fade-out of three seconds. */
const MIN_ENDING_SECONDS = 5;

const fail = (what) => {
  throw new Error(`unknown: ${what}`);
};
const classOf = (letter, accidental) => LETTERS[letter.toLowerCase()] + ACCIDENTALS[accidental];
const atOrAbove = (lowest, pitch) => lowest + ((((pitch - lowest) % 12) + 12) % 12);

function readNote(text) {
  const [, letter, accidental, octave] = /^([a-g])([#b]?)(\d)$/.exec(text) ?? fail(text);
  return 12 * (Number(octave) + 1) + classOf(letter, accidental);
}

function readChord(text) {
  const [, letter, accidental, quality, over, overAccidental] =
    /^([A-G])([#b]?)([^/]*)(?:\/([A-G])([#b]?))?$/.exec(text) ?? fail(text);
  const root = classOf(letter, accidental);
  return { root, steps: QUALITIES[quality] ?? fail(text), low: over ? classOf(over, overAccidental) : root };
}

/**
 * Returns the keys of a chord. All chords are in the same octave, so that the voices move in small steps. A chord of
 * more than four notes leaves its root to the bass.
 */
const voicing = ({ root, steps }) =>
  (steps.length > 3 ? steps : [0, ...steps])
    .map((step) => atOrAbove(LOWEST.chord, root + step))
    .sort((a, b) => a - b);

function chordKeys(sign, chord) {
  const root = atOrAbove(LOWEST.root, chord.root);
  const [third, fifth, colour = 12] = chord.steps;
  const close = voicing(chord);
  if (sign === 'p') return [0, fifth, 12].map((step) => atOrAbove(40, root) + step);
  if (sign === 'd') return [...close, close[0] + 12];
  if (sign === 'u') return [close[0] + 12, ...close.slice(1).reverse()];
  if (sign === 'x' || sign === 'o') return close;
  return [root + ([0, fifth, colour, 12 + third, 12 + fifth, 24][sign - 1] ?? fail(sign))];
}

function bassKey(sign, chord, next) {
  const low = atOrAbove(LOWEST.bass, chord.low);
  if (sign === '>') return atOrAbove(LOWEST.bass, next.low) - 1;
  if (sign === '1' || sign === '8') return sign === '1' ? low : low + 12;
  return atOrAbove(low, chord.root + (chord.steps['35'.indexOf(sign)] ?? fail(sign)));
}

/** Returns the signs of a line with their start and length in bars. A line that is too short is repeated. */
function signsOf(line, bars, split = (bar) => [...bar]) {
  const written = line.split('|').map((bar) => split(bar.trim()));
  const signs = [];
  let last = null;
  for (let bar = 0; bar < bars; bar += 1) {
    const steps = written[bar % written.length];
    steps.forEach((sign, index) => {
      const length = 1 / steps.length;
      if (sign === '-') {
        if (last) last.length += length;
        return;
      }
      last = sign === '.' ? null : { sign, at: bar + index * length, length };
      if (last) signs.push(last);
    });
  }
  return signs;
}

/** Returns the notes of all parts when a section is played once, in bars from its start. */
function notesOfPass(section, signs, fill) {
  const chords = section.chords.split(' ').map((bar) => bar.split(',').map(readChord));
  const bars = chords.length;
  const tune = section.tune.join('|');
  if (tune.split('|').length !== bars) throw new Error(`not ${bars} bars: ${tune}`);
  const chordAt = (at) => {
    const inBar = chords[Math.floor(at + 1e-6) % bars];
    return inBar[Math.floor(((at + 1e-6) % 1) * inBar.length)];
  };
  const [isFull, isThin] = [signs.includes('+'), signs.includes('~')];
  const notes = [];
  const add = (part, { at, length }, key, velocity, late = 0) =>
    notes.push({ part, at, length, key, velocity: velocity * (isFull ? 1.06 : isThin ? 0.88 : 1), late });

  const singers = signs.includes('_')
    ? []
    : isFull
      ? ['lead', 'second']
      : [signs.includes("'") ? 'second' : 'lead'];
  for (const note of signsOf(tune, bars, (bar) => bar.split(/\s+/))) {
    const stress = (note.at % 0.5 === 0 ? 6 : 0) + Math.min(6, note.length * 12);
    for (const part of singers) add(part, note, readNote(note.sign), part === singers[0] ? 80 + stress : 64);
  }

  const patterns = { keys: section.keys, extra: (isFull || signs.includes("'")) && section.extra };
  for (const [part, pattern] of Object.entries(patterns)) {
    for (const note of pattern ? signsOf(pattern, bars) : []) {
      const velocity = ('ou'.includes(note.sign) ? 60 : 74) + (note.at % 0.5 === 0 ? 6 : 0);
      const spread = 'du'.includes(note.sign) ? STRUM_SECONDS : 0.002;
      // With the pedal, the notes of a broken chord sound until the next chord.
      const span = 1 / chords[Math.floor(note.at)].length;
      const length = section.pedal && part === 'keys' ? span - ((note.at + 1e-6) % span) : note.length;
      for (const [index, key] of chordKeys(note.sign, chordAt(note.at)).entries()) {
        add(part, { at: note.at, length }, key + (part === 'extra' ? 12 : 0), velocity, index * spread);
      }
    }
  }
  if (isFull || isThin || section.padded) {
    chords.forEach((inBar, bar) => {
      for (const [index, chord] of inBar.entries()) {
        const held = { at: bar + index / inBar.length, length: 1.04 / inBar.length };
        for (const key of voicing(chord)) add('pad', held, key, 70);
      }
    });
  }
  for (const note of signsOf(isThin ? '1-1-' : section.bass, bars)) {
    const key = bassKey(note.sign, chordAt(note.at), chordAt(Math.floor(note.at) + 1));
    add('bass', note, key, note.at % 0.5 === 0 ? 98 : 86);
  }

  const hit = (drum, note) => {
    const [key, velocity] = DRUMS[drum];
    add(drum === 'kick' ? 'kick' : 'drums', note, key, note.sign === 'o' ? velocity * 0.72 : velocity);
  };
  const groove = section.drums ? (GROOVES[section.drums] ?? fail(section.drums)) : {};
  const fillFrom = fill && !isThin ? bars - 0.5 : bars;
  for (const [drum, pattern] of Object.entries(groove)) {
    if (isThin && ['snare', 'clap', 'openHat', 'lowTom'].includes(drum)) continue;
    for (const note of signsOf(pattern, bars)) if (drum === 'kick' || note.at < fillFrom) hit(drum, note);
  }
  for (const [drum, pattern] of Object.entries(FILLS[fill] ?? {})) {
    for (const note of signsOf(pattern, bars)) if (note.at >= fillFrom) hit(drum, note);
  }
  if (fill && !isThin) hit('crash', { at: 0, length: 1 });
  return { notes, bars };
}

function endingOf({ end, fill, kit }) {
  const [name, note] = end.split(' ');
  const chord = readChord(name);
  const held = (part, key, velocity, late = 0) => ({ part, at: 0, length: 1.5, key, velocity, late });
  return [
    held('lead', readNote(note), 84),
    held('bass', bassKey('1', chord), 96),
    ...voicing(chord).flatMap((key, index) => [held('keys', key, 76, index * 0.02), held('pad', key, 66)]),
    ...(kit ? [held('kick', ...DRUMS.kick)] : []),
    ...(fill ? [held('drums', ...DRUMS.crash)] : []),
  ];
}

/** Returns the notes, the length of the piece and the start of its last chord, all in seconds. */
export function readScore(score) {
  const { bpm, beats = 4, swing } = score;
  const barSeconds = (beats * 60) / bpm;
  const sections = {};
  let before = {};
  for (const [name, section] of Object.entries(score.sections)) {
    before = { ...before, ...section };
    sections[name] = before;
  }

  const notes = [];
  let bar = 0;
  for (const pass of score.form.split(' ')) {
    const [, name, count, signs] = /^([A-Z])(\d*)([_'+~]*)$/.exec(pass) ?? fail(pass);
    const played = notesOfPass(sections[name], signs, score.fill);
    const skipped = count ? played.bars - Number(count) : 0;
    for (const note of played.notes)
      if (note.at >= skipped) notes.push({ ...note, at: bar + note.at - skipped });
    bar += played.bars - skipped;
  }
  for (const note of endingOf(score)) notes.push({ ...note, at: bar });

  /**
   * Converts bars to seconds. `swing` delays every second eighth or sixteenth note: it is `[8 or 16, the first note's
   * share of each pair]`.
   */
  const secondsAt = (at) => {
    if (!swing) return at * barSeconds;
    const [unit, share] = swing;
    const pairs = (at * beats * unit) / 8;
    const inPair = pairs % 1;
    const swung = inPair < 0.5 ? inPair * 2 * share : share + (inPair - 0.5) * 2 * (1 - share);
    return ((Math.floor(pairs) + swung) * 8 * barSeconds) / (beats * unit);
  };
  return {
    loop: Number((bar * barSeconds).toFixed(3)),
    seconds: Number((bar * barSeconds + Math.max(2 * barSeconds, MIN_ENDING_SECONDS)).toFixed(2)),
    notes: notes.map(({ part, at, length, key, velocity, late }) => {
      const start = secondsAt(at);
      return {
        part,
        key,
        velocity,
        start: start + late,
        end: start + (secondsAt(at + length) - start) * 0.94,
      };
    }),
  };
}
