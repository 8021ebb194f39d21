// A small synthesiser for sound effects. An instrument returns voices, and each voice is a function that adds itself to
// the samples of a sound.
export const RATE = 48000;

// Random numbers that are the same in every run, so that a sound changes only with its recipe.
let seed = 1;
const random = () => {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
};
/** Returns a random number between two, for sounds that shouldn't be too regular. */
export const about = (from, to) => from + random() * (to - from);

const list = (value) => (Array.isArray(value) ? value : [value]);
/** Returns the value at `x` (0 to 1) of a line through evenly spaced points. */
function along(points, x) {
  const at = x * (points.length - 1);
  const index = Math.floor(at);
  const from = points[index];
  return from + ((points[index + 1] ?? from) - from) * (at - index);
}

/** Volume curves. Each returns the volume at a moment of a voice, from 0 (start) to 1 (end). */
const SHAPES = {
  hit: (x) => Math.exp(-6 * x),
  ring: (x) => Math.exp(-4 * x),
  hold: () => 1,
  swell: (x) => Math.sin(Math.PI * x ** 0.8) ** 2,
  rise: (x) => x ** 2.2,
  fall: (x) => (1 - x) ** 1.5,
};

/** Returns a voice. It calls `sample(x, seconds)` for each moment and adds the result to the sound. */
function voice(seconds, { at = 0, vol = 1, shape = 'hit', soft = 0.003, beat }, sample) {
  return (out) => {
    const start = Math.round(at * RATE);
    const count = Math.min(Math.round(seconds * RATE), out.length - start);
    const edge = Math.min(seconds / 2, soft);
    const loud = SHAPES[shape];
    for (let index = 0; index < count; index++) {
      const t = index / RATE;
      const x = t / seconds;
      const edges = Math.min(1, t / edge, (seconds - t) / edge);
      // `beat` is how many times a second the volume swells.
      const pulse = beat ? 0.5 - 0.5 * Math.cos(2 * Math.PI * beat * t) : 1;
      out[start + index] += vol * edges * pulse * loud(x) * sample(x, t);
    }
  };
}

const WAVES = {
  sine: (phase) => Math.sin(2 * Math.PI * phase),
  triangle: (phase) => 4 * Math.abs(phase - Math.floor(phase + 0.5)) - 1,
  square: (phase, step) => 0.6 * (saw(phase, step) - saw(phase + 0.5, step)),
  saw: (phase, step) => 0.8 * saw(phase, step),
};

/** Returns a sawtooth wave. Its edge is smoothed over one sample, since a sharp edge would add false tones. */
function saw(phase, step) {
  const x = phase - Math.floor(phase);
  const near = x < step ? x / step - 1 : x > 1 - step ? (x - 1) / step + 1 : null;
  return 2 * x - 1 - (near === null ? 0 : x < step ? -near * near : near * near);
}

/**
 * Plays a tone that glides through the given pitches. `wobble` is [times per second, share of the pitch], and `fm` is
 * [ratio, depth].
 */
export function tone(pitch, seconds, { wave = 'sine', wobble, fm, ...how } = {}) {
  const logs = list(pitch).map(Math.log);
  const shape = WAVES[wave];
  return (out) => {
    let phase = 0;
    let other = 0;
    voice(seconds, how, (x, t) => {
      const sway = wobble ? 1 + wobble[1] * Math.sin(2 * Math.PI * wobble[0] * t) : 1;
      const step = (Math.exp(along(logs, x)) * sway) / RATE;
      phase += step;
      if (!fm) return shape(phase, step);
      other += step * fm[0];
      return shape(phase + fm[1] * (1 - x) * Math.sin(2 * Math.PI * other), step);
    })(out);
  };
}

/**
 * Returns a filter that passes a band of frequencies, or those below or above it. Its frequency may change at any time.
 */
function filter(kind, q) {
  let low = 0;
  let band = 0;
  return (input, frequency) => {
    const g = 2 * Math.sin((Math.PI * Math.min(frequency, RATE / 7)) / RATE);
    let high = 0;
    // Runs twice for each sample. Otherwise it would become unstable at high frequencies.
    for (let pass = 0; pass < 2; pass++) {
      low += (g / 2) * band;
      high = input - low - band / q;
      band += (g / 2) * high;
    }
    return { low, band: band / Math.sqrt(q), high }[kind];
  };
}

/** Plays filtered noise, for example for air, water, cloth or crowds. */
export function noise(frequency, seconds, { kind = 'band', q = 1.2, ...how } = {}) {
  const logs = list(frequency).map(Math.log);
  return (out) => {
    const pass = filter(kind, q);
    voice(seconds, how, (x) => 1.6 * pass(about(-1, 1), Math.exp(along(logs, x))))(out);
  };
}

/** Imitates a voice: a buzzing tone is filtered by two resonances that move as in a mouth. */
export function mouth(pitch, vowels, seconds, { breath = 0.05, wobble, ...how } = {}) {
  const logs = list(pitch).map(Math.log);
  const [first, second] = [0, 1].map((index) => list(vowels).map((vowel) => Math.log(VOWELS[vowel][index])));
  return (out) => {
    const throat = filter('band', 7);
    const lips = filter('band', 9);
    let phase = 0;
    voice(seconds, { shape: 'hold', soft: 0.03, ...how }, (x, t) => {
      const sway = wobble ? 1 + wobble[1] * Math.sin(2 * Math.PI * wobble[0] * t) : 1;
      const step = (Math.exp(along(logs, x)) * sway) / RATE;
      phase += step;
      const source = saw(phase, step) + breath * about(-1, 1) * 4;
      return 2 * throat(source, Math.exp(along(first, x))) + 1.4 * lips(source, Math.exp(along(second, x)));
    })(out);
  };
}
const VOWELS = {
  a: [800, 1200],
  e: [500, 1900],
  i: [300, 2400],
  o: [480, 850],
  u: [320, 750],
  m: [250, 1000],
};

// ---- Instruments ------------------------------------------------------------------------------------------

const partials =
  (shares) =>
  (pitch, seconds, { vol = 1, ...how } = {}) =>
    shares.map(([ratio, share, life]) =>
      tone(
        list(pitch).map((one) => one * ratio),
        seconds * life,
        { ...how, vol: vol * share },
      ),
    );

export const bell = partials([
  [1, 0.6, 1],
  [2.76, 0.35, 0.6],
  [5.4, 0.2, 0.35],
  [8.9, 0.1, 0.2],
]);
/** A wooden bar that is struck. */
export const bar = partials([
  [1, 0.8, 1],
  [3.93, 0.25, 0.3],
  [9.2, 0.1, 0.12],
]);
export const metal = partials([
  [1, 0.4, 1],
  [1.51, 0.35, 0.8],
  [2.37, 0.35, 0.7],
  [3.83, 0.3, 0.5],
  [5.93, 0.2, 0.4],
]);

export const drum = (pitch, seconds, { vol = 1, ...how } = {}) => [
  tone([pitch * 3.2, pitch * 1.1, pitch, pitch, pitch * 0.9], seconds, { ...how, vol }),
  noise([2500, 300], Math.min(0.05, seconds), { ...how, vol: vol * 0.5 }),
];

export const brass = (pitch, seconds, how = {}) =>
  [1, 1.004, 0.5].map((ratio, index) =>
    tone(
      list(pitch).map((one) => one * ratio),
      seconds,
      {
        wave: 'saw',
        shape: 'fall',
        soft: 0.025,
        wobble: [5.5, 0.004],
        ...how,
        vol: (how.vol ?? 1) * [0.3, 0.3, 0.2][index],
      },
    ),
  );

export const flute = (pitch, seconds, how = {}) => [
  tone(pitch, seconds, { shape: 'hold', soft: 0.03, wobble: [5, 0.006], ...how }),
  noise(pitch, seconds, { shape: 'hold', soft: 0.03, q: 6, ...how, vol: (how.vol ?? 1) * 0.12 }),
];

export const chip = (pitch, seconds, how = {}) => [
  tone(pitch, seconds, { wave: 'square', shape: 'fall', vol: 0.5, ...how }),
];

const STEPS = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };
/** Returns the frequency in Hz of a note such as "C#5". */
function note(name) {
  const [, letter, sharp, octave] = /^([A-G])(#?)(\d)$/.exec(name);
  return 440 * 2 ** ((STEPS[letter] + (sharp ? 1 : 0) - 9) / 12 + Number(octave) - 4);
}

/**
 * Plays notes such as "C5 E5 G5", each `step` seconds after the last. A dash is a rest, and a plus sign joins the notes
 * of a chord. Each note sounds for `seconds`.
 */
export function tune(instrument, notes, step, seconds = step, { at = 0, ...how } = {}) {
  return notes
    .split(' ')
    .flatMap((names, index) =>
      names === '-'
        ? []
        : names.split('+').map((name) => instrument(note(name), seconds, { ...how, at: at + index * step })),
    );
}

/**
 * Repeats a sound until a moment. `make` gets the time of each repetition and the share of the whole that has passed.
 */
export function every(step, until, make, at = 0) {
  const voices = [];
  for (let moment = at; moment < until - 1e-9; moment += step) voices.push(make(moment, moment / until));
  return voices;
}

// ---- The finished sound -----------------------------------------------------------------------------------

/** Adds the echo of a room with eight delays whose repetitions don't coincide. */
function addRoom(out, amount) {
  const dry = out.slice();
  for (const [index, delay] of [1009, 1289, 1693, 2111, 2593, 3163, 3761, 4327].entries()) {
    const line = new Float32Array(delay);
    let dull = 0;
    for (let at = 0; at < out.length; at++) {
      const back = line[at % delay];
      dull += 0.45 * (back - dull);
      line[at % delay] = dry[at] + 0.78 * dull;
      out[at] += (amount / 4) * (index % 2 ? -back : back);
    }
  }
}

const WINDOW = 0.4 * RATE;
const LOUDNESS = 0.08;
/** Leaves room for Opus, which makes some peaks a quarter higher. */
const HIGHEST_PEAK = 0.75;

/** Makes all sounds equally loud, measured in their loudest 400 ms as ears do, and prevents clipping. */
function level(out) {
  let loudest = 1e-9;
  for (let start = 0; start < out.length; start += WINDOW / 2) {
    const part = out.subarray(start, start + WINDOW);
    let squares = 0;
    for (const sample of part) squares += sample * sample;
    loudest = Math.max(loudest, squares / WINDOW);
  }
  const gain = LOUDNESS / Math.sqrt(loudest);
  const edge = Math.min(0.08, out.length / RATE / 10) * RATE;
  for (let at = 0; at < out.length; at++) {
    const end = Math.min(1, (out.length - 1 - at) / edge);
    out[at] = HIGHEST_PEAK * Math.tanh((gain * out[at] * end) / HIGHEST_PEAK);
  }
}

/** Plays a recipe. Returns samples from -1 to 1, exactly as many as the length requires. */
export function play(recipe, seconds, { room = 0 } = {}) {
  seed = 1;
  const out = new Float32Array(Math.round(seconds * RATE));
  for (const add of [recipe(seconds)].flat(Number.POSITIVE_INFINITY)) add(out);
  if (room) addRoom(out, room);
  level(out);
  return out;
}
