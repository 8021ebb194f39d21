import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { buildPcmArgs, estimateOffset, type MulticamOffset } from '#audio/multicam-offset.ts';
import type { Handler } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { Os } from '#platform/types.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { MIN_CONFIDENCE } from '#shared/project/editor-limits.ts';
import { asRecord } from '#shared/record.ts';
import { projectFile } from '../project-id.ts';
import type { SourceTake } from './source-take.ts';
import { inPlainWords } from './video-check.ts';

const CAMERA_EXTENSIONS = ['mp4', 'mov', 'm4v', 'mkv', 'webm'];
const NOT_SYNCED: MulticamOffset = { ok: false, offset: 0, confidence: 0 };

interface AngleServices {
  projectsDir: string;
  openDialog: Os['openDialog'];
  probe: Pick<MediaProbe, 'probeMediaPath' | 'decodesPicture'>;
  persistShortsSourceVideo: SourceTake['persistShortsSourceVideo'];
  resolveMediaBinary: ResolveMediaBinary;
}

/** Imports the video of a second camera that filmed the same event as the project's source. */
export function createAngleAdder(services: AngleServices): Handler<'qx:shorts:angles:add'> {
  const { projectsDir, probe, resolveMediaBinary } = services;

  async function sourceOf(projectId: string): Promise<string | null> {
    const text = await readFile(projectFile(projectsDir, projectId), 'utf8').catch(() => 'null');
    try {
      const path = asRecord(asRecord(JSON.parse(text))?.source)?.path;
      return typeof path === 'string' && path && existsSync(path) ? path : null;
    } catch {
      return null;
    }
  }

  /**
   * Finds the time difference by comparing the sound. If the sound can't be read, the difference is 0, and the user can
   * set it by hand.
   */
  async function syncBySound(sourcePath: string, cameraPath: string): Promise<MulticamOffset> {
    const soundOf = (path: string) => captureProcessOutput(resolveMediaBinary('ffmpeg'), buildPcmArgs(path));
    const sounds = await Promise.all([soundOf(sourcePath), soundOf(cameraPath)]).catch(() => null);
    return sounds ? await estimateOffset(...sounds) : NOT_SYNCED;
  }

  return async (_event, payload) => {
    const projectId = payload?.projectId;
    if (!isValidId(projectId)) return failed('invalid-id');
    const sourcePath = await sourceOf(projectId);
    if (!sourcePath) return failed('no-source');

    const { canceled, filePaths } = await services.openDialog({
      title: '카메라 영상 고르기',
      filters: [{ name: '영상', extensions: CAMERA_EXTENSIONS }],
    });
    const [picked] = filePaths;
    if (canceled || !picked) return { canceled: true };
    const info = await probe.probeMediaPath(picked).catch(() => null);
    if (!info?.durationSeconds || !info.width || !info.height) return failed('unreadable');
    if (!(await probe.decodesPicture(picked).catch(() => true))) return failed('unreadable');

    const { filePath } = await services.persistShortsSourceVideo(picked).catch((error) => {
      throw inPlainWords(error);
    });
    const sync = info.hasAudio ? await syncBySound(sourcePath, filePath) : NOT_SYNCED;
    return {
      ok: true,
      synced: sync.ok,
      ...(sync.unsure && { unsure: true }),
      angle: {
        id: randomUUID(),
        path: filePath,
        name: basename(picked),
        // The best match of an uncertain result may be wrong by whole bars of music, so it isn't used.
        offset: sync.ok ? sync.offset : 0,
        confidence: sync.unsure ? Math.min(sync.confidence, MIN_CONFIDENCE - 0.1) : sync.confidence,
        durationSeconds: info.durationSeconds,
        width: info.width,
        height: info.height,
        playbackUrl: createMediaProtocolUrl(filePath),
      },
    };
  };
}
