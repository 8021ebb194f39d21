// Tells the page whether a source has a plate, and makes one when the user asks for it.
import type { Handler } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { pushToAsker } from '#bridge/push.ts';
import { askWorkerOnce } from '#kit/process/ask-worker-once.ts';
import { isValidId } from '#shared/ids.ts';
import { isMemberOf, MUSIC_LEVELS } from '#shared/project/project-types.ts';
import { plateSourceOf } from './plate-args.ts';
import { createPlateLookup } from './plate-lookup.ts';
import { voiceOnlyKey } from './plate-names.ts';
import type { PlateStore } from './plate-store.ts';
import type { PlateFailure, PlateProgress } from './requests.ts';
import type { EnsureModels } from './separation-models.ts';
import type { SeparationJob } from './voice-separation-worker.ts';

/**
 * Limits error messages, which can have any length, before they go to the page.
 */
const DETAIL_LENGTH = 200;

export interface PlateServices {
  store: PlateStore;
  isTimelineSourceAllowed(projectId: string, path: string): Promise<boolean>;
  fingerprintFile(path: string): Promise<string>;
  probeStreams(path: string): Promise<unknown>;
  /**
   * When false, no voice can be separated, but existing plates are still found and music levels
   * can still be made from them.
   */
  hasModelRuntime: boolean;
  ensureModels: EnsureModels;
  /** Fingerprints of the sources whose voice is being separated. */
  separating: Set<string>;
  ffmpegPath(): string;
  workerPath: string;
}

/**
 * Takes the phase first and returns a listener for its ratios, which fits the progress callbacks
 * of the download, the worker and the store.
 */
type Report = (phase: PlateProgress['phase']) => (ratio: number) => void;

const refused = (reason: PlateFailure['reason'], detail?: string): PlateFailure => ({
  ok: false,
  reason,
  ...(detail && { detail: detail.slice(0, DETAIL_LENGTH) }),
});
const placeOf = (path: string) => ({ path, url: createMediaProtocolUrl(path) });

/**
 * `status` only looks for a plate, while `separate` makes a missing one. Both accept a path only
 * after `allowedPath` has approved it. `lookup` is also returned, for callers that need a plate's
 * path without a request from the page.
 */
export function createPlateRequests(services: PlateServices) {
  const { store, fingerprintFile, separating } = services;
  const lookup = createPlateLookup({ ...store, fingerprintFile });
  const sourceOf = async (videoPath: string) => plateSourceOf(await services.probeStreams(videoPath));

  /** Returns null for a path that isn't a source of the project. */
  async function allowedPath(projectId: unknown, path: unknown): Promise<string | null> {
    // The payload comes from the page, so its types are checked here before the service sees them.
    const isNamed = isValidId(projectId) && typeof path === 'string' && path !== '';
    return isNamed && (await services.isTimelineSourceAllowed(projectId, path)) ? path : null;
  }

  async function separateVoice(videoPath: string, fingerprint: string, report: Report) {
    // Checked before the models are downloaded, because a source without sound doesn't need them.
    const source = await sourceOf(videoPath);
    if (!source) return refused('no-audio');
    const models = await services.ensureModels(report('model'));
    if (!models.ok) return refused('model', models.reason);
    // `outPath` is missing because `store.write` chooses the temporary name and passes it to the
    // callback.
    const job: Omit<SeparationJob, 'outPath'> = {
      ...source,
      videoPath,
      ffmpegPath: services.ffmpegPath(),
      vocalsModelPath: models.paths.vocals,
      accompanimentModelPath: models.paths.accompaniment,
    };
    // If the worker fails or leaves an empty file, this throws, and `separate` turns the error
    // into a refusal.
    const path = await store.write(voiceOnlyKey(fingerprint), source.container, (outPath) =>
      askWorkerOnce(services.workerPath, { ...job, outPath }, { onProgress: report('separate') }),
    );
    report('separate')(1);
    return path;
  }

  // Returns the path of the plate or a refusal. An existing plate is looked for first, so it is
  // found even without a model runtime or while the source is marked as busy.
  async function ensureVoiceOnly(videoPath: string, fingerprint: string, report: Report) {
    const found = await store.findVoiceOnly(fingerprint);
    if (found) return found;
    if (!services.hasModelRuntime) return refused('unsupported');
    // Nothing is awaited between this check and `add`, so two requests can't both pass.
    if (separating.has(fingerprint)) return refused('busy');
    separating.add(fingerprint);
    // Also runs after a refusal or an error. Otherwise the source would stay busy.
    return separateVoice(videoPath, fingerprint, report).finally(() => separating.delete(fingerprint));
  }

  // `ok: false` means that the path was refused. An unknown level or an unreadable file gives
  // `ready: false` instead.
  const status: Handler<'qx:shorts:voice:status'> = async (_event, payload) => {
    const videoPath = await allowedPath(payload?.projectId, payload?.videoPath);
    if (!videoPath) return { ok: false };
    const path = await (payload?.level === undefined
      ? lookup.findVoiceOnlyFor(videoPath)
      : lookup.findMusicLevelFor(videoPath, payload.level));
    return path ? { ok: true, ready: true, ...placeOf(path) } : { ok: true, ready: false };
  };

  // A music level takes two steps: the voice-only plate is found or made, then the level is mixed
  // from it and the source. Without a level, the first step is the result.
  const separate: Handler<'qx:shorts:voice:separate'> = async (event, payload) => {
    const level = payload?.level;
    if (level !== undefined && !isMemberOf(MUSIC_LEVELS, level)) return refused('invalid');
    const videoPath = await allowedPath(payload?.projectId, payload?.videoPath);
    const fingerprint = videoPath && (await fingerprintFile(videoPath).catch(() => null));
    if (!videoPath || !fingerprint) return refused('invalid');
    // The path goes along with each ratio, so the page can tell which source the progress belongs
    // to.
    const report: Report = (phase) => (ratio) =>
      pushToAsker(event, 'qx:shorts:voice:progress', { videoPath, phase, ratio });
    try {
      const voicePath = await ensureVoiceOnly(videoPath, fingerprint, report);
      // Anything but a string is a refusal, which is passed on unchanged.
      if (typeof voicePath !== 'string') return voicePath;
      if (level === undefined) return { ok: true, ...placeOf(voicePath) };
      // Probed here as well, because a voice-only plate that already existed was returned without
      // probing.
      const source = await sourceOf(videoPath);
      if (!source) return refused('failed');
      const wish = { fingerprint, level, voicePath, videoPath, source, onProgress: report('level') };
      return { ok: true, ...placeOf(await store.ensureMusicLevel(wish)) };
    } catch (error) {
      return refused('failed', (error as Error).message);
    }
  };

  return { lookup, status, separate };
}
