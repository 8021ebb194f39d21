/*
 * Turns a request into a second hearing whose terms are merged into the transcript in `base`. The
 * returned function first refuses requests without a video or usable terms, then polls until the
 * lock is free and no render is active. Holding the lock, it checks the model and calls `hear` in
 * a work folder, which extracts the sound, runs whisper and passes its JSON file to a word job.
 * Expected failures come back as answers with a reason, where "busy" stands for a render or a wait
 * that took too long.
 */
import { join } from 'node:path';
import { failed } from '#shared/answer.ts';
import type { DictPassAnswer, DictPassRequest, RunDictPass } from '../dictionary/dict-passes.ts';
import { graftTerms } from '../dictionary/whisper-dict-graft.ts';
import { pause } from '../pause.ts';
import { WHISPER_MAX_CONTEXT } from '../whisper/whisper-refill.ts';
import { runWhisper } from '../whisper/whisper-runner.ts';
import type { ControllerContext } from './context.ts';
import { extractSound } from './extract-sound.ts';
import { normalizeLanguage } from './start-rules.ts';

/** How often a dictionary pass checks whether it may start, and how long it keeps waiting. */
export interface DictHold {
  /**
   * Also the interval at which a running pass looks for a render that has started.
   */
  pollMs: number;
  maxMs: number;
}

export const DICT_HOLD: DictHold = { pollMs: 2000, maxMs: 30 * 60_000 };

interface DictPassOptions {
  renderActive?: () => boolean;
  dictHold: DictHold;
}

/**
 * Transcribes a source again with the dictionary as whisper's prompt, and copies the dictionary words into the first
 * transcript. The pass waits for all other transcriptions and renders.
 */
export function createDictPass(
  context: ControllerContext,
  { renderActive = () => false, dictHold: { pollMs, maxMs } }: DictPassOptions,
): RunDictPass {
  const { lock, model, ffmpegPath } = context;

  const hear = async (
    { videoPath, prompt, section, base, onProgress }: DictPassRequest,
    language: string,
    signal: AbortSignal,
    tempDir: string,
  ): Promise<DictPassAnswer> => {
    let wavPath: string;
    try {
      wavPath = await extractSound(ffmpegPath, { videoPath, section, tempDir, signal });
    } catch {
      return failed(signal.aborted ? 'cancelled' : 'audio-failed');
    }
    // A render may have started during the extraction, and the timer below first looks only after
    // pollMs.
    if (renderActive()) return failed('busy');

    // Kept apart from `signal`, so that a stop because of a render can be told from a cancelled
    // run afterwards.
    const aside = new AbortController();
    const watch = setInterval(() => renderActive() && aside.abort(), pollMs);
    const heard = await runWhisper({
      ...context.whisperCommand(language, AbortSignal.any([signal, aside.signal])),
      wavPath,
      outBase: join(tempDir, 'dict'),
      prompt,
      onProgress,
      dtw: true,
      maxContext: WHISPER_MAX_CONTEXT,
      carryPrompt: true,
      waitExit: true,
    }).finally(() => clearInterval(watch));
    // Both stops can also make `heard` fail, so they are tested before `heard.ok`. If both
    // happened, the answer is "busy".
    if (aside.signal.aborted) return failed('busy');
    if (signal.aborted) return failed('cancelled');
    if (!heard.ok) return failed('transcribe-failed');

    try {
      const grafted = await context.wordJob(
        'graftHearing',
        { base, path: heard.jsonPath, offset: section?.from ?? 0, prompt },
        // Comparing two texts can take long even for short ones, so it always runs in a worker process.
        { seconds: undefined, signal },
      );
      if (signal.aborted) return failed('cancelled');
      return grafted ? { ok: true, ...grafted } : failed('no-dtw');
    } catch {
      return failed(signal.aborted ? 'cancelled' : 'parse-failed');
    }
  };

  return async (request) => {
    const { videoPath, prompt, signal: outer } = request;
    if (!videoPath) return failed('no-source');
    if (graftTerms(prompt).length === 0) return failed('no-dict');
    const language = normalizeLanguage(request.language) ?? context.defaultLanguage;

    const until = Date.now() + maxMs;
    while (lock.holder() || renderActive()) {
      if (outer.aborted) return failed('cancelled');
      if (Date.now() >= until) return failed('busy');
      await pause(pollMs, outer);
    }
    if (outer.aborted) return failed('cancelled');
    // There is no await between the last look at the lock and this call, so no other task can run
    // in between.
    return lock.hold<DictPassAnswer>({ kind: 'dict', path: videoPath, outer }, async (signal) => {
      await model.refresh();
      if (signal.aborted) return failed('cancelled');
      if (!model.ready()) return failed('model-not-ready');
      return context.inWorkFolder((tempDir) => hear(request, language, signal, tempDir));
    });
  };
}
