/*
 * Transcribes a source again and gives the words of an existing transcript the times measured in
 * that sound. `retime` takes the lock, `run` refuses what can't be timed and moves the words onto
 * the section's clock, and `hearAll` extracts the sound, hears it in chunks or in one piece and
 * matches the words against it. The current pass is kept in `running`, so that other requests can
 * queue in its `waiting` list and be served between the steps. Expected failures come back as
 * answers with a reason, while unexpected matching errors reject.
 */
import { join } from 'node:path';
import { isSourceFileOrGone } from '#media/source-path.ts';
import { failed } from '#shared/answer.ts';
import { cancelledError, stepFailed } from '../cancelled-error.ts';
import { shiftWords } from '../transcribe-section.ts';
import type { RetimeAnswer, RetimeWindow, RetimeWord, TranscribeSection } from '../types.ts';
import { chunkPlan, dropChunks, pruneChunks } from '../words/retime-chunks.ts';
import { retimeWithRepair } from '../words/word-timing.ts';
import { type ControllerContext, wavSeconds } from './context.ts';
import { extractSound } from './extract-sound.ts';
import { type AheadPlace, serveAhead } from './hear-ahead.ts';
import { type ChunkRecords, type ChunkReport, hearInChunks } from './hear-in-chunks.ts';
import { hearWindow } from './hear-window.ts';
import { createLongHearing, type RestartHold } from './long-hearing.ts';
import {
  cleanRetimeWords,
  isSameSpeech,
  type RetimePass,
  retimeSteps,
  retimeWhisper,
} from './retime-pass.ts';
import { normalizeLanguage } from './start-rules.ts';

interface RetimeOptions {
  renderActive?: () => boolean;
  restartHold: RestartHold;
  /** Infinity means that every source is transcribed in one piece. */
  chunkSeconds: number;
  records?: ChunkRecords;
  onChunk?: (report: ChunkReport) => void;
}

interface RetimeRequest {
  videoPath: string;
  words: readonly RetimeWord[];
  language?: string;
  section: TranscribeSection | null;
}

/** Measures the times of all words in a transcript by transcribing its source again. */
export function createRetime(context: ControllerContext, options: RetimeOptions) {
  const { lock, model, ffmpegPath, setJob } = context;
  const { renderActive, restartHold, chunkSeconds, records, onChunk } = options;
  // Null except while `retime` holds the lock for a pass.
  let running: RetimePass | null = null;

  const hearAll = async (
    { videoPath, words, language, section }: RetimeRequest & { language: string },
    pass: RetimePass,
    signal: AbortSignal,
    tempDir: string,
  ): Promise<RetimeAnswer> => {
    if (signal.aborted) return failed('cancelled');
    const show = (progress: number) => setJob({ phase: 'aligning', progress, videoPath });
    show(0);
    let wavPath: string;
    try {
      wavPath = await extractSound(ffmpegPath, { videoPath, section, tempDir, signal });
    } catch (error) {
      return stepFailed('audio-failed', error, signal);
    }

    const whisper = retimeWhisper(context, language, signal);
    // The counter covers the whole run, so requests served early get the names ahead-1, ahead-2
    // and so on, and don't share a name within the temporary folder.
    let names = 0;
    const nextName = () => `ahead-${++names}`;
    const place: AheadPlace = { whisper, input: wavPath, tempDir, videoPath, nextName };
    const serveWaiting = () => serveAhead(context, pass, place);
    const hearLong = createLongHearing(context, { pass, whisper, serveWaiting, renderActive, restartHold });
    const seconds = await wavSeconds(wavPath);

    // An unknown length is planned as 0 seconds. An empty plan means that the sound is heard in
    // one piece below.
    const plan = chunkPlan(seconds ?? 0, chunkSeconds);
    const chunked =
      plan.length > 0
        ? await hearInChunks(context, {
            plan,
            chunkSeconds,
            whisper,
            videoPath,
            section,
            wavPath,
            tempDir,
            records,
            hearLong,
            onProgress: show,
            onChunk,
          })
        : null;
    // Only failures have a `reason`, so this key tells them apart from measured results, here and
    // for `timed` below.
    if (chunked && 'reason' in chunked) return chunked;
    const timed =
      chunked?.timed ??
      (await hearLong({ wavPath, outBase: join(tempDir, 'timing'), seconds, onProgress: show }));
    if ('reason' in timed) return timed;

    let repairs = 0;
    // Hears one window of the sound again for the repair. It returns null when that fails, and
    // throws only when the run is cancelled or when serving the waiting requests throws.
    const rerun = async (window: RetimeWindow) => {
      const served = !signal.aborted && (await serveWaiting());
      if (signal.aborted) throw cancelledError();
      // The repair stage is shown for the first repair, and again whenever early requests were
      // served just before. A second repair with nothing served leaves the display alone.
      if (served || repairs === 0) setJob({ phase: 'aligning', stage: 'repair', progress: 100, videoPath });
      repairs += 1;
      const request = { whisper, input: wavPath, tempDir, ...window, name: `repair-${repairs}` };
      // The catch also swallows the error of a cancelled run, so the signal must be checked again
      // right after it.
      const heard = await hearWindow(context, request).catch(() => null);
      if (signal.aborted) throw cancelledError();
      return heard;
    };
    try {
      const steps = retimeSteps(context, { seconds, signal });
      const result = await retimeWithRepair({ words, timed, rerun }, steps);
      // The chunks go as soon as the matching has finished, even if the speech then turns out to
      // be different. If the matching throws or is cancelled, this line isn't reached and they
      // stay.
      if (chunked?.folder) await dropChunks(chunked.folder);
      const { matched, total } = result;
      if (!isSameSpeech(result)) return { ...failed('mismatch'), matched, total };
      const { chunks, cachedChunks } = chunked ?? {};
      return { ok: true, ...result, ...(chunked && { chunks, cachedChunks }) };
    } catch (error) {
      // `rerun` reports a cancellation by throwing, and here it becomes an ordinary answer.
      if (signal.aborted) return failed('cancelled');
      throw error;
    }
  };

  const run = async (
    request: RetimeRequest & { language: string },
    pass: RetimePass,
    signal: AbortSignal,
  ): Promise<RetimeAnswer> => {
    await model.refresh();
    if (signal.aborted) return failed('cancelled');
    if (!model.ready()) return failed('model-not-ready');
    if (!(await isSourceFileOrGone(request.videoPath))) return failed('no-source');
    // The extracted sound of a section starts at 0, but the words carry times of the whole source.
    // With a section from 30, a word at 42 is matched at 12, and the last line of this method
    // moves it back to 42.
    const words = shiftWords(cleanRetimeWords(request.words), -pass.offset);
    if (words.length === 0) return failed('no-words');
    if (records) await pruneChunks(records.dir);
    const answer = await context.inWorkFolder(async (tempDir) => {
      try {
        return await hearAll({ ...request, words }, pass, signal, tempDir);
      } finally {
        // Clears the display on every way out of `hearAll`, including its early returns.
        setJob(null);
      }
    });
    return answer.ok ? { ...answer, words: shiftWords(answer.words, pass.offset) } : answer;
  };

  return {
    /** Returns the running pass, for requests that need a part of it early. */
    runningPass: () => running,

    async retime(request: RetimeRequest): Promise<RetimeAnswer> {
      const { videoPath, section } = request;
      const language = normalizeLanguage(request.language) ?? context.defaultLanguage;
      await lock.yieldDict();
      // Nothing is awaited between this check and `lock.hold`, so no other work can take the lock
      // in between.
      if (lock.holder()) return failed('busy');
      const pass: RetimePass = { videoPath, offset: section?.from ?? 0, waiting: [], longRun: null };
      running = pass;
      return lock.hold({ kind: 'retime' }, async (signal) => {
        try {
          return await run({ ...request, language }, pass, signal);
        } finally {
          // The pass is withdrawn before its leftover requests are answered, so `runningPass` no
          // longer offers it. Without these answers, whoever queued in `waiting` would get no
          // reply from this pass.
          running = null;
          for (const { answer } of pass.waiting) answer(failed(signal.aborted ? 'cancelled' : 'busy'));
        }
      });
    },
  };
}
