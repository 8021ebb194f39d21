// The instruments, and the patterns of the drums.

/**
 * Describes an instrument: `program` and `bank` in the General MIDI sound font, `room` for its reverb (0 to 127), and
 * `shift` to transpose all its notes.
 */
const sampled = (program, room, more) => ({ program, room, ...more });

/**
 * Programs are counted from 0, as MIDI sends them, while printed General MIDI lists count from 1:
 * the violin is 40 here and 41 there. A bank selects a variant of the same program, so piano and
 * mellowPiano share program 0, and nylonGuitar and ukulele share 24. Entries without a third
 * argument have neither `bank` nor `shift`, so code that reads these must cope with undefined.
 * Basses have little or no reverb, which keeps low notes distinct, while pads and choir have the
 * most. A shift of -12 is an octave down when counted in semitones.
 */
export const INSTRUMENTS = {
  piano: sampled(0, 45),
  brightPiano: sampled(1, 35),
  mellowPiano: sampled(0, 60, { bank: 8 }),
  tinePiano: sampled(4, 45),
  clavinet: sampled(7, 20),
  celesta: sampled(8, 65),
  glockenspiel: sampled(9, 55),
  vibraphone: sampled(11, 55),
  marimba: sampled(12, 40),
  xylophone: sampled(13, 35),
  organ: sampled(16, 35),
  rockOrgan: sampled(18, 35),
  accordion: sampled(21, 35),
  harmonica: sampled(22, 40),
  nylonGuitar: sampled(24, 40),
  ukulele: sampled(24, 30, { bank: 8 }),
  steelGuitar: sampled(25, 35),
  jazzGuitar: sampled(26, 40),
  cleanGuitar: sampled(27, 35),
  mutedGuitar: sampled(28, 20),
  drivenGuitar: sampled(29, 35),
  heavyGuitar: sampled(30, 20),
  uprightBass: sampled(32, 8),
  fingerBass: sampled(33, 0),
  pickBass: sampled(34, 0),
  fretlessBass: sampled(35, 15),
  slapBass: sampled(36, 0),
  synthBass: sampled(38, 0),
  roundSynthBass: sampled(39, 0),
  violin: sampled(40, 65),
  cello: sampled(42, 60, { shift: -12 }),
  contrabass: sampled(43, 40),
  tremoloStrings: sampled(44, 65),
  pizzicato: sampled(45, 50),
  harp: sampled(46, 70),
  strings: sampled(48, 65),
  slowStrings: sampled(49, 80),
  synthStrings: sampled(50, 60),
  choir: sampled(52, 85),
  trumpet: sampled(56, 55),
  tuba: sampled(58, 20),
  mutedTrumpet: sampled(59, 45),
  horns: sampled(60, 70, { shift: -12 }),
  brass: sampled(61, 40),
  synthBrass: sampled(62, 45),
  altoSax: sampled(65, 45),
  oboe: sampled(68, 60),
  bassoon: sampled(70, 35, { shift: -12 }),
  clarinet: sampled(71, 40),
  flute: sampled(73, 55),
  squareLead: sampled(80, 25),
  sawLead: sampled(81, 50),
  warmPad: sampled(89, 90),
  polysynth: sampled(90, 55),
  kalimba: sampled(108, 60),
  steelDrums: sampled(114, 45),
};

/**
 * These are program numbers too, but for drum kits, so they mean something else than in
 * INSTRUMENTS: 0 is the standard kit here and a piano there, and 32 is the jazz kit here and an
 * upright bass there. Don't mix the two tables. A kit changes how the drums sound, not which keys
 * play them: the kick stays on key 36 in each of these kits. Patterns name drums by the keys of
 * DRUMS and not by kit, so the same groove can be played on another kit without rewriting it.
 */
export const KITS = { standard: 0, room: 8, power: 16, electronic: 24, machine: 25, jazz: 32, brush: 40 };

/** For each drum, its MIDI key and its velocity. */
export const DRUMS = {
  kick: [36, 108],
  rim: [37, 88],
  snare: [38, 96],
  clap: [39, 90],
  lowTom: [41, 104],
  hat: [42, 68],
  midTom: [45, 96],
  openHat: [46, 62],
  highTom: [48, 92],
  crash: [49, 74],
  ride: [51, 62],
  tambourine: [54, 62],
  conga: [63, 74],
  block: [76, 72],
  lowBlock: [77, 72],
  shaker: [82, 62],
};

/** Drum patterns of one bar, or of two separated by "|". All steps are equally long: x is a hit and o a soft one. */
export const GROOVES = {
  lazy: { kick: 'x.......x.o.....|x.......x.....o.', rim: '....x.......x...', hat: 'xoxoxoxo' },
  dusty: { kick: 'x.......x.o.....|x.o.....x.....o.', snare: '....x.......x...', hat: 'x.o.x.o.x.o.x.oo' },
  boomBap: {
    kick: 'x.......x.x.....|x.x....ox.....o.',
    snare: '....x.......x...|....x.......x..o',
    hat: 'x.o.x.o.x.o.x.oo',
  },
  bounce: { kick: 'x.....x.x.......|x.....x.x.x.....', clap: '....x.......x...', hat: 'x.o.x.o.x.o.xoo.' },
  brushes: { kick: 'x...x...', snare: '..x...x.', shaker: 'xoxoxoxo' },
  waltz: { kick: 'x.....', snare: '..o.o.', shaker: 'xoxoxo' },
  claps: { kick: 'x...x...|x...x..o', clap: '..x...x.', shaker: 'xoxoxoxo' },
  stomp: { kick: 'xxxx', clap: '.x.x', tambourine: 'oxoxoxox' },
  pop: { kick: 'x..ox...|x..ox.o.', snare: '..x...x.', hat: 'xoxoxoxo' },
  island: { kick: 'xxxx', rim: '...x..x....x..x.', shaker: 'xoooxoooxoooxooo', conga: '......o...o...xo' },
  house: { kick: 'xxxx', clap: '.x.x', openHat: '.x.x.x.x', hat: 'oo.ooo.ooo.ooo.o' },
  pulse: { kick: 'xxxx', snare: '.x.x', hat: 'xoxoxoxoxoxoxoxo' },
  disco: { kick: 'xxxx', snare: '.x.x', hat: 'xo.oxo.oxo.oxo.o', openHat: '.x.x.x.x' },
  funk: { kick: 'x...x...x...x..o', snare: '....x..o.o..x...', hat: 'xoxoxoxoxoxoxo..', openHat: '.......x' },
  rock: { kick: 'x...xx..|x..xx...', snare: '..x...x.', hat: 'xxxxxxxx' },
  anthem: { kick: 'x..xx...|x..x.x..', snare: '..x...x.', ride: 'xoxoxoxo' },
  ballad: { kick: 'x..ox...', rim: '..x...x.', ride: 'oooo' },
  heartbeat: { kick: 'x..ox...', shaker: '.o.o.o.o' },
  march: { kick: 'x.x.x.x.', lowTom: 'x..x..x.x..x..x.', snare: '....o.oo....o.oo', midTom: '.......x' },
  rising: { kick: 'xxxx', lowTom: 'x..x..x.', tambourine: '.o.o' },
  sneak: { kick: 'x...x...', rim: '..x...x.', ride: 'x.xox.xo' },
  clock: { kick: 'xxxx', block: 'x.x.', lowBlock: '.x.x', hat: 'oooooooooooooooo' },
  polka: { kick: 'x.x.', snare: '.o.o', block: '........|.....x.x', hat: 'xoxoxoxo' },
  tiptoe: { kick: 'x.x.', block: '..x...x.', lowBlock: '........|.......x', shaker: '.o.o.o.o' },
};

/** Drum fills. They replace the last half bar of a section, except for the kick drum. */
export const FILLS = {
  snare: { snare: '........o.oxx.xx' },
  toms: {
    snare: '........xo......',
    highTom: '..........xo....',
    midTom: '............xo..',
    lowTom: '..............xx',
  },
};
