// An artificial language for tests in which each syllable is a tone, and a small model that understands it.
import { execFileSync } from 'node:child_process';
import { onnxGraph } from '#kit/models/testing/onnx-graph.ts';
import { OFFICIAL_MANIFEST, VOCABULARY_MANIFEST } from '../caption-align-model.ts';

const SYLLABLES = [...'가나다라마바사아'];
const SYLLABLE_SECONDS = 0.2;
const RATE = 16_000;
const FRAME = 320;
/** Every tone has whole waves in a frame, so that none is mistaken for another. */
const hertzOf = (place: number) => 400 + 200 * place;

/** The model and its vocabulary, by manifest id. `unheard` adds characters that only the vocabulary contains. */
export function toneModels(unheard = ''): Record<string, Buffer> {
  const count = SYLLABLES.length;
  const waves = SYLLABLES.flatMap((_, place) =>
    [Math.cos, Math.sin].flatMap((wave) =>
      Array.from(
        { length: FRAME },
        (_, at) => (2 / FRAME) * wave((2 * Math.PI * hertzOf(place) * at) / RATE),
      ),
    ),
  );
  const classes = [...SYLLABLES, '|', '[PAD]'];
  const model = onnxGraph({
    inputs: { input_values: [1, 'samples'] },
    outputs: { logits: [1, 'frames', classes.length] },
    constants: {
      channel: { ints: [1] },
      waves: { floats: waves, dims: [2 * count, 1, FRAME] },
      // A syllable's score is the strength of its tone. In silence the blank scores highest.
      pairs: {
        floats: classes.flatMap((_, row) =>
          Array.from({ length: 2 * count }, (_, at) => (at >> 1 === row ? 10 : 0)),
        ),
        dims: [classes.length, 2 * count, 1],
      },
      floor: { floats: [...SYLLABLES.map(() => 0), 4, 5] },
    },
    nodes: [
      ['Unsqueeze', ['input_values', 'channel'], ['sound']],
      ['Conv', ['sound', 'waves'], ['parts'], { strides: [FRAME] }],
      ['Mul', ['parts', 'parts'], ['squares']],
      ['Conv', ['squares', 'pairs', 'floor'], ['scores']],
      ['Transpose', ['scores'], ['logits'], { perm: [0, 2, 1] }],
    ],
  });
  const vocab = Object.fromEntries([...classes, ...unheard].map((name, id) => [name, id]));
  return {
    [OFFICIAL_MANIFEST.id]: model,
    [VOCABULARY_MANIFEST.id]: Buffer.from(JSON.stringify({ added_tokens: [], model: { vocab } })),
  };
}

/**
 * Writes a black video with these words as sound. `soundLate` is how many seconds the sound starts after the picture.
 */
export function writeToneSpeech(
  path: string,
  words: readonly { text: string; start: number }[],
  seconds: number,
  soundLate = 0,
): string {
  const samples = new Float32Array(Math.round((seconds - soundLate) * RATE));
  for (const { text, start } of words) {
    for (const [place, syllable] of [...text].filter((char) => SYLLABLES.includes(char)).entries()) {
      const from = Math.round((start - soundLate + place * SYLLABLE_SECONDS) * RATE);
      const step = (2 * Math.PI * hertzOf(SYLLABLES.indexOf(syllable))) / RATE;
      for (let at = 0; at < SYLLABLE_SECONDS * RATE; at++) samples[from + at] = 0.3 * Math.sin(step * at);
    }
  }
  const picture = ['-f', 'lavfi', '-i', `color=black:s=160x90:r=10:d=${seconds}`];
  const sound = ['-f', 'f32le', '-ar', String(RATE), '-i', '-', '-af', `asetpts=PTS+${soundLate}/TB`];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...sound, '-pix_fmt', 'yuv420p', path], {
    input: new Uint8Array(samples.buffer),
  });
  return path;
}
