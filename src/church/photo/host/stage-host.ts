/** Turns a plan into a film. Hidden windows draw its frames in turn, and one ffmpeg encodes them in order. */
import { availableParallelism, totalmem } from 'node:os';
import { replaceThrough } from '#kit/atomic-file.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { STAGE_FPS, type StagePlan } from '../../photo-stage/plan/stage-plan.ts';
import { isDiskFull, type PhotoTools } from '../tools.ts';
import { startEncoder } from './encoder.ts';
import {
  BUILD_LIMIT_MS,
  FRAME_LIMIT_MS,
  type Stage,
  type StageInput,
  type StagePlace,
  within,
  withStages,
} from './stage-windows.ts';

const MOST_WINDOWS = 3;
/** Processor cores and memory for each window, including its share of the encoder and of everything else that runs. */
const [CORES_A_WINDOW, BYTES_A_WINDOW] = [2, 2.5 * 2 ** 30];
/** Number of frames that each window may be ahead of the encoder. */
const LOOK_AHEAD = 2;
const PROGRESS_EVERY = 15;
/** After this many scenes, a window frees its decoded photos. */
const SCENES_KEPT = 4;

export interface StageBakeInput extends StageInput {
  out: string;
  /** Receives the share of the frames that were written. */
  onProgress?(ratio: number): void;
}

export type StageBakeResult =
  | { ok: true; frames: number }
  | { ok: false; reason: 'canceled' | 'fonts' }
  /** `step` names the step that exceeded its time limit. */
  | { ok: false; reason: 'failed'; why: string; step?: string };

const windowsForMachine = () =>
  clamp(
    Math.floor(Math.min(availableParallelism() / CORES_A_WINDOW, totalmem() / BYTES_A_WINDOW)),
    1,
    MOST_WINDOWS,
  );

const momentOf = (frame: number) => roundTo(frame / STAGE_FPS, 6);

async function* framesOf(stages: Stage[], { scenes }: StagePlan, count: number): AsyncGenerator<Uint8Array> {
  const lanes = stages.map((stage) => ({ stage, inTurn: createSerialQueue(), oldestScene: 0 }));
  /** Returns null for a frame that equals the previous one. */
  function order(frame: number): Promise<Uint8Array | null> {
    const lane = lanes[frame % lanes.length]!;
    const [t, before] = [momentOf(frame), frame > 0 ? momentOf(frame - 1) : undefined];
    const scene = scenes.findLastIndex(({ start }) => start <= t);
    return lane.inTurn(async () => {
      if (scene >= lane.oldestScene + SCENES_KEPT) {
        lane.oldestScene = scene;
        await lane.stage.forgetPhotos();
      }
      return (await lane.stage.seek(t, before)) ? null : lane.stage.grab();
    });
  }
  const ordered: ReturnType<typeof order>[] = [];
  let picture: Uint8Array = new Uint8Array();
  for (let frame = 0; frame < count; frame += 1) {
    const ahead = Math.min(LOOK_AHEAD * lanes.length, count - frame);
    while (ordered.length < ahead) ordered.push(order(frame + ordered.length));
    picture = (await ordered.shift()) ?? picture;
    yield picture;
  }
}

function whyOf(error: unknown): string {
  if (isDiskFull(error)) return 'disk-full';
  const { code, message } = error as NodeJS.ErrnoException;
  const word = String(code ?? message)
    .split(':')[0]!
    .toLowerCase();
  return /^[a-z0-9-]{1,32}$/.test(word) ? word : 'unknown';
}

export type StageHost = ReturnType<typeof stageHostFor>;

export function stageHostFor(
  place: StagePlace,
  tools: Pick<PhotoTools, 'ffmpeg'>,
  windows = windowsForMachine(),
) {
  async function bakeStage(input: StageBakeInput, part: string): Promise<number> {
    let encoder: ReturnType<typeof startEncoder> | undefined;
    try {
      const frames = await withStages(place, input, windows, async (stages, signal) => {
        const count = Math.max(1, Math.round(stages[0]!.total * STAGE_FPS));
        encoder = startEncoder(tools, part);
        let written = 0;
        for await (const jpeg of framesOf(stages, input.plan, count)) {
          await within('write', FRAME_LIMIT_MS, signal, () => encoder!.write(jpeg));
          written += 1;
          if (written % PROGRESS_EVERY === 0 || written === count) input.onProgress?.(written / count);
        }
        return count;
      });
      await within('encode', BUILD_LIMIT_MS, input.signal, encoder!.finish);
      return frames;
    } finally {
      await encoder?.kill();
    }
  }

  return {
    /** Never throws. Leaves either the complete film or no file. */
    async bake(input: StageBakeInput): Promise<StageBakeResult> {
      try {
        let frames = 0;
        await replaceThrough(input.out, `${input.out}.part`, async (part) => {
          frames = await bakeStage(input, part);
        });
        return { ok: true, frames };
      } catch (error) {
        if (input.signal?.aborted) return { ok: false, reason: 'canceled' };
        const why = whyOf(error);
        if (why === 'fonts') return { ok: false, reason: 'fonts' };
        const step = why === 'timeout' ? (error as Error).message.split(':')[1] : undefined;
        return { ok: false, reason: 'failed', why, step };
      }
    },

    /**
     * For tools: returns the JPEG of each moment from one window, with the page's result for `probe` at that moment.
     */
    stills: (input: StageInput, times: readonly number[], probe?: string) =>
      withStages(place, input, 1, async ([stage]) => {
        const stills: { t: number; image: Uint8Array; probe: unknown }[] = [];
        for (const t of times) {
          await stage!.seek(t);
          stills.push({ t, image: await stage!.grab(), probe: probe && (await stage!.evaluate(probe)) });
        }
        return stills;
      }),
  };
}
