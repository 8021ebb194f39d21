// Plays a score with sampled instruments: each part alone, so that its loudness can be measured and set.
import { readFile } from 'node:fs/promises';
import { SoundBankLoader, SpessaSynthProcessor } from 'spessasynth_core';
import { INSTRUMENTS, KITS } from './band.mjs';
import { readScore } from './notation.mjs';

export const RATE = 48_000;
const BLOCK = 128;
const DRUM_CHANNEL = 9;
const CONTROLS = { bank: 0, pan: 10, reverb: 91 };
/**
 * For each part, its relative loudness in dB and its position from left (0) to right (127). The tune is quiet, since
 * people talk over it.
 */
const DESK = {
  lead: [-1.5, 60],
  second: [-4, 74],
  keys: [-2.5, 50],
  extra: [-8.5, 90],
  pad: [-8.5, 64],
  bass: [-3, 64],
  kick: [-6.5, 64],
  drums: [-6.5, 64],
};
/** Lowers every part, so that they don't clip when all play together. */
const HEADROOM_DB = -25;

export async function loadSoundFont(path) {
  const { buffer, byteOffset, length } = await readFile(path);
  return SoundBankLoader.fromArrayBuffer(buffer.slice(byteOffset, byteOffset + length));
}

/** Returns a generator of numbers from -1 to 1. The same text always gives the same sequence. */
function wobbleOf(text) {
  let state = [...text].reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)) >>> 0, 7);
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 31 - 1;
  };
}

async function playPart(font, score, part, notes, length) {
  const synth = new SpessaSynthProcessor(RATE, { eventsEnabled: false });
  synth.soundBankManager.addSoundBank(font, 'main');
  await synth.processorInitialized;
  const isDrum = part === 'kick' || part === 'drums';
  const channel = isDrum ? DRUM_CHANNEL : 0;
  const [name, octaves = 0] = isDrum ? [] : score.band[part].split(' ');
  const sound = isDrum ? { program: KITS[score.kit], room: part === 'kick' ? 6 : 30 } : INSTRUMENTS[name];
  const { program, room, bank = 0, shift = 0 } = sound;
  if (!isDrum) synth.controllerChange(channel, CONTROLS.bank, bank);
  synth.programChange(channel, program);
  synth.controllerChange(channel, CONTROLS.pan, DESK[part][1]);
  synth.controllerChange(channel, CONTROLS.reverb, room);

  // Varies timing and strength slightly, as a human player does.
  const wobble = wobbleOf(score.id + part);
  const looseness = score.machine || part === 'kick' ? 0 : 0.005;
  const events = notes
    .flatMap(({ key, velocity, start, end }) => {
      const off = looseness * wobble();
      const pitch = key + shift + 12 * Number(octaves);
      const force = Math.min(127, Math.round(velocity + 5 * wobble()));
      return [
        { at: Math.max(0, start + off), run: () => synth.noteOn(channel, pitch, force) },
        { at: end + off, run: () => synth.noteOff(channel, pitch) },
      ];
    })
    .sort((a, b) => a.at - b.at);

  const sides = [new Float32Array(length), new Float32Array(length)];
  for (let at = 0, next = 0; at < length; at += BLOCK) {
    while (next < events.length && events[next].at * RATE <= at) events[next++].run();
    synth.process(sides[0], sides[1], at, Math.min(BLOCK, length - at));
  }
  return sides;
}

/**
 * Returns the loudness in dB while the part plays. Low sounds count less and high ones more, roughly as for the ear.
 */
function loudnessOf(sides) {
  const window = 0.4 * RATE;
  const powers = new Float64Array(Math.ceil(sides[0].length / window));
  for (const side of sides) {
    let [rumble, body] = [0, 0];
    for (let at = 0; at < side.length; at += 1) {
      rumble += 0.007 * (side[at] - rumble);
      body += 0.18 * (side[at] - body);
      powers[Math.floor(at / window)] += (side[at] - rumble + 0.6 * (side[at] - body)) ** 2 / window;
    }
  }
  const loudest = Math.max(...powers);
  if (loudest < 1e-9) throw new Error('a part is silent');
  const playing = powers.filter((power) => power > loudest / 30);
  return 10 * Math.log10(playing.reduce((sum, power) => sum + power) / playing.length);
}

/** Returns the samples of the piece, alternating between left and right. */
export async function playScore(font, score) {
  const { notes, seconds } = readScore(score);
  const length = Math.round(seconds * RATE);
  const mix = new Float32Array(2 * length);
  for (const [part, [level]] of Object.entries(DESK)) {
    const own = notes.filter((note) => note.part === part);
    if (own.length === 0) continue;
    const sides = await playPart(font, score, part, own, length);
    const gain = 10 ** ((HEADROOM_DB + level + (score.mix?.[part] ?? 0) - loudnessOf(sides)) / 20);
    for (let at = 0; at < mix.length; at += 1) mix[at] += gain * sides[at & 1][at >> 1];
  }
  return { samples: mix, seconds };
}
