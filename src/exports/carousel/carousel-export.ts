/** Writes photo carousels into new folders, one at a time. The page can't choose a path. */

import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { rmdir } from '#kit/patient-files.ts';
import { saveFinishedFile } from '#media/place-file.ts';
import type { FrameOptions } from '#render/stills/frame-scene.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { fileStamp } from '#shared/local-time.ts';
import { asRecord, textOf } from '#shared/record.ts';
import {
  CAROUSEL_ASPECTS,
  CAROUSEL_MAX,
  carouselRenderPayload,
  isOtherScene,
} from '#shared/render/carousel.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { causeOf, savingInto } from '../save-failure.ts';
import type { CarouselAnswer, CarouselReason, CarouselRequest } from './requests.ts';

const MIB = 1024 * 1024;
const MAX_PAYLOAD_BYTES = MIB / 2;
const PAGE_BYTES = 8 * MIB;
const DISK_MARGIN_BYTES = 64 * MIB;
const MAX_FOLDER_NUMBER = 99;

export interface CarouselServices {
  renderFrame(
    payload: RenderPayload,
    options: FrameOptions,
  ): Promise<{ framePath: string; sourceSecond: number }>;
  /** Null when the user closed the dialog. */
  resolveFolder(): Promise<string | null>;
  freeBytes(dir: string): Promise<number>;
  /** Allows the page to show the file in its folder. */
  remember(path: string): Promise<unknown>;
  now(): number;
  log(kind: string, message: string): void;
}

/** Checks a request from the page; null when it is invalid in any way. */
function pickCarouselRequest(sent: unknown): Required<CarouselRequest> | null {
  const { payload: sentPayload, aspect: sentAspect, seconds, title, ...others } = asRecord(sent) ?? {};
  const payload = asRecord(sentPayload);
  const aspect = CAROUSEL_ASPECTS.find((each) => each === sentAspect);
  if (Object.keys(others).length > 0 || !aspect || !payload || !Array.isArray(seconds)) return null;
  const areScenes =
    seconds.length > 0 &&
    seconds.length <= CAROUSEL_MAX &&
    new Set(seconds).size === seconds.length &&
    seconds.every((second) => Number.isFinite(second) && second >= 0);
  return areScenes && jsonBytes(payload) <= MAX_PAYLOAD_BYTES
    ? {
        payload: readPayload(payload),
        aspect,
        seconds: [...seconds],
        title: textOf(title),
      }
    : null;
}

function jsonBytes(value: object): number {
  try {
    return Buffer.byteLength(JSON.stringify(value));
  } catch {
    return Number.POSITIVE_INFINITY;
  }
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

function carouselFolderName(title: string, at: Date): string {
  const ending = `-photos-${fileStamp(at).slice(0, 13)}`;
  return sanitizeFileName(title, { fallback: 'carousel', ending }) + ending;
}

async function mkdirUniqueIn(parent: string, name: string): Promise<string> {
  for (let n = 1; ; n += 1) {
    const dir = join(parent, n > 1 ? `${name}-${n}` : name);
    try {
      await mkdir(dir);
      return dir;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST' || n === MAX_FOLDER_NUMBER) throw error;
    }
  }
}

const refused = (reason: CarouselReason): CarouselAnswer => ({ ok: false, reason, count: 0 });

export function registerCarouselExport(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: CarouselServices,
): void {
  let running: { isCancelled: boolean } | null = null;

  async function save(event: AskerEvent, request: Required<CarouselRequest>): Promise<CarouselAnswer> {
    const total = request.seconds.length;
    const made: string[] = [];
    let skipped = 0;
    let dir: string | null = null;
    const counts = () => ({ count: made.length, total, skipped, ...(made[0] && { first: made[0] }) });
    const run = { isCancelled: false };
    running = run;
    try {
      const parent = await services.resolveFolder();
      if (!parent) return refused('folder');
      if ((await services.freeBytes(parent)) < total * PAGE_BYTES + DISK_MARGIN_BYTES) return refused('disk');
      dir = await mkdirUniqueIn(parent, carouselFolderName(request.title, new Date(services.now())));
      const payload = carouselRenderPayload(request.payload, request.aspect);

      for (const [place, atSourceSecond] of request.seconds.entries()) {
        if (run.isCancelled) return { ok: false, reason: 'cancelled', ...counts() };
        const still = await services.renderFrame(payload, { atSourceSecond, frameCaption: true });
        if (isOtherScene(atSourceSecond, still.sourceSecond)) skipped += 1;
        else {
          const wanted = join(dir, `${twoDigits(made.length + 1)}.png`);
          const path = await savingInto(dir, saveFinishedFile(still.framePath, wanted));
          made.push(path);
          await services.remember(path).catch(() => {});
        }
        pushToAsker(event, 'qx:shorts:carousel:progress', { done: place + 1, total });
      }
      return made.length > 0 ? { ok: true, ...counts() } : { ok: false, reason: 'failed', ...counts() };
    } catch (error) {
      const why = causeOf(error);
      return { ok: false, reason: why.cause === 'space' ? 'disk' : 'failed', ...why, ...counts() };
    } finally {
      if (dir && made.length === 0) await rmdir(dir).catch(() => {});
      running = null;
    }
  }

  handle('qx:shorts:carousel:save', async (event, sent) => {
    const request = pickCarouselRequest(sent);
    const answer = running ? refused('busy') : request ? await save(event, request) : refused('invalid');
    const asked = `${request?.aspect ?? '-'} n=${request?.seconds.length ?? 0}`;
    services.log('carousel', `save ${asked} -> ${answer.ok ? 'ok' : answer.reason} made=${answer.count}`);
    return answer;
  });
  handle('qx:shorts:carousel:cancel', () => {
    if (running) running.isCancelled = true;
    return { ok: running !== null };
  });
}
