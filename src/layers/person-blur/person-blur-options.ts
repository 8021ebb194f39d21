/** Finds the person mask for a cut. Without one, the cut is drawn without the effect, and the render adds a warning. */

import type { DecodedPicture } from '#media/ffmpeg/media-probe.ts';
import type { PersonBlurOptions } from '#render/encode/draw-cut.ts';
import { isValidId } from '#shared/ids.ts';
import {
  coverFor,
  frameSecondsOf,
  hasFrameTimes,
  maskTicksFor,
  type StoredMask,
  startFrameFor,
} from '#vision/masks/person-mask.ts';
import { personBlurFor } from './person-look.ts';

export interface PersonBlurServices {
  fingerprintFile(path: string): Promise<string>;
  probeSource(path: string): Promise<DecodedPicture | null>;
  readMasks(projectId: string): Promise<StoredMask[]>;
  maskFrameStarts(path: string): Promise<number[]>;
  log(kind: string, message: string): void;
}

type MaskContext = { fingerprint: string; source: DecodedPicture; masks: StoredMask[] } | { reason: string };

export function createPersonBlurOptions(services: PersonBlurServices): PersonBlurOptions {
  async function contextOf(projectId: string, videoPath: string): Promise<MaskContext> {
    const fingerprint = await services.fingerprintFile(videoPath).catch(() => null);
    if (!fingerprint) return { reason: 'no-fingerprint' };
    const source = await services.probeSource(videoPath).catch(() => null);
    if (!source) return { reason: 'no-probe' };
    return { fingerprint, source, masks: await services.readMasks(projectId) };
  }

  return async function personBlurOptions(payload, cut, where) {
    const { angle, at, coverStart, coverEnd, cache, warn } = where;
    const look = personBlurFor(payload.personBlur, cut.personBlur);
    // Masks exist only for the source, not for second cameras.
    if (!look || angle) return {};
    const missing = (reason: string) => {
      const range = `${Math.round(coverStart * 1000)}-${Math.round(coverEnd * 1000)}ms`;
      services.log('person-blur', `mask-missing ${reason} ${range}`);
      warn?.('person-mask-missing');
      return {};
    };

    const { personMaskProject: projectId, videoPath } = payload;
    if (!isValidId(projectId) || typeof videoPath !== 'string' || !videoPath) return missing('bad-id');
    // The promise is cached, so that all cuts of a render share it.
    const key = `${projectId}|${videoPath}`;
    if (!cache.has(key)) cache.set(key, contextOf(projectId, videoPath));
    const context = (await cache.get(key)) as MaskContext;
    if ('reason' in context) return missing(context.reason);

    const { fingerprint, source, masks } = context;
    const mask = coverFor(masks, fingerprint, coverStart, coverEnd);
    if (!mask) return missing('no-cover');
    // With a variable frame rate, a mask without frame times would drift away from the picture.
    if (!hasFrameTimes(mask) && !source.uniform) return missing('no-times-vfr');
    const startFrame = startFrameFor(mask, at);
    const { path, fps, width, height } = mask;
    if (!cache.has(path))
      cache.set(
        path,
        services.maskFrameStarts(path).catch(() => []),
      );
    const startByte = ((await cache.get(path)) as number[])[startFrame];
    if (startByte === undefined) return missing('damaged');
    return {
      personBlur: {
        look,
        mask: {
          path,
          startByte,
          delay: Math.max(0, (frameSecondsOf(mask, startFrame) ?? at) - at),
          fps,
          width,
          height,
          sourceWidth: source.width,
          sourceHeight: source.height,
          sourceMatrix: source.colours.matrix ?? 'bt601',
          sourceFullRange: source.colours.fullRange,
          ...maskTicksFor(mask, startFrame, coverEnd),
        },
      },
    };
  };
}
