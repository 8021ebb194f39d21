// Finds out who speaks when, either from the server or by comparing the voices on this machine.

import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { ModelPlace } from '#kit/models/model-store.ts';
import { askWorkerOnce } from '#kit/process/ask-worker-once.ts';
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import { cleanRanges, type Range, rangesSeconds, SLACK, type TimedWord } from './ranges.ts';
import type { SpeakerAsk, VoiceClusterAnswer } from './requests.ts';
import { LabelFailure, type SpeakerLabeler } from './speaker-precise.ts';
import type { VoiceClustersJob } from './voice-clusters-worker.ts';
import { ensureVoicePrintModel, forgetVoicePrintModelIfBroken } from './voice-print-model.ts';

/** Longer speech would keep the worker busy for too long. */
const LOCAL_MAX_SECONDS = 600;
const MAX_WORDS = 20_000;

type StopHands = Map<string, AbortController>;

interface SpeakerServices {
  isTimelineSourceAllowed(projectId: string, path: string): Promise<boolean>;
  labeler: SpeakerLabeler;
  speakerLabelControllers: StopHands;
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
  hasModelRuntime: boolean;
  talkLocalControllers: StopHands;
  preparingTimelineIds: ReadonlySet<string>;
  modelPlace(): ModelPlace;
  jobBoard: JobBoard;
  ffmpegPath(): string;
  workerPath: string;
}

const wordsIn = (value: unknown): TimedWord[] =>
  listOf(value)
    .map((word) => asRecord(word) ?? {})
    .flatMap(({ start, end }) =>
      Number.isFinite(start) && Number.isFinite(end) ? [{ start, end } as TimedWord] : [],
    )
    .slice(0, MAX_WORDS);

/** Runs a project's job with a controller that can stop it. */
async function underHand<Answer>(
  hands: StopHands,
  projectId: string,
  job: (signal: AbortSignal) => Promise<Answer>,
  reasonOf: (error: unknown) => string,
): Promise<Answer | FailedAnswer> {
  const hand = new AbortController();
  hands.set(projectId, hand);
  try {
    return await job(hand.signal);
  } catch (error) {
    return failed(hand.signal.aborted ? 'cancelled' : reasonOf(error));
  } finally {
    hands.delete(projectId);
  }
}

function cancel(hands: StopHands, projectId: unknown) {
  const hand = hands.get(String(projectId));
  hand?.abort();
  return hand ? { ok: true as const } : { ok: false as const };
}

export function registerSpeakerChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: SpeakerServices,
): void {
  const { labeler, speakerLabelControllers, talkLocalControllers, hasModelRuntime } = services;

  async function checked(payload: unknown): Promise<(SpeakerAsk & { ranges: Range[] }) | FailedAnswer> {
    const { projectId, videoPath, ranges: asked } = asRecord(payload) ?? {};
    const ranges = cleanRanges(asked);
    if (!isValidId(projectId)) return failed('invalid-id');
    if (typeof videoPath !== 'string' || !videoPath) return failed('invalid-path');
    if (ranges.length === 0) return failed('invalid-range');
    const isAllowed = await services.isTimelineSourceAllowed(projectId, videoPath);
    return isAllowed ? { projectId, videoPath, ranges } : failed('invalid-path');
  }

  handle('qx:shorts:speakers:available', async () => {
    const capability = await labeler.available();
    return capability ? { ok: true, model: capability.model } : { ok: false };
  });

  handle('qx:shorts:speakers:label', async (event, payload) => {
    const ask = await checked(payload);
    if ('ok' in ask) return ask;
    const { projectId, videoPath, ranges } = ask;
    if (speakerLabelControllers.has(projectId)) return failed('busy');
    const onProgress = (progress: { done: number; count: number }) =>
      pushToAsker(event, 'qx:shorts:speakers:progress', { projectId, ...progress });
    const label = async (signal: AbortSignal) => {
      const tempDir = await services.createShortsTempDir();
      try {
        return {
          ok: true as const,
          ...(await labeler.label({ videoPath, ranges, signal, tempDir, onProgress })),
        };
      } finally {
        await services.dropRenderTempDir(tempDir);
      }
    };
    return underHand(speakerLabelControllers, projectId, label, (error) => {
      if (error instanceof LabelFailure) return error.reason;
      return errorFailCode(error) === 'space' ? 'insufficient-disk' : 'speakers-failed';
    });
  });

  handle('qx:shorts:talk:local', async (_event, payload) => {
    if (!hasModelRuntime) return failed('off');
    const ask = await checked(payload);
    if ('ok' in ask) return ask;
    const { projectId, videoPath: sourcePath, ranges } = ask;
    if (talkLocalControllers.size > 0 || services.preparingTimelineIds.has(projectId)) return failed('busy');
    if (rangesSeconds(ranges) > LOCAL_MAX_SECONDS + SLACK) return { ok: true, speakers: null };
    const split = async (signal: AbortSignal) => {
      const place = services.modelPlace();
      const model = await ensureVoicePrintModel(place, signal, services.jobBoard);
      signal.throwIfAborted();
      if (!model.ok) return failed(model.reason === 'insufficient-disk' ? model.reason : 'model');
      const job: VoiceClustersJob = {
        sourcePath,
        ranges,
        words: wordsIn(payload?.words),
        ffmpegPath: services.ffmpegPath(),
        modelPath: model.path,
      };
      try {
        return {
          ok: true as const,
          ...(await askWorkerOnce<VoiceClusterAnswer>(services.workerPath, job, { signal })),
        };
      } catch (error) {
        if ((error as Error).message === 'model-open') await forgetVoicePrintModelIfBroken(place);
        throw error;
      }
    };
    return underHand(talkLocalControllers, projectId, split, () => 'talk-local-failed');
  });

  handle('qx:shorts:speakers:cancel', (_event, payload) =>
    cancel(speakerLabelControllers, payload?.projectId),
  );
  handle('qx:shorts:talk:cancel', (_event, payload) => cancel(talkLocalControllers, payload?.projectId));
  handle('qx:shorts:talk:available', () => (hasModelRuntime ? { ok: true } : { ok: false }));
}
