// Turns several recordings of one song into one source with camera angles. All are measured before any is copied.
import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import type { MulticamOffset } from '#audio/multicam-offset.ts';
import type { StoredVideo } from '#projects/sources/video-file.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { extensionOf } from '#shared/limits.ts';
import { MIN_CONFIDENCE } from '#shared/project/editor-limits.ts';
import type { CameraAngle } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import { droppedPathOk } from '../hub/dropped-path.ts';
import type { WorshipFilesAnswer } from './requests.ts';
import { WORSHIP_MAX_FILES, WORSHIP_MAX_SECONDS } from './worship-limits.ts';

/** Below the editor's threshold, so that the editor still asks the user to align this camera. */
const UNSYNCED_CONFIDENCE_CEILING = MIN_CONFIDENCE - 0.1;
const NOT_LINED_UP: MulticamOffset = { ok: false, offset: 0, confidence: 0 };

export interface WorshipFileServices
  extends Pick<ChurchDeps, 'probeVideo' | 'videoPayload' | 'pcm' | 'estimateOffset' | 'mediaUrl'> {
  extensions: readonly string[];
  /** True when the paths come from the page and not from the system's dialog. */
  dropped: boolean;
  persist(filePath: string): Promise<Pick<StoredVideo, 'filePath' | 'originalName'>>;
}

interface Candidate {
  path: string;
  /** Name of the file as the user picked it. For a shortcut, it is the shortcut's name. */
  name: string;
  isAccepted: boolean;
}

interface Measured extends Candidate, Size {
  durationSeconds: number;
  hasAudio: boolean;
}

const acceptsWorshipFile = (path: string, extensions: readonly string[]) =>
  extensions.includes(extensionOf(path));

/** Returns the first of the longest videos. */
const longestOf = (videos: readonly Measured[]) =>
  videos.reduce((best, video) => (video.durationSeconds > best.durationSeconds ? video : best));

function pickMain(videos: readonly Measured[]): Measured {
  const sounding = videos.filter(({ hasAudio }) => hasAudio);
  return longestOf(sounding.length > 0 ? sounding : videos);
}

/** Returns why storing further files is pointless, or null when only this file failed. */
function stopReasonOf(error: unknown): 'cancelled' | 'busy' | 'space' | null {
  const { code, message } = asRecord(error) ?? {};
  if ([code, message].includes('intake-cancelled')) return 'cancelled';
  if ([code, message].includes('intake-busy')) return 'busy';
  const isFull = code === 'intake-space' || [code, message].some((told) => errorFailCode(told) === 'space');
  return isFull ? 'space' : null;
}

async function candidatesOf(paths: readonly string[], { dropped, extensions }: WorshipFileServices) {
  const candidates: Candidate[] = [];
  const seen = new Set<string>();
  for (const given of paths) {
    const name = basename(given);
    if (dropped && !(await droppedPathOk(given))) {
      candidates.push({ path: given, name, isAccepted: false });
      continue;
    }
    const path = await realpath(given).catch(() => resolve(given));
    if (!seen.has(path)) candidates.push({ path, name, isAccepted: acceptsWorshipFile(path, extensions) });
    seen.add(path);
  }
  return candidates;
}

async function measure(candidate: Candidate, { probeVideo }: WorshipFileServices): Promise<Measured | null> {
  const info = candidate.isAccepted ? await probeVideo(candidate.path).catch(() => null) : null;
  const { durationSeconds, width, height, hasAudio } = info ?? {};
  if (!durationSeconds || !width || !height) return null;
  const isReadable = [durationSeconds, width, height].every((value) => Number.isFinite(value) && value > 0);
  return isReadable ? { ...candidate, durationSeconds, width, height, hasAudio: hasAudio === true } : null;
}

/** Rejects when such a reason ends the storing. */
async function storeAll(
  videos: readonly Measured[],
  skipped: string[],
  services: WorshipFileServices,
): Promise<WorshipFilesAnswer> {
  const persistOrStop = ({ path }: Measured) =>
    services.persist(path).catch((error) => (stopReasonOf(error) ? Promise.reject(error) : null));
  const soundOf = ({ hasAudio }: Measured, path: string) =>
    hasAudio ? services.pcm(path).catch(() => null) : null;

  const first = pickMain(videos);
  const stored = await persistOrStop(first);
  if (!stored) return failed('unreadable');
  const { filePath } = stored;
  const originalName = (basename(first.path) === first.name && stored.originalName) || first.name;
  const main = await services.videoPayload({ filePath, originalName }).catch(() => null);
  if (!main) return failed('unreadable');

  let mainSound: ReturnType<typeof soundOf> = null;
  const lineUp = async (camera: Measured, path: string): Promise<MulticamOffset> => {
    if (!camera.hasAudio) return NOT_LINED_UP;
    mainSound ??= soundOf(first, filePath);
    const heard = await mainSound;
    const own = heard && (await soundOf(camera, path));
    return heard && own ? services.estimateOffset(heard, own) : NOT_LINED_UP;
  };

  const angles: CameraAngle[] = [];
  const unsynced: string[] = [];
  for (const camera of videos.filter((video) => video !== first)) {
    const { name, durationSeconds, width, height } = camera;
    const path = (await persistOrStop(camera))?.filePath;
    if (!path) skipped.push(name);
    // Files with identical content are stored under one name, so duplicates are skipped.
    if (!path || path === filePath || angles.some((angle) => angle.path === path)) continue;
    const { ok, offset, confidence } = await lineUp(camera, path).catch(() => NOT_LINED_UP);
    const id = randomUUID();
    angles.push({
      id,
      path,
      name,
      offset: ok ? offset : 0,
      confidence: ok ? confidence : Math.min(confidence, UNSYNCED_CONFIDENCE_CEILING),
      durationSeconds,
      width,
      height,
      playbackUrl: services.mediaUrl(path),
    });
    if (!ok) unsynced.push(id);
  }
  return { ok: true, main, angles, unsynced, ...(skipped.length > 0 && { skipped }) };
}

/** Never rejects. Copies left after a stop are removed when the source library cleans up. */
export async function openWorshipFiles(
  paths: unknown,
  services: WorshipFileServices,
): Promise<WorshipFilesAnswer> {
  const given = Array.isArray(paths) ? paths.filter((path) => typeof path === 'string' && path) : [];
  if (given.length === 0) return failed('none');
  const candidates = await candidatesOf(given, services);
  if (candidates.filter(({ isAccepted }) => isAccepted).length > WORSHIP_MAX_FILES) return failed('too-many');

  const videos: Measured[] = [];
  const skipped: string[] = [];
  for (const candidate of candidates) {
    const video = await measure(candidate, services);
    if (video) videos.push(video);
    else skipped.push(candidate.name);
  }
  if (videos.length === 0) return failed('unreadable');
  const { durationSeconds, name } = longestOf(videos);
  if (durationSeconds > WORSHIP_MAX_SECONDS) return { ...failed('too-long'), name };
  return storeAll(videos, skipped, services).catch((error) => failed(stopReasonOf(error) ?? 'none'));
}
