// Fake voice models with the names and shapes of the real ones, and sounds that they can distinguish.
import { execFileSync } from 'node:child_process';
import { onnxGraph } from '#kit/models/testing/onnx-graph.ts';
import { BINS, FRAMES } from '../plates/separator.ts';
import { MEL_BINS } from '../speakers/voice-print.ts';

const BINS_BELOW_1_KHZ = 93;
const PRINT_SIZE = 192;

function stem(keeps: (bin: number) => boolean): Buffer {
  const dims = [2, 1, FRAMES, BINS];
  return onnxGraph({
    inputs: { x: dims },
    outputs: { y: dims },
    constants: { band: { floats: Array.from({ length: BINS }, (_, bin) => Number(keeps(bin))) } },
    nodes: [['Mul', ['x', 'band'], ['y']]],
  });
}

/**
 * Keyed by manifest id. For the separators, everything below 1 kHz is voice. The voice print shows in which frequency
 * bands a sound starts and stops.
 */
export const VOICE_MODELS = {
  vocals: stem((bin) => bin < BINS_BELOW_1_KHZ),
  accompaniment: stem((bin) => bin >= BINS_BELOW_1_KHZ),
  'voice-print': onnxGraph({
    inputs: { x: [1, 'frames', MEL_BINS] },
    outputs: { embedding: [1, PRINT_SIZE] },
    constants: { rest: { ints: [0, 0, 0, PRINT_SIZE - MEL_BINS] } },
    nodes: [
      ['Mul', ['x', 'x'], ['squares']],
      ['ReduceMean', ['squares'], ['spread'], { axes: [1], keepdims: 0 }],
      ['Mul', ['spread', 'spread'], ['sharpened']],
      ['Pad', ['sharpened', 'rest'], ['embedding']],
    ],
  }),
};

/** An ffmpeg source with a voice at 300 Hz and music at 3 kHz. */
export const voiceAndMusic = (seconds: number) =>
  `aevalsrc='0.2*sin(600*PI*t)+0.2*sin(6000*PI*t)':c=stereo:s=48000:d=${seconds}`;

/** Returns the level of one tone during the second second of a file, in dB. */
export function toneLevel(path: string, hertz: number): number {
  const args = ['-v', 'error', '-i', path, '-ss', '1', '-t', '1', '-af', 'pan=mono|c0=c0', '-ar', '16000'];
  const samples = new Float32Array(
    new Uint8Array(execFileSync('ffmpeg', [...args, '-f', 'f32le', '-'])).buffer,
  );
  const [re, im] = [Math.cos, Math.sin].map((wave) =>
    samples.reduce((sum, sample, at) => sum + sample * wave((2 * Math.PI * hertz * at) / 16_000), 0),
  );
  return 20 * Math.log10((2 * Math.hypot(re!, im!)) / samples.length);
}

export const TURN_SECONDS = 5;

/**
 * An ffmpeg source in which a low and a high voice alternate. They speak in syllables, and each turn ends with a pause.
 */
export const twoVoices = (seconds: number, highHertz = 330) =>
  `aevalsrc='0.002*(random(0)-0.5)+0.3*lt(mod(t,${TURN_SECONDS}),4.5)*clip(4*sin(2*PI*t/0.3)+3,0,1)` +
  `*sin(2*PI*t*if(lt(mod(t,${2 * TURN_SECONDS}),${TURN_SECONDS}),110,${highHertz}))':s=16000:d=${seconds}`;

export const wordsOfTurns = (seconds: number) =>
  Array.from({ length: 2 * seconds }, (_, index) => ({
    text: '말',
    start: index / 2,
    end: (index + 1) / 2,
  })).filter(({ start }) => start % TURN_SECONDS < 4.5);
