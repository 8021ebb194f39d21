import { createHash, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { copyFile, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';
import { writeToyModel } from '../../../test/fixtures/toy-whisper-model.mjs';
import { createTranscribeController, type TranscribeControllerOptions } from '../transcribe-controller.ts';
import type { RetimeWord, TranscribeState } from '../types.ts';
import { stopAllChildren } from '../whisper/child-run.ts';
import { WHISPER_MODELS } from '../whisper/whisper-models.ts';

const SAMPLE_RATE = 16_000;

interface SpokenWord {
  text: string;
  at: number;
  /** The runs that miss this word. */
  missedBy?: string[];
  /** The text that is recognised when a prompt is given. */
  prompted?: string;
}

/** Speech for the fake whisper-cli in `test/fixtures/clock-whisper.cjs`. */
export interface Speech {
  words: SpokenWord[];
  failing?: string[];
  unmeasured?: string[];
  waiting?: string[];
}

/** Reads words written as "word@second". A word without a second comes one second after the one before it. */
export function spoken(text: string): SpokenWord[] {
  let clock = -1;
  return text.split(' ').map((item) => {
    const [word = '', second] = item.split('@');
    clock = second === undefined ? clock + 1 : Number(second);
    return { text: word, at: clock };
  });
}

/** Returns the words with inaccurate times, as a first transcription might have guessed them. */
export const guessed = (words: readonly SpokenWord[], late = 0.4): RetimeWord[] =>
  words.map(({ text, at }, index) => ({ index, text, start: at + late, end: at + late + 0.2 }));

/** Writes a sound whose samples encode the time. */
export async function writeClockSound(path: string, seconds: number): Promise<void> {
  const samples = new Int16Array(seconds * SAMPLE_RATE).map((_, place) => (place * 10) / SAMPLE_RATE);
  const head = Buffer.alloc(44);
  head.write('RIFF');
  head.writeUInt32LE(36 + samples.byteLength, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLE_RATE, 24);
  head.writeUInt32LE(SAMPLE_RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.byteLength, 40);
  await writeFile(path, Buffer.concat([head, new Uint8Array(samples.buffer)]));
}

/** Creates controllers in a separate folder, and checks at the end that their work folders are gone. */
export async function createHearingRig() {
  const dir = await mkdtemp(join(tmpdir(), '받아쓰기 '));
  const temp = join(dir, 'temp');
  const standIn = join(dir, 'bin');
  const model = WHISPER_MODELS['large-v3-turbo'];
  const modelPath = join(dir, 'models/whisper', model.fileName);
  await mkdir(join(dir, 'models/whisper'), { recursive: true });
  await mkdir(standIn);
  let devBinDir = '.qx-bin';

  return {
    dir,
    modelPath,

    /** Makes the real whisper-cli recognise these sentences in any sound. */
    learn(sentences: readonly string[]): void {
      writeToyModel(modelPath, sentences);
      devBinDir = '.qx-bin';
    },

    /** Makes the fake whisper-cli recognise this speech. */
    async speak(speech: Speech): Promise<void> {
      await writeFile(modelPath, 'model');
      await copyFile('test/fixtures/clock-whisper.cjs', join(standIn, 'whisper-cli'));
      await writeFile(join(standIn, 'speech.json'), JSON.stringify(speech));
      for (const name of ['runs.txt', 'go']) await rm(join(standIn, name), { force: true });
      devBinDir = standIn;
    },
    /** Lets a waiting run continue. */
    go: () => writeFile(join(standIn, 'go'), ''),
    /** Returns what the fake whisper-cli was asked to transcribe, in order. */
    runs: async () =>
      (await readFile(join(standIn, 'runs.txt'), 'utf8').catch(() => '')).split('\n').slice(0, -1),

    controllerWith(options: Partial<TranscribeControllerOptions> = {}) {
      const states: TranscribeState[] = [];
      const content = readFileSync(modelPath);
      const manifest = {
        ...model,
        sizeBytes: content.length,
        sha256: createHash('sha256').update(content).digest('hex'),
      };
      const controller = createTranscribeController({
        userDataDir: dir,
        platform: process.platform,
        arch: process.arch,
        totalMemoryBytes: 2 ** 34,
        resourcesPath: '',
        isPackaged: false,
        devBinDir,
        ffmpegPath: 'ffmpeg',
        // More threads would only slow down such a small model.
        cpuCount: 2,
        env: {},
        models: { pickModelForDevice: () => manifest },
        async tempDirFactory() {
          const folder = join(temp, randomUUID());
          await mkdir(folder, { recursive: true });
          return folder;
        },
        emit: (_channel, state) => states.push(structuredClone(state)),
        ...options,
      });
      /** Waits until a job with these fields is reported. */
      const jobWith = (fields: object) =>
        expect.poll(() => states.at(-1)?.job, { timeout: 90_000, interval: 5 }).toMatchObject(fields);
      return { controller, states, jobWith };
    },

    /** Checks that no work folders and programs are left. */
    async expectTidy(): Promise<void> {
      await expect.poll(() => stopAllChildren(), { timeout: 90_000 }).toBe(0);
      expect(await readdir(temp).catch(() => [])).toEqual([]);
    },
    close: () => rm(dir, { recursive: true }),
  };
}
