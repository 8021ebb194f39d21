/**
 * Manages the running swaps, at most one for each project. A running swap writes its own copy of the flow's record
 * without the lock, so nothing else may write it. Messages from the page wait and are added to that copy.
 */
import { randomUUID } from 'node:crypto';
import { basename, join } from 'node:path';
import { isModelId } from '#ai/create/field-rules.ts';
import { obstacleFor, type Waits } from '#ai/create/until-settled.ts';
import { oneLine } from '#editing/scratch/text.ts';
import { fileSize } from '#kit/file-facts.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import { notSaved } from '#kit/not-saved.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { failed } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf, textUpTo } from '#shared/record.ts';
import type { BakeInput } from '#shared/scratch/bake.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import {
  type CardsAnswer,
  firstPictureOf,
  type SwapAnswer,
  type SwapResult,
  WISH_MAX,
} from '#shared/scratch/swap.ts';
import { orStopped } from '../run/materials/or-stopped.ts';
import { writeFailure } from '../run/materials/place.ts';
import { flowFoldersIn } from '../run/record/clean-up.ts';
import { loadRun } from '../run/record/run-file.ts';
import { assetsFrom } from '../run/step-handlers.ts';
import { fetchOrdered } from '../run/swap/fetch-ordered.ts';
import {
  type FoundRun,
  findRunFor,
  markLanded,
  markLost,
  persistRun,
  redrawOn,
  swapInfo,
  withRunLock,
} from '../run/swap/swap-record.ts';
import { renewCards, swapScene, type Way } from '../run/swap/swap-scene.ts';
import type { ScenesAnswer, SwapProgress } from './requests.ts';
import type { FlowServices } from './services.ts';
import { scratchThumbOf } from './thumbs.ts';

const NOTICES_KEPT = 20;
const THUMBS_MAX = 24;
const THUMB = { width: 54, quality: 72 };
const BASE_MAX = 200;
const LINE_MAX = 400;

const linesOf = (lines: unknown): string[] => listOf(lines).map((line) => oneLine(line, LINE_MAX));

type Asked = Record<string, unknown>;
type Tell = (progress: Omit<SwapProgress, 'projectId'>) => void;

interface Slot {
  projectId: string;
  scene: number;
  controller: AbortController;
  /** Messages from the page about swaps that were put into the project while this swap ran. */
  notices: { key: string; applied: boolean }[];
  found?: FoundRun | null;
  answer?: Promise<SwapAnswer>;
}

function drainLanded({ notices }: Slot, run: ScratchRun): void {
  for (const { key, applied } of notices.splice(0)) markLanded(run, key, applied);
}

export type Swaps = ReturnType<typeof createSwaps>;

export function createSwaps(services: FlowServices) {
  const { root, client, stock, pending, ffmpeg, intake } = services;
  const scratchSwaps = new Map<string, Slot>();
  const bakes = createKeyedQueue();
  const quitting = new AbortController();
  const isRunning = (flow?: string) =>
    [...scratchSwaps.values()].some(
      ({ found }) => flow === undefined || (found && basename(found.dir) === flow),
    );
  const tell = (progress: SwapProgress) => services.push('qx:shorts:scratch:swap-progress', progress);

  /** The waits of a request that only this user may send. */
  const waitsOf = (user: string | null, onWait: Waits['onWait']): Waits => ({
    obstacle: () => (user ? obstacleFor(user, services.account()) : 'auth'),
    onWait,
    patience: services.patience,
  });
  const imageWith = (waits: Waits) =>
    assetsFrom({ client: client!, stock, pending, ffmpeg, cutClip: intake.scratchCutClip, waits }).image;

  const arriving = createArriving(async (flow, signal) => {
    const dir = join(root, flow);
    const run = await loadRun(dir);
    if (!client || run?.status !== 'done' || isRunning(flow)) return true;
    const user = services.account();
    const waits = waitsOf(user, () => {});
    // The page then looks at its scenes again, and offers what has arrived.
    const onReceived = () => tell({ projectId: run.projectId!, phase: 'end' });
    return fetchOrdered({ dir, run }, { client, pending, signal, user, waits, imageWith, onReceived });
  }, services.patience);

  const scratchFeatures = async () => (await client?.features().catch(() => null)) ?? null;

  /** Returns null when this way of replacing the picture is switched off. */
  async function wayOf(
    { way, file, i2v }: Asked,
    run: ScratchRun,
    signal: AbortSignal,
    tell: Tell,
  ): Promise<Way | null> {
    if (way === 'other') return { way, file };
    if (way === 'new' && !redrawOn(await orStopped(signal, scratchFeatures, null), run)) return null;
    tell({ phase: 'draw' });
    if (!client) return null;
    if (way === 'new') return { way, imageWith };
    const model = asRecord(i2v)?.model;
    return isModelId(model) ? { way: 'video', client, pending, model } : null;
  }

  /** Bakes one after another, since the reel can't be made twice at the same time. */
  const bakeFor =
    (projectId: string, run: ScratchRun, signal: AbortSignal, send: (percent: number) => void) =>
    (input: BakeInput) => {
      send(0);
      // Each result gets its own file, because undo returns to the reel that the project has now.
      const stem = `scratch-${projectId}-${randomUUID().slice(0, 8)}`;
      return bakes.inTurn(projectId, () =>
        services.bake(input, { signal, send, stem, bgmId: run.build?.bgmId }),
      );
    };

  async function carry(slot: Slot, asked: Asked, tell: Tell): Promise<SwapAnswer> {
    const { projectId, scene } = slot;
    const { signal } = slot.controller;
    slot.found = await findRunFor(root, projectId);
    if (!slot.found) return failed('notfound');
    const { dir } = slot.found;
    await arriving.stop(basename(dir));
    const run = await withRunLock(slot.found, (stored) => stored);
    const way = await wayOf(asked, run, signal, tell);
    if (!way) return failed(signal.aborted ? 'cancelled' : 'off');

    function persist(): Promise<void> {
      drainLanded(slot, run);
      return persistRun(dir, run);
    }
    const bake = bakeFor(projectId, run, signal, (percent) => tell({ phase: 'bake', percent }));
    const ask = oneLine(asked.ask, WISH_MAX) || undefined;
    const base = textUpTo(asked.base, BASE_MAX);
    const user = services.account();
    return swapScene(
      {
        run,
        dir,
        scene,
        projectId,
        swaps: asked.swaps,
        said: linesOf(asked.said),
        base,
        ask,
        signal,
        persist,
        bake,
        user,
        waits: waitsOf(user, (waiting) => tell({ phase: 'draw', waiting })),
      },
      way,
    );
  }

  async function release(slot: Slot): Promise<void> {
    const { projectId, found, notices } = slot;
    scratchSwaps.delete(projectId);
    if (!found) return;
    if (notices.length > 0)
      await withRunLock(found, (run) => {
        drainLanded(slot, run);
        return persistRun(found.dir, run);
      }).catch(notSaved('swapped picture'));
    arriving.fetchLater(basename(found.dir));
  }

  /**
   * Returns a finished swap that the page hasn't used yet. If its reel is gone, the entry is dropped, but its picture
   * stays and is used for the next swap.
   */
  async function scratchLandingOf(
    dir: string,
    run: ScratchRun,
    projectId: string,
  ): Promise<SwapResult | undefined> {
    if (run.landing?.projectId !== projectId) return undefined;
    const { key, scene, image, motion, base, build, sceneFacts, plan, language } = run.landing;
    if (!((await fileSize(build.file.path)) > 0)) {
      markLanded(run, key, false);
      await persistRun(dir, run).catch(notSaved('swapped picture'));
      return undefined;
    }
    // The stored playback address is only valid in the run of the application that created it, so a new one is made.
    const file = await services.videoFileOf(build.file.path).catch(() => null);
    if (!file) return undefined;
    services.noteSourceHandedOut(file.path);
    return { key, scene, image, motion, base, build: { ...build, file }, sceneFacts, plan, language };
  }

  return {
    async scenes(projectId: unknown): Promise<ScenesAnswer> {
      if (!isValidId(projectId)) return failed('invalid');
      const found = await findRunFor(root, projectId);
      if (!found) return failed('notfound');
      const { dir } = found;
      const features = await scratchFeatures();
      // This is checked before the record is read. Otherwise a swap that ends in between would be overwritten by the
      // old record. A swap that starts in between waits for the lock.
      const running = scratchSwaps.get(projectId);
      const { run, landing } = await withRunLock(found, async (stored) => {
        if (running) return { run: stored };
        if (markLost(stored, Date.now())) await persistRun(dir, stored).catch(notSaved('swapped picture'));
        return { run: stored, landing: await scratchLandingOf(dir, stored, projectId) };
      });
      const info = swapInfo(run, Date.now(), services.account());
      const thumbOf = async (file: string) => (await scratchThumbOf(join(dir, file), undefined, THUMB)) ?? '';
      const images = await Promise.all(
        info.images.slice(0, THUMBS_MAX).map(async (file) => ({ file, thumb: await thumbOf(file) })),
      );
      const scenes = await Promise.all(
        info.scenes.map(async (scene) => {
          const picture = firstPictureOf(scene);
          const isDrawn = !picture || info.images.includes(picture);
          return isDrawn ? scene : { ...scene, thumb: await thumbOf(picture) };
        }),
      );
      return {
        ok: true,
        ...info,
        scenes,
        images,
        redraw: redrawOn(features, run),
        busy: running !== undefined,
        busyScene: running?.scene,
        landing,
      };
    },

    swap(payload: unknown): Promise<SwapAnswer> | SwapAnswer {
      const asked = asRecord(payload) ?? {};
      const { projectId, way, scene } = asked;
      const isWay = way === 'other' || way === 'new' || (way === 'video' && !isChurch());
      if (!isWay || !isValidId(projectId) || !Number.isInteger(scene)) return failed('invalid');
      if (scratchSwaps.has(projectId)) return failed('busy');

      const slot: Slot = {
        projectId,
        scene: scene as number,
        controller: new AbortController(),
        notices: [],
      };
      const tellProgress: Tell = (progress) => tell({ projectId, ...progress });
      scratchSwaps.set(projectId, slot);
      slot.answer = carry(slot, asked, tellProgress)
        .catch((error) => (slot.controller.signal.aborted ? failed('cancelled') : writeFailure(error)))
        .then(async (answer) => {
          await release(slot);
          services.log('scratch-swap', `${way} ${answer.ok ? 'ok' : answer.reason}`);
          tellProgress({ phase: 'end' });
          return answer;
        });
      return slot.answer;
    },

    async cards(payload: unknown): Promise<CardsAnswer> {
      const { projectId, swaps, said, lines } = asRecord(payload) ?? {};
      if (!isValidId(projectId)) return failed('invalid');
      const found = await findRunFor(root, projectId);
      if (!found) return failed('notfound');
      const bake = bakeFor(projectId, found.run, quitting.signal, (percent) =>
        tell({ projectId, phase: 'cards', percent }),
      );
      const shown = { run: found.run, swaps, said: linesOf(said), bake };
      return renewCards(shown, linesOf(lines)).catch(writeFailure);
    },

    async landed(payload: unknown): Promise<{ ok: boolean; queued?: true }> {
      const { projectId, key, applied } = asRecord(payload) ?? {};
      if (!isValidId(projectId) || typeof key !== 'string') return { ok: false };
      const notice = { key, applied: applied === true };
      const queued = () => {
        const slot = scratchSwaps.get(projectId);
        if (slot) slot.notices = [...slot.notices, notice].slice(-NOTICES_KEPT);
        return slot && ({ ok: true, queued: true } as const);
      };
      const early = queued();
      if (early) return early;
      const found = await findRunFor(root, projectId);
      if (!found) return { ok: false };
      return (
        queued() ??
        withRunLock(found, async (run) => {
          if (run.landing?.projectId !== projectId || !markLanded(run, key, notice.applied))
            return { ok: false };
          await persistRun(found.dir, run);
          return { ok: true };
        }).catch(() => ({ ok: false }))
      );
    },

    /** Returns whether a running swap was told to stop. */
    stop(projectId: unknown): boolean {
      const slot = scratchSwaps.get(projectId as string);
      slot?.controller.abort();
      return slot !== undefined;
    },

    isRunning,
    /** Fetches what was ordered for a flow before its film was made. */
    fetchLater: arriving.fetchLater,
    /** Fetches what was ordered before the application was closed. */
    async fetchAll(): Promise<void> {
      for (const flow of await flowFoldersIn(root)) arriving.fetchLater(flow);
    },
    stopAll(): void {
      arriving.stopAll();
      quitting.abort();
      for (const { controller } of scratchSwaps.values()) controller.abort();
    },
    idle: () =>
      Promise.all([...[...scratchSwaps.values()].map(({ answer }) => answer), arriving.idle(), bakes.idle()]),
  };
}
