// Makes one voice-only plate. One ffmpeg decodes the sound, the separator extracts the voice, and another ffmpeg writes
// it together with the unchanged picture. Each step waits for the next, so that memory use doesn't depend on the
// length.
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { loadModel } from '#kit/models/serve-model.ts';
import { serveOnce } from '#kit/process/ask-worker-once.ts';
import { ownChild } from '#kit/process/children.ts';
import { UNFINISHED_OUTPUT } from '#kit/process/run-process.ts';
import { spawnProgram } from '#kit/process/spawn-program.ts';
import { decoderArgs, encoderArgs, type PlateSource } from './plate-args.ts';
import { createModelRunner, createSeparator, SAMPLE_RATE } from './separator.ts';

const PROGRESS_STEP = 0.01;
const COMPLAINT_LENGTH = 400;

export interface SeparationJob extends PlateSource {
  ffmpegPath: string;
  videoPath: string;
  /** The file is only complete after a successful result. */
  outPath: string;
  vocalsModelPath: string;
  accompanimentModelPath: string;
}

/** Returns null after a successful end, else the error. */
async function endOf(child: ChildProcess, name: string): Promise<Error | null> {
  let complaint = '';
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + text).slice(-COMPLAINT_LENGTH);
  });
  try {
    const [code, signal] = await once(child, 'close');
    const isWhole = code === 0 && !UNFINISHED_OUTPUT.test(complaint);
    return isWhole ? null : new Error(`${name} ${code ?? signal}: ${complaint.trim()}`);
  } catch (error) {
    return error as Error;
  }
}

async function separate(
  job: SeparationJob,
  onProgress: (ratio: number) => void,
): Promise<{ samples: number }> {
  const { ffmpegPath, videoPath } = job;
  const models = await Promise.all([loadModel(job.vocalsModelPath), loadModel(job.accompanimentModelPath)]);
  const decoder = ownChild(
    spawnProgram(ffmpegPath, decoderArgs(videoPath, job.audioStreamIndex), {
      stdio: ['ignore', 'pipe', 'pipe'],
    }),
  );
  const encoder = ownChild(
    spawnProgram(ffmpegPath, encoderArgs(videoPath, job.outPath), {
      stdio: ['pipe', 'ignore', 'pipe'],
    }),
  );
  const [decoded, encoded] = [endOf(decoder, 'decode'), endOf(encoder, 'encode')];
  encoder.stdin.on('error', () => {});

  // The next chunk is processed while the encoder writes this one.
  let writing: Promise<unknown> = Promise.resolve();
  const separator = createSeparator({
    runModels: createModelRunner(...models),
    async onOutput(pcm) {
      // The encoder's own error is thrown first, because it is more helpful than a broken pipe.
      if (await writing) throw (await encoded) ?? new Error('encode: it took no more sound');
      writing = new Promise((done) => encoder.stdin.write(new Uint8Array(pcm.buffer), done));
    },
  });

  const total = 2 * SAMPLE_RATE * Math.max(1, job.durationSeconds);
  let rest = Buffer.alloc(0);
  let values = 0;
  let told = 0;
  for await (const piece of decoder.stdout) {
    const bytes = Buffer.concat([rest, piece]);
    const floats = new Float32Array(bytes.length >> 2);
    rest = bytes.subarray(bytes.copy(new Uint8Array(floats.buffer)));
    await separator.push(floats);
    values += floats.length;
    const ratio = Math.min(0.99, values / total);
    if (ratio - told < PROGRESS_STEP) continue;
    told = ratio;
    onProgress(ratio);
  }
  const { samples } = await separator.finish();
  encoder.stdin.end();
  const failure = (await Promise.all([decoded, encoded])).find(Boolean);
  if (failure) throw failure;
  return { samples };
}

serveOnce(separate);
