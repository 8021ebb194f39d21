// How each built-in sound effect is made. `s` is its length in seconds.
import {
  about,
  bar,
  bell,
  brass,
  chip,
  drum,
  every,
  flute,
  metal,
  mouth,
  noise,
  tone,
  tune,
} from './synth.mjs';

/** The amount of reverb for each category. */
export const ROOMS = {
  bell: 0.2,
  magic: 0.3,
  impact: 0.25,
  tension: 0.35,
  quiz: 0.15,
  celebrate: 0.25,
  reaction: 0.2,
  music: 0.3,
  transition: 0.15,
  nature: 0.1,
  human: 0.15,
  sports: 0.2,
};

const air = (band, s, how) => noise(band, s, { shape: 'swell', q: 1.6, ...how });
const pop = (pitch, s, how) => tone([pitch, pitch * 2.1], s, { soft: 0.002, ...how });
const click = (at = 0, vol = 1, band = 3200) => noise(band, 0.025, { at, vol, q: 2, soft: 0.001 });
const chord = (instrument, notes, s, how) => tune(instrument, notes, s, s, how);
const glitter = (s, from, to, how) =>
  every(0.055, s * 0.8, (at, x) =>
    bell(from * (to / from) ** x * about(0.9, 1.12), 0.45, { at, vol: about(0.3, 0.7), ...how }),
  );
const claps = (s, each, swell = () => 1) =>
  every(each, s, (at, x) =>
    noise(about(900, 2200), 0.05, { at: at + about(0, each), vol: swell(x) * about(0.3, 1) }),
  );
const burst = (s, how) => [noise([5000, 200], s, { kind: 'low', ...how }), ...drum(55, s, how)];

const WHOOSH = {
  whoosh: (s) => air([350, 2600, 500], s),
  swish: (s) => air([1200, 5200, 2400], s),
  'swish-double': (s) => [air([1200, 5200, 2400], s / 2), air([1500, 6000, 2800], s / 2, { at: s / 2 })],
  'whoosh-long': (s) => [air([200, 1900, 300], s), air([500, 4200, 700], s, { vol: 0.4 })],
  'whoosh-down': (s) => air([4200, 900, 180], s),
  'whoosh-low': (s) => [
    air([120, 520, 110], s, { q: 2 }),
    tone([60, 110, 50], s, { shape: 'swell', vol: 0.3 }),
  ],
  'whoosh-high': (s) => air([3000, 7000, 4000], s),
  swoosh: (s) => air([500, 3600, 1400], s, { q: 3 }),
  'pass-by': (s) => [
    tone([150, 145, 96, 92], s, { wave: 'saw', shape: 'swell', vol: 0.4 }),
    air([500, 1600, 350], s),
  ],
  'air-cut': (s) => air([2200, 6500, 900], s, { q: 4 }),
  flutter: (s) => air([900, 2200, 1300], s, { beat: 17 }),
  'reverse-whoosh': (s) => noise([250, 700, 4500], s, { shape: 'rise' }),
};

const POP = {
  pop: (s) => pop(420, s),
  'pop-small': (s) => pop(760, s),
  'pop-big': (s) => [pop(190, s), noise([1800, 300], 0.06)],
  bubble: (s) => tone([420, 520, 1150], s, { shape: 'ring' }),
  bubbles: (s) =>
    every(0.09, s - 0.12, (at) => {
      const pitch = about(380, 900);
      return tone([pitch, pitch * 1.9], 0.1, { at, vol: about(0.5, 1) });
    }),
  cork: (s) => [noise([900, 2600], 0.05, { q: 4 }), tone([240, 620, 480], s, { vol: 0.8 })],
  bloop: (s) => tone([880, 330, 560], s, { shape: 'ring' }),
  'pop-up': (s) => tone([480, 1500], s),
  'pop-down': (s) => tone([1500, 480], s),
  'pop-chain': (s) => every(s / 3, s, (at, x) => pop(420 * (1 + 0.6 * x), 0.13, { at })),
  balloon: (s) => [noise([7000, 500], 0.12, { kind: 'low', soft: 0.001 }), tone([300, 90], s, { vol: 0.5 })],
};

const COMIC = {
  boing: (s) => tone([170, 330, 240, 270, 250], s, { wave: 'triangle', shape: 'ring', wobble: [14, 0.12] }),
  'boing-high': (s) =>
    tone([340, 640, 480, 540, 500], s, { wave: 'triangle', shape: 'ring', wobble: [18, 0.12] }),
  spring: (s) => tone([420, 300, 260], s, { shape: 'ring', wobble: [24, 0.2], fm: [2.4, 0.5] }),
  'slide-up': (s) => flute([500, 700, 1700], s),
  'slide-down': (s) => flute([1700, 1100, 380], s, { wobble: [7, 0.02] }),
  bonk: (s) => [bar(310, s), tone([520, 380], s, { vol: 0.5 })],
  squeak: (s) => tone([1500, 2300, 1700], s, { shape: 'swell', fm: [1, 0.3] }),
  wobble: (s) => tone([260, 210], s, { wave: 'triangle', shape: 'fall', wobble: [7, 0.25] }),
  'cartoon-run': (s) =>
    every(0.075, s, (at, x) => bar(420 + 480 * x + about(-40, 40), 0.09, { at, vol: 0.5 + x / 2 })),
  tiptoe: (s) => tune(bar, 'C5 - E5 - D#5 - F#5 -', s / 8, 0.16),
  honk: (s) => [0, s / 2].map((at) => chord(brass, 'A3+C#4', s * 0.38, { at, shape: 'hold' })),
  zip: (s) => noise([900, 6500], s, { shape: 'swell', q: 5, beat: 90 }),
};

const BELL = {
  ding: (s) => bell(1320, s),
  'ding-high': (s) => bell(2100, s),
  'ding-low': (s) => bell(660, s),
  triangle: (s) => metal(1900, s, { shape: 'ring' }),
  glass: (s) => [metal(2600, s), bell(3900, s / 2, { vol: 0.5 })],
  chime: () => tune(bell, 'E6 B5 G#6 E6 B6', 0.16, 1.1, { vol: 0.6 }),
  doorbell: (s) => tune(bell, 'E5 C5', s * 0.4, s * 0.6),
  'counter-bell': (s) => [bell(2350, s), bell(2362, s, { vol: 0.6 }), click(0, 0.5)],
  'bell-toll': (s) => [bell(196, s, { shape: 'ring' }), metal(233, s, { vol: 0.4, shape: 'ring' })],
  'ting-ting': (s) => [bell(2600, s / 2), bell(2600, s / 2, { at: s / 2 })],
  'bell-fall': () => tune(bell, 'C7 A6 F6 D6 B5 G5', 0.11, 0.7, { vol: 0.6 }),
};

const MAGIC = {
  sparkle: () => tune(bell, 'E7 G#7 B7 E8', 0.07, 0.5),
  shimmer: (s) => [glitter(s, 3000, 3600), air([5000, 8000], s, { vol: 0.15 })],
  wand: (s) => [tone([900, 2600], s * 0.6, { shape: 'swell', vol: 0.3 }), glitter(s, 1800, 4200)],
  fairy: (s) => glitter(s, 2200, 5200),
  twinkle: (s) => tune(bell, 'C8 G7 C8 E8', s / 5, 0.35),
  'glitter-rise': (s) => glitter(s, 900, 5200),
  'magic-appear': (s) => [
    tone([300, 1300], s * 0.4, { shape: 'rise', vol: 0.6 }),
    glitter(s, 2600, 4200, { vol: 0.5 }),
  ],
  'magic-vanish': (s) => [
    tone([1500, 260], s * 0.7, { shape: 'fall', vol: 0.6 }),
    glitter(s, 4200, 1200, { vol: 0.4 }),
  ],
  'chime-up': () => tune(bell, 'C6 D6 E6 G6 A6 C7 D7 E7 G7', 0.07, 0.7, { vol: 0.6 }),
  'sparkle-long': (s) => [glitter(s, 2600, 4600), tune(bell, 'E7 B7 G#7 E8', 0.3, 0.9, { vol: 0.6 })],
};

const IMPACT = {
  drum: (s) => [drum(82, s * 0.4), drum(62, s * 0.7, { at: s * 0.26, vol: 1.3 })],
  boom: (s) => burst(s),
  thud: (s) => drum(58, s),
  kick: (s) => drum(50, s),
  punch: (s) => [drum(95, s), noise([1600, 400], s * 0.5, { vol: 0.8 })],
  hit: (s) => [drum(180, s, { vol: 0.6 }), noise([3800, 900], s * 0.4)],
  slam: (s) => [burst(s * 0.8, { vol: 0.9 }), bar(130, s), click(0.07, 0.5, 900)],
  'bass-drop': (s) => tone([190, 60, 34], s, { shape: 'fall', fm: [0.5, 0.3] }),
  'cinematic-hit': (s) => [burst(s), drum(40, s, { vol: 1.3 }), metal(98, s, { vol: 0.3 })],
  heartbeat: () => [0, 0.22, 0.64, 0.86].map((at, beat) => drum(beat % 2 ? 42 : 50, 0.24, { at })),
  'double-hit': (s) => [drum(62, s / 2), drum(55, s / 2, { at: s / 2 })],
  'metal-hit': (s) => [metal(520, s), click(0, 0.8, 5000)],
  'wood-hit': (s) => bar(880, s),
  snare: (s) =>
    [0, 0.09].map((at) => [noise([3200, 1700], s - 0.1, { at, q: 0.7 }), drum(190, 0.1, { at, vol: 0.5 })]),
};

const TENSION = {
  rise: (s) => every(0.055, s, (at, x) => drum(120, 0.09, { at, vol: 0.2 + 0.8 * x })),
  'dun-dun': (s) => [chord(brass, 'C3+G3', s * 0.3), chord(brass, 'F#2+C3', s * 0.65, { at: s * 0.35 })],
  suspense: (s) =>
    chord(tone, 'C4+C#4+F#4+G5', s, { wave: 'triangle', shape: 'rise', wobble: [9, 0.01], vol: 0.4 }),
  riser: (s) => [
    noise([300, 7000], s, { shape: 'rise' }),
    tone([110, 880], s, { wave: 'saw', shape: 'rise', vol: 0.4 }),
  ],
  'riser-short': (s) => [
    noise([500, 7000], s, { shape: 'rise' }),
    tone([220, 1760], s, { wave: 'saw', shape: 'rise', vol: 0.4 }),
  ],
  reveal: (s) => [
    air([400, 3000], s * 0.4, { vol: 0.5 }),
    chord(brass, 'C4+E4+G4+C5', s * 0.7, { at: s * 0.3 }),
  ],
  'tick-tension': (s) => [
    every(s / 6, s, (at) => [click(at, 1, 2600), bar(1300, 0.05, { at, vol: 0.5 })]),
    tone([65, 69], s, { wave: 'saw', shape: 'rise', vol: 0.15 }),
  ],
  drone: (s) => chord(tone, 'C2+G2+C#3', s, { wave: 'saw', shape: 'swell', beat: 1.2, vol: 0.4 }),
  stinger: (s) => [chord(brass, 'B4+C5+F5', s), drum(70, s)],
  pulse: (s) => every(s / 4, s, (at) => tone([75, 60], s / 4, { at, wave: 'triangle', shape: 'hit' })),
  braam: (s) => [chord(brass, 'C2+G2+C3', s, { soft: 0.08 }), drum(45, s, { vol: 0.6 })],
};

const UI = {
  notify: (s) => tune(bell, 'B5 E6', s * 0.25, s * 0.7),
  click: () => [click(), click(0.022, 0.5, 1800)],
  tap: (s) => bar(900, s),
  'toggle-on': () => tune(bar, 'E6 B6', 0.06, 0.09),
  'toggle-off': () => tune(bar, 'B6 E6', 0.06, 0.09),
  message: (s) => tune(bell, 'G6 D6', 0.1, s - 0.12, { vol: 0.7 }),
  success: (s) => tune(bell, 'C6 E6 G6', 0.1, s - 0.22),
  error: (s) => tune(tone, 'E4 C4', s / 2, s * 0.42, { wave: 'triangle', shape: 'hold', soft: 0.01 }),
  swipe: (s) => air([1800, 3800], s, { q: 2.5 }),
  type: () => [click(0, 1, 2600), click(0.03, 0.4, 1400)],
  typing: (s) => every(0.1, s - 0.08, (at) => click(at + about(0, 0.05), about(0.5, 1), about(2000, 3200))),
  send: (s) => [air([700, 4200], s, { vol: 0.6 }), tone([620, 1300], s, { vol: 0.6 })],
  receive: () => tune(bar, 'C6 F6', 0.09, 0.24),
  alert: (s) => tune(bell, 'A6 A6 A6', s / 4, s / 3),
};

const steady = (pitch, s, how) => tone(pitch, s, { shape: 'hold', soft: 0.006, ...how });
const BEEP = {
  beep: (s) => steady(1000, s),
  'beep-short': (s) => steady(1000, s),
  'beep-long': (s) => steady(1000, s),
  'beep-low': (s) => steady(440, s),
  bleep: (s) => steady([1250, 1250, 1500], s, { wave: 'triangle' }),
  censor: (s) => [steady(1000, s), steady(2000, s, { vol: 0.15 })],
};

const QUIZ = {
  wrong: (s) => chord(tone, 'A#3+B3', s, { wave: 'square', shape: 'fall' }),
  correct: (s) => tune(bell, 'E6 C6', s * 0.3, s * 0.7),
  buzzer: (s) => chord(tone, 'A2+A#2', s, { wave: 'saw', shape: 'hold' }),
  'quiz-start': (s) => tune(brass, 'G4 G4 C5 - E5+G5', s / 8, s / 4),
  'countdown-beeps': () =>
    [0, 0.45, 0.9].map((at) => steady(880, 0.13, { at })).concat(steady(1760, 0.5, { at: 1.35 })),
  'time-up': (s) =>
    [0, s / 2].map((at) => chord(tone, 'D4+G#4', s * 0.4, { at, wave: 'square', shape: 'hold', vol: 0.5 })),
  'correct-up': (s) => tune(bell, 'C6 E6 G6', s * 0.2, s * 0.6),
  'wrong-low': (s) => tune(tone, 'E3 C3', s / 2, s / 2, { wave: 'square', shape: 'fall' }),
  think: (s) => tune(bar, 'C5 E5 G5 E5 C5 E5 G5 B5', s / 8, 0.25),
  question: (s) => tune(bar, 'C5 E5 A#5', s / 4, s / 2),
};

const CELEBRATE = {
  tada: (s) => [chord(brass, 'G4+B4', 0.13), chord(brass, 'C5+E5+G5', s - 0.16, { at: 0.16 })],
  fanfare: (s) => [tune(brass, 'C5 C5 C5', 0.14), chord(brass, 'C5+E5+G5+C6', s - 0.5, { at: 0.45 })],
  confetti: (s) => [
    noise([6000, 600], 0.09, { soft: 0.001 }),
    every(0.03, s, (at, x) => click(at, 0.3 * (1 - x), about(3000, 7000))),
  ],
  win: (s) => tune(chip, 'C5 E5 G5 C6 - G5 C6', s / 9, s / 7),
  'party-horn': (s) =>
    tone([330, 470, 450, 440], s, { wave: 'saw', shape: 'hold', soft: 0.05, wobble: [28, 0.03] }),
  applause: (s) => claps(s, 0.008, (x) => Math.min(1, 5 * x, 2.2 - 2 * x)),
  victory: (s) => [
    tune(brass, 'G4 C5 E5 G5 - E5', 0.16, 0.2),
    chord(brass, 'C5+E5+G5+C6', s - 1, { at: 0.98 }),
  ],
  'tada-grand': (s) => [
    chord(brass, 'G4+B4+D5', 0.2),
    chord(brass, 'C4+G4+C5+E5+G5', s - 0.24, { at: 0.24 }),
    noise(7000, s, { at: 0.24, vol: 0.4, shape: 'ring' }),
  ],
  'sparkle-pop': (s) => [pop(300, 0.2), glitter(s, 2600, 4400, { vol: 0.5 })],
};

const tick = (at, high = true) => [bar(high ? 2100 : 1500, 0.05, { at }), click(at, 0.5)];
const CLOCK = {
  tick: () => tick(0),
  'tick-tock': (s) => [tick(0), tick(s / 2, false)],
  alarm: (s) => metal(1700, s, { shape: 'hold', beat: 22 }),
  'timer-ding': (s) => [click(0, 0.5), bell(1760, s)],
  stopwatch: (s) => every(s / 6, s, (at) => tick(at)),
  'countdown-321': (s) =>
    [0, 1, 2].map((at) => steady(660, 0.18, { at })).concat(steady(1320, s - 3, { at: 3 })),
  'clock-strike': (s) =>
    [0, s / 2].map((at) => [bell(262, s / 2, { at, shape: 'ring' }), metal(311, s / 2, { at, vol: 0.4 })]),
  'fast-tick': (s) => every(0.1, s, (at) => tick(at, Math.round(at * 10) % 2 === 0)),
};

const GAME = {
  coin: (s) => [chip(988, 0.08, { shape: 'hold' }), chip(1319, s - 0.08, { at: 0.08 })],
  jump: (s) => chip([260, 780], s),
  'power-up': (s) => tune(chip, 'G4 B4 D5 G5 B5 D6 G6', s / 7),
  'laser-game': (s) => [0, s / 2].map((at) => chip([2400, 300], s / 2, { at })),
  'explosion-8bit': (s) =>
    every(0.012, s, (at, x) =>
      tone(about(40, 700) * (1.1 - x), 0.012, {
        at,
        wave: 'square',
        shape: 'hold',
        vol: 1 - x,
        soft: 0.0005,
      }),
    ),
  'level-up': (s) =>
    tune(chip, 'C5 E5 G5 C6 E6 G6', 0.08, 0.1).concat(chord(chip, 'C6+G6', s - 0.5, { at: 0.5 })),
  'game-over': (s) => tune(chip, 'C5 G4 E4 A4 G#4 G4 C4', s / 7, s / 6),
  'one-up': (s) => tune(chip, 'E5 G5 E6 C6 D6 G6', s / 7, s / 6),
  select: (s) => tune(chip, 'E6 B6', s / 2),
  hurt: (s) => chip([500, 140], s, { wobble: [30, 0.2] }),
  pickup: (s) => tune(chip, 'B5 E6 G#6', s / 3),
  shoot: (s) => [chip([1500, 200], s), noise([4000, 800], s * 0.4, { vol: 0.5 })],
  'blip-8bit': (s) => chip(1200, s, { shape: 'hold' }),
  'stage-clear': (s) =>
    tune(chip, 'G4 C5 E5 G5 C6 E6 G6 - E6', 0.11, 0.13).concat(chord(chip, 'C6+E6+G6', s - 1, { at: 1 })),
};

const scramble = (s, low, high, each, how) =>
  every(each, s, (at) =>
    tone(about(low, high), each, {
      at,
      wave: 'square',
      shape: 'hold',
      soft: 0.001,
      vol: about(0, 1),
      ...how,
    }),
  );
const TECH = {
  glitch: (s) => [scramble(s, 80, 3000, 0.022), noise(4000, s, { beat: 31, vol: 0.5, shape: 'hold' })],
  zap: (s) => tone([3600, 180], s, { wave: 'saw', wobble: [70, 0.3] }),
  laser: (s) => tone([2600, 240], s, { wave: 'saw', shape: 'fall', fm: [1.5, 0.4] }),
  robot: (s) => scramble(s, 180, 900, 0.09, { vol: 0.7, fm: [0.5, 1] }),
  scan: (s) => tone([500, 1900, 500, 1900, 500], s, { shape: 'hold', soft: 0.05, fm: [2, 0.2] }),
  'power-on': (s) => [
    tone([70, 420], s, { wave: 'saw', shape: 'rise', vol: 0.5 }),
    bell(1320, 0.3, { at: s - 0.3 }),
  ],
  'power-off': (s) => tone([520, 40], s, { wave: 'saw', shape: 'fall' }),
  static: (s) => noise([3000, 5000, 2500], s, { shape: 'hold', q: 0.6, beat: 13 }),
  teleport: (s) => [
    tone([300, 2600], s, { shape: 'swell', wobble: [28, 0.2] }),
    glitter(s, 1500, 5000, { vol: 0.3 }),
  ],
  computer: (s) => scramble(s, 700, 2600, 0.075),
  data: (s) => scramble(s, 1400, 4200, 0.03),
  hum: (s) => [1, 2, 3, 5].map((over) => steady(60 * over, s, { vol: 1 / over, soft: 0.15 })),
};

const plop = (at, vol = 1) => {
  const pitch = about(500, 1300);
  return tone([pitch, pitch * 0.8, pitch * 1.7], 0.09, { at, vol });
};
const water = (s, each, how) => [
  noise([900, 1300, 800], s, { shape: 'hold', q: 0.6, soft: 0.3, vol: 0.25, ...how }),
  every(each, s - 0.1, (at) => plop(at, about(0.05, 0.35))),
];
const NATURE = {
  drop: (s) => tone([900, 700, 1900], s),
  splash: (s) => [
    noise([2600, 700], s, { q: 0.6 }),
    every(0.05, s - 0.1, (at, x) => plop(at, 0.5 * (1 - x))),
  ],
  'water-bubbles': (s) => every(0.045, s - 0.1, (at) => plop(at, about(0.3, 1))),
  rain: (s) => [
    noise(5200, s, { shape: 'hold', q: 0.5, soft: 0.35, vol: 0.5 }),
    every(0.008, s, (at) => click(at, about(0, 0.5), about(2000, 7000))),
  ],
  wind: (s) => [
    noise([300, 620, 380, 800, 300], s, { shape: 'hold', q: 4, soft: 0.5 }),
    noise([900, 500, 1400], s, { shape: 'swell', q: 3, vol: 0.4 }),
  ],
  thunder: (s) => [
    noise([4000, 300], 0.25),
    every(0.16, s * 0.8, (at, x) =>
      noise([260, 70], 0.9, { at: at + about(0, 0.1), kind: 'low', vol: about(0.5, 2) * (1 - x) }),
    ),
  ],
  bird: () =>
    [0, 0.28, 0.42, 0.8].map((at, call) =>
      tone(call % 2 ? [4200, 3300, 4600] : [3000, 4500, 3600], 0.13, {
        at,
        shape: 'swell',
        wobble: [32, 0.05],
      }),
    ),
  stream: (s) => water(s, 0.022),
};

const BODY = {
  clap: (s) => [0, 0.011, 0.019].map((at) => noise([1500, 1100], s - 0.02, { at, q: 1.4, soft: 0.001 })),
  snap: (s) => [noise([2600, 1900], s, { q: 3, soft: 0.001 }), bar(1700, 0.04, { vol: 0.4 })],
  slap: (s) => [noise([2800, 600], s, { q: 0.8, soft: 0.001 }), drum(210, 0.09, { vol: 0.4 })],
  step: () => [drum(90, 0.12), noise([900, 500], 0.09, { at: 0.1, vol: 0.6 })],
  knock: (s) => [0, s / 2].map((at) => [bar(210, 0.14, { at }), drum(150, 0.1, { at, vol: 0.5 })]),
  gulp: (s) => [tone([330, 150], s * 0.4), tone([170, 420], s * 0.5, { at: s * 0.42 })],
  kiss: (s) => [
    tone([900, 2400], s * 0.6, { shape: 'rise', vol: 0.5 }),
    noise(2800, 0.05, { at: s * 0.58, q: 3 }),
  ],
  blink: (s) => tune(bar, 'G6 C7', s / 3, s / 2),
};

const REACTION = {
  crickets: (s) =>
    every(0.6, s, (at) =>
      every(0.06, 0.24, (chirp) => tone(4500, 0.045, { at: at + chirp, shape: 'swell' })),
    ),
  'sad-trombone': (s) => [
    tune(brass, 'D4 C#4 C4', 0.42, 0.38, { shape: 'hold' }),
    brass([247, 240, 225], s - 1.3, { at: 1.28, wobble: [6, 0.035], shape: 'fall' }),
  ],
  'record-scratch': (s) => [
    noise([700, 3600, 500, 2600, 300], s, { q: 5, shape: 'hold' }),
    tone([300, 900, 160], s * 0.6, { wave: 'saw', vol: 0.2 }),
  ],
  dramatic: (s) => [
    drum(55, s * 0.3),
    chord(brass, 'C3+F#3+C4', s * 0.7, { at: s * 0.25 }),
    drum(45, s * 0.7, { at: s * 0.25 }),
  ],
  surprise: () => tune(bar, 'C5 F#5 C6 F#6', 0.05, 0.3),
  fail: (s) => tone([620, 560, 140], s, { wave: 'triangle', shape: 'fall', wobble: [6, 0.05] }),
  huh: (s) => mouth([150, 160, 240], ['m', 'm'], s),
  awkward: (s) => tune(bar, 'E4 - - D#4', s / 4, 0.3),
  mystery: (s) => tune(bell, 'C5 D#5 F#5 A5', s / 6, s / 2, { wobble: [5, 0.01] }),
  oops: (s) => tune(tone, 'G5 C5', s * 0.35, s * 0.45, { wave: 'triangle', shape: 'ring' }),
};

/** Plays a tune with a bass line, which has one note for every two of the tune. */
const song = (s, lead, melody, bass, how) => {
  const step = s / (melody.split(' ').length + 1);
  return [tune(lead, melody, step, step * 1.7, how), tune(bar, bass, step * 2, step * 2, { vol: 0.7 })];
};
const MUSIC = {
  'jingle-happy': (s) => [
    song(s, bell, 'C6 E6 G6 E6 A6 G6 E6 C7', 'C3 G3 F3 C3'),
    every(s / 9, s * 0.9, (at) => click(at, 0.4, 6000)),
  ],
  'jingle-sad': (s) => song(s, flute, 'A4 C5 E5 D5 C5 B4 A4', 'A2 F2 D2 A2', { vol: 0.6 }),
  'jingle-mystery': (s) => song(s, bell, 'E5 G5 A#5 C#6 A#5 G5 E5', 'E2 A#2 G2 E2'),
  'jingle-cute': (s) => song(s, bar, 'G5 A5 G5 E5 G5 C6 G5 C6', 'C4 F4 G4 C4'),
  'jingle-news': (s) => [
    song(s, brass, 'G4 G4 C5 G4 D5 C5 D5 G5', 'G2 C3 D3 G2'),
    every(s / 18, s * 0.9, (at) => bar(1568, 0.06, { at, vol: 0.3 })),
  ],
  'jingle-intro': (s) => [
    song(s, brass, 'C4 G4 C5 E5 - G5+C6', 'C2 C3 G2'),
    drum(55, 0.5),
    drum(55, 0.7, { at: (s * 5) / 7 }),
  ],
  'jingle-outro': (s) => song(s, bell, 'G6 E6 D6 C6 A5 G5 C5+G5+E6', 'F3 G3 C3 C3'),
  'jingle-tension': (s) => [
    song(s, tone, 'C4 C#4 C4 D#4 C4 C#4 C4 F#4', 'C2 C2 C2 C2', { wave: 'saw', vol: 0.3 }),
    every(s / 9, s * 0.9, (at) => drum(60, 0.2, { at, vol: 0.7 })),
  ],
  'jingle-epic': (s) => [
    song(s, brass, 'D4+A4 F4 A4 D5+A5 C5 A#4 A4+D5', 'D2 A#2 C3 D2'),
    every((s * 2) / 8, s * 0.9, (at) => drum(50, 0.6, { at })),
  ],
  'jingle-funny': (s) => song(s, brass, 'C4 - G3 - C4 E4 D#4 E4', 'C3 G2 C3 G2', { shape: 'hit' }),
};

const CAMERA = {
  shutter: (s) => [
    click(0, 1, 2400),
    noise([1800, 3200], 0.05, { at: 0.05, vol: 0.5 }),
    click(s - 0.09, 1, 1700),
  ],
  'shutter-soft': (s) => [click(0, 0.8, 1300), click(s - 0.08, 0.6, 1000)],
  'flash-charge': (s) => tone([900, 7000], s, { shape: 'rise', vol: 0.4 }),
  rewind: (s) => [
    tone([700, 2400, 3000], s, { wave: 'saw', wobble: [26, 0.3], vol: 0.4, shape: 'hold' }),
    noise(3000, s, { shape: 'hold', beat: 26, vol: 0.5 }),
  ],
  'fast-forward': (s) => [
    tone([900, 1600, 3600], s, { wave: 'saw', wobble: [34, 0.3], vol: 0.4, shape: 'hold' }),
    noise(3800, s, { shape: 'hold', beat: 34, vol: 0.5 }),
  ],
  vhs: (s) => [
    click(0.02, 1, 900),
    noise([500, 2800, 700], s, { shape: 'swell', vol: 0.6 }),
    steady(60, s, { vol: 0.3 }),
    click(s - 0.12, 1, 700),
  ],
  film: (s) => every(1 / 18, s, (at) => [click(at, about(0.6, 1), 1900), click(at + 0.02, 0.4, 900)]),
  screenshot: (s) => [
    click(0, 1, 2200),
    air([1500, 4200], s * 0.7, { at: 0.04, vol: 0.5 }),
    click(0.12, 0.7, 1600),
  ],
};

const TRANSITION = {
  'trans-swoosh': (s) => [air([500, 4200, 900], s), tone([120, 70], s, { shape: 'swell', vol: 0.25 })],
  'trans-riser': (s) => [
    noise([300, 8000], s, { shape: 'rise' }),
    tone([180, 1440], s, { shape: 'rise', vol: 0.3 }),
  ],
  'trans-hit': (s) => [air([700, 4000], 0.16, { vol: 0.6 }), burst(s - 0.12, { at: 0.12 })],
  'trans-glitch': (s) => [scramble(s, 100, 2600, 0.03), air([900, 4800], s, { vol: 0.5 })],
  'trans-reverse': (s) => [
    noise([400, 5200], s, { shape: 'rise', q: 0.8 }),
    metal(700, 0.2, { at: s - 0.2, vol: 0.2 }),
  ],
  'trans-whip': (s) => air([1500, 7000, 900], s, { q: 2.4 }),
  'trans-zoom': (s) => [
    tone([160, 900], s, { shape: 'swell', fm: [0.5, 0.5] }),
    air([700, 3600], s, { vol: 0.6 }),
  ],
  'trans-slide': (s) => air([2400, 1200, 3000], s, { q: 0.9 }),
  'trans-pop': (s) => [pop(330, 0.14), air([1800, 4800], s, { vol: 0.3 })],
  'trans-magic': (s) => [air([900, 5600], s, { vol: 0.4 }), glitter(s, 1600, 4800)],
};

const ANIMAL = {
  'animal-meow': (s) => mouth([520, 760, 720, 430], ['i', 'a', 'o', 'u'], s, { shape: 'swell' }),
  'animal-bark': (s) =>
    [0, s / 2].map((at) =>
      mouth([260, 420, 210], ['o', 'a', 'o'], s * 0.32, { at, breath: 0.5, shape: 'fall' }),
    ),
  'animal-moo': (s) =>
    mouth([130, 155, 150, 115], ['m', 'u', 'o', 'u'], s, { shape: 'swell', wobble: [5, 0.01] }),
  'animal-quack': (s) =>
    [0, s / 2].map((at) => mouth([270, 240], ['e', 'a'], s * 0.4, { at, breath: 0.3, wobble: [48, 0.06] })),
  'animal-chick': (s) => [0, s / 2].map((at) => tone([3100, 4700, 3400], s * 0.3, { at, shape: 'swell' })),
  'animal-frog': (s) => [0, s / 2].map((at) => mouth([105, 190], ['o', 'e'], s * 0.4, { at, beat: 42 })),
};

const crowd = (s, pitch, vowels, count, how) =>
  every(1, count, () => {
    const own = pitch.map((one) => one * about(0.75, 1.5));
    return mouth(own, vowels, s * about(0.7, 0.95), {
      at: about(0, s * 0.08),
      shape: 'swell',
      vol: about(0.4, 1),
      wobble: [about(4, 7), 0.015],
      ...how,
    });
  });
const HUMAN = {
  'human-cheer': (s) => [
    crowd(s, [260, 380, 300], ['e', 'a', 'a'], 14, { breath: 0.25 }),
    claps(s, 0.02, (x) => 0.4 * Math.min(1, 3 * x, 2 - 2 * x)),
  ],
  'human-laughter': (s) =>
    every(0.17, s - 0.15, (at, x) =>
      mouth([230 - 70 * x, 180 - 50 * x], ['a', 'a'], 0.12, { at, breath: 0.35, vol: 1 - 0.5 * x }),
    ),
  'human-ooh': (s) => crowd(s, [190, 270, 210], ['u', 'o', 'u'], 9),
  'human-whistle': (s) => flute([1300, 2500, 2300, 1500], s, { shape: 'swell' }),
  'human-cough': (s) =>
    [0, s / 2].map((at) => [
      noise([1500, 700], s * 0.35, { at, q: 0.8 }),
      mouth([150, 100], ['a', 'o'], s * 0.25, { at, breath: 0.8, shape: 'hit' }),
    ]),
  'human-sneeze': (s) => [
    mouth([210, 300], ['a', 'e'], s * 0.45, { shape: 'rise', breath: 0.3 }),
    noise([5200, 1600], s * 0.4, { at: s * 0.5, q: 0.7 }),
    mouth([330, 170], ['i', 'u'], s * 0.35, { at: s * 0.52, shape: 'fall' }),
  ],
};

const SPORTS = {
  'sports-whistle': (s) =>
    [2350, 2480].map((pitch) => tone(pitch, s, { shape: 'hold', soft: 0.02, wobble: [38, 0.02], beat: 38 })),
  'sports-bounce': () =>
    [0, 0.4, 0.7, 0.92, 1.07].map((at, bounce) => drum(105, 0.13, { at, vol: 0.75 ** bounce })),
  'sports-net': (s) => [noise([3600, 1500], s, { q: 0.7, shape: 'swell' }), noise(900, 0.12, { vol: 0.5 })],
  'sports-final-buzzer': (s) => chord(tone, 'D3+A3+D#3', s, { wave: 'saw', shape: 'hold', soft: 0.02 }),
  'sports-bat': (s) => [bar(620, s), click(0, 1, 2800), air([900, 3200], 0.12, { vol: 0.2 })],
  'sports-start-gun': (s) => [
    noise([8000, 400], s, { kind: 'low', soft: 0.0005 }),
    drum(80, 0.25, { vol: 0.7 }),
  ],
};

export const RECIPES = {
  ...WHOOSH,
  ...POP,
  ...COMIC,
  ...BELL,
  ...MAGIC,
  ...IMPACT,
  ...TENSION,
  ...UI,
  ...BEEP,
  ...QUIZ,
  ...CELEBRATE,
  ...CLOCK,
  ...GAME,
  ...TECH,
  ...NATURE,
  ...BODY,
  ...REACTION,
  ...MUSIC,
  ...CAMERA,
  ...TRANSITION,
  ...ANIMAL,
  ...HUMAN,
  ...SPORTS,
};
