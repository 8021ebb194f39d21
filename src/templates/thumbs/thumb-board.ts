/**
 * Draws a moment of the picked video with a title, like a clip. The page refers to the video by its token and to a
 * picture by its ticket, so what is saved is exactly what the user saw.
 */
import { randomUUID } from 'node:crypto';
import { basename, dirname } from 'node:path';
import type { RegisterHandle } from '#bridge/contract.ts';
import type { AskSavePath } from '#exports/save-dialog.ts';
import { causeOf, savingInto } from '#exports/save-failure.ts';
import { saveFinishedFile } from '#media/place-file.ts';
import type { FrameOptions } from '#render/stills/frame-scene.ts';
import type { FrameResult } from '#render/stills/render-frame.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { THUMB_END_SECONDS, THUMB_SIZES } from '#shared/thumb-rules.ts';
import { isSameFile, SAVE_TITLE } from '../tools/free-tools.ts';
import type { ToolInput } from '../tools/requests.ts';
import { stemOf } from '../tools/tool-args.ts';
import { createThumbAi, type ThumbAiOptions } from './thumb-ai.ts';

const PAYLOAD_MAX_BYTES = 256 * 1024;
const TICKET_MS = 10 * 60_000;

/** These fields refer to other files, or add cards, music and overlays, so they are removed. */
const DROP_KEYS = [
  'introVideo',
  'endingVideo',
  'introCover',
  'bgm',
  'narration',
  'backgroundImage',
  'brandOverlay',
  'ending',
  'thumbnailImage',
  'thumbnailAt',
  'layers',
] satisfies (keyof RenderPayload)[];

interface ThumbBoardServices {
  register: RegisterHandle;
  toolInputs: ReadonlyMap<string, ToolInput>;
  toolOutputs: Set<string>;
  renderFrame(
    payload: RenderPayload,
    options: FrameOptions,
  ): Promise<Pick<FrameResult, 'framePath' | 'frameUrl'>>;
  askSavePath: AskSavePath;
  ai: ThumbAiOptions;
  /** Receives only codes and counts, never paths, titles or addresses. */
  log(line: string): void;
  now?(): number;
}

function trustedPayload(asked: unknown, videoPath: string): RenderPayload {
  const payload = readPayload(asked);
  for (const key of DROP_KEYS) delete payload[key];
  const segments = payload.candidate?.segments?.map(({ angle: _, transitionSound: __, ...cut }) => cut);
  const candidate = { ...payload.candidate, ...(segments && { segments }) };
  return { ...payload, candidate, videoPath, aspect: '16:9', renderQuality: 'hd' };
}

export function registerThumbBoard(services: ThumbBoardServices) {
  const { register, toolInputs, toolOutputs, renderFrame, askSavePath, now = Date.now } = services;
  const log = (step: string, outcome: string) => services.log(`${step} -> ${outcome}`);
  const ai = createThumbAi(services.ai, { toolInputs, now, log: (outcome) => log('ai', outcome) });
  let busy = false;
  let lastPreview: { ticket: string; framePath: string; inputPath: string; at: number } | null = null;

  const inputOf = (token: unknown) => (typeof token === 'string' ? toolInputs.get(token) : undefined);

  function refuse(step: string, reason: string) {
    log(step, reason);
    return failed(reason);
  }

  /** Returns the video and the second of a request, or the reason why it is refused. */
  function momentOf(payload: unknown): { input: ToolInput; second: number } | string {
    const { token, second } = asRecord(payload) ?? {};
    const input = inputOf(token);
    if (!input) return 'no-input';
    if (!input.width) return 'no-video';
    const end = input.durationSeconds - THUMB_END_SECONDS;
    return typeof second === 'number' && second >= 0 && second < end ? { input, second } : 'invalid';
  }

  register('qx:shorts:tools:thumb', async (_, request) => {
    const moment = momentOf(request);
    if (typeof moment === 'string') return refuse('preview', moment);
    const payload = asRecord(request?.payload);
    if (!payload || Buffer.byteLength(JSON.stringify(payload)) > PAYLOAD_MAX_BYTES)
      return refuse('preview', 'invalid');
    if (busy) return refuse('preview', 'busy');
    busy = true;
    try {
      const inputPath = moment.input.path;
      const { framePath, frameUrl } = await renderFrame(trustedPayload(payload, inputPath), {
        atSourceSecond: moment.second,
        renderSize: THUMB_SIZES['16:9'],
      });
      lastPreview = { ticket: randomUUID(), framePath, inputPath, at: now() };
      log('preview', 'ok');
      return { ok: true, ticket: lastPreview.ticket, url: frameUrl };
    } catch {
      return refuse('preview', 'failed');
    } finally {
      busy = false;
    }
  });

  register('qx:shorts:tools:thumb-save', async (_event, request) => {
    const ticket = textOf(request?.ticket);
    const isPreview = lastPreview?.ticket === ticket && now() - lastPreview.at <= TICKET_MS;
    const picture = isPreview ? lastPreview : ai.aiSlotOf(ticket);
    if (!picture) return refuse('save', 'expired');
    const wanted = await askSavePath({
      title: SAVE_TITLE,
      dir: dirname(picture.inputPath),
      nameIn: () => `${stemOf(picture.inputPath) || 'video'}-thumbnail.png`,
      kind: 'PNG',
      extension: 'png',
    });
    if (!wanted) {
      log('save', 'canceled');
      return { canceled: true };
    }
    if (await isSameFile(picture.inputPath, wanted)) return refuse('save', 'same-file');
    let outputPath: string;
    try {
      outputPath = await savingInto(dirname(wanted), saveFinishedFile(picture.framePath, wanted));
    } catch (error) {
      return { ...refuse('save', 'failed'), ...causeOf(error) };
    }
    toolOutputs.add(outputPath);
    log('save', 'ok');
    return { ok: true, outputPath, name: basename(outputPath) };
  });

  register('qx:shorts:tools:thumb-ai', (_, request) => {
    const moment = momentOf(request);
    return typeof moment === 'string' ? refuse('ai', moment) : ai.press(moment.input, moment.second, request);
  });

  register('qx:shorts:tools:thumb-ai-state', async (_, request) => {
    const input = inputOf(request?.token);
    return input ? { ok: true, ...(await ai.state(input, request?.wait === true)) } : failed('no-input');
  });

  return { dropInput: ai.dropInput, idle: ai.idle };
}
