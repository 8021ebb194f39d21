// Functions for worker modules that run ONNX models. The core never imports this; it uses `model-worker`.
import { workerChannel } from '../process/worker-channel.ts';
import { f16ToF32, f32ToF16 } from './half-floats.ts';
import { type ModelCalls, ModelFailure, type ModelReply, type ModelRequest } from './model-worker.ts';

export interface Tensor<Data = Float32Array> {
  data: Data;
  dims: readonly number[];
}

export interface Model {
  inputNames: readonly string[];
  outputNames: readonly string[];
  run(inputs: Record<string, Tensor<Float32Array | BigInt64Array>>): Promise<Record<string, Tensor>>;
}

/** Leaves the other processor cores to the page and to ffmpeg. */
const MODEL_THREADS = 2;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
const loaded = new Map<string, Promise<Model>>();

async function openModel(path: string, threads: number, reservesMemory: boolean): Promise<Model> {
  // Imported only here, because the runtime can't be loaded on some computers.
  const { InferenceSession, Tensor } = await import('onnxruntime-node');
  const session = await InferenceSession.create(path, {
    intraOpNumThreads: threads,
    interOpNumThreads: 1,
    enableCpuMemArena: reservesMemory,
    enableMemPattern: reservesMemory,
    graphOptimizationLevel: 'all',
    // Waiting threads must not spin, since that would slow down the video decoder they are waiting for.
    extra: { session: { intra_op: { allow_spinning: '0' } } },
  });
  // Callers always use 32-bit floats, even for a model that computes with 16 bits.
  const takesHalf = (name: string) =>
    session.inputMetadata.some((input) => input.name === name && input.isTensor && input.type === 'float16');
  const tensorOf = (name: string, { data, dims }: Tensor<Float32Array | BigInt64Array>) => {
    if (!(data instanceof Float32Array)) return new Tensor('int64', data, dims);
    return takesHalf(name) ? new Tensor('float16', f32ToF16(data), dims) : new Tensor('float32', data, dims);
  };
  return {
    inputNames: session.inputNames,
    outputNames: session.outputNames,
    async run(inputs) {
      const feeds = Object.entries(inputs).map(([name, input]) => [name, tensorOf(name, input)]);
      const outputs = Object.entries(await session.run(Object.fromEntries(feeds)));
      return Object.fromEntries(
        outputs.map(([name, { type, data, dims }]) => [
          name,
          { data: type === 'float16' ? f16ToF32(data as Uint16Array) : (data as Float32Array), dims },
        ]),
      );
    },
  };
}

/**
 * Loads a model; each worker does this once. Throws "unsupported" when the runtime or the file can't be loaded. Without
 * `reservesMemory` the model is slower, but doesn't reserve large blocks of memory in advance.
 */
export function loadModel(
  path: string,
  threads = MODEL_THREADS,
  { reservesMemory = true } = {},
): Promise<Model> {
  const model =
    loaded.get(path) ??
    openModel(path, threads, reservesMemory).catch((error) => {
      throw new ModelFailure('unsupported', messageOf(error));
    });
  loaded.set(path, model);
  return model;
}

/** Makes the calling module a worker that answers these calls until the core ends it. */
export function serveModel(calls: ModelCalls): void {
  const core = workerChannel();
  const reply = (message: ModelReply) => core.send(message);
  core.onDisconnect(() => process.exit());
  core.onMessage(async (message) => {
    const { id, name, input } = message as ModelRequest;
    try {
      reply({ id, value: await calls[name]!(input) });
    } catch (error) {
      reply({ id, code: error instanceof ModelFailure ? error.code : 'failed', message: messageOf(error) });
    }
  });
}
