import { loadModel, serveModel } from '../serve-model.ts';

const calls = {
  async run({ path, data }: { path: string; data: Float32Array }) {
    const model = await loadModel(path);
    return (await model.run({ x: { data, dims: [1, data.length] } })).y!.data;
  },
  pid: () => process.pid,
  hang: () => new Promise(() => {}),
};
export type TrialCalls = typeof calls;

serveModel(calls);
