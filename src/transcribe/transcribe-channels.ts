/*
 * Connects the page's transcription, dictionary and held-answer requests to the services that
 * carry them out. Payloads come from the page in any shape, so the measuring requests rebuild
 * words and windows field by field before the controller gets them. Starting, stopping by project
 * and reading held transcripts go through the jobs object, while model downloads and measurements
 * go straight to the controller. After a start or a measurement, the handlers also report speed,
 * and a start can lead to a notice and a usage count.
 */
import type { RequestFrame } from '#bridge/request-frame.ts';
import { failed } from '#shared/answer.ts';
import { modelFailCode, transcribeFailCode, withFailCode } from '#shared/fail-codes.ts';
import { looseNumber } from '#shared/numbers.ts';
import { RETIME_AHEAD_MAX_WINDOWS } from '#shared/project/captions/retime-plan.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { DictionaryStore } from './dictionary/dictionary-store.ts';
import type { TranscribeController } from './transcribe-controller.ts';
import type { TranscribeJobs } from './transcribe-jobs.ts';
import { cleanTranscribeSection } from './transcribe-section.ts';
import type { RetimeWindow, RetimeWord } from './types.ts';

/**
 * A longer list of words is cut here without a refusal, unlike the list of windows.
 */
const MAX_WORDS = 100_000;
const MAX_WORD_TEXT = 200;

const FINISHED_NOTICE = '받아쓰기가 끝났습니다. 이제 클립을 고를 수 있습니다.';

export interface TranscribeServices {
  transcribe: TranscribeController;
  dictionary: DictionaryStore;
  jobs: Pick<TranscribeJobs, 'start' | 'held' | 'cancel' | 'stopDictPass' | 'shownState'>;
  held: { put(entry: { projectId: unknown; kind: unknown; value: unknown }): Promise<HeldAnswer> };
  /**
   * Called after the store has accepted an answer, so a refused one is never marked.
   */
  markHeld(projectId: string, kind: 'recommend' | 'longform'): unknown;
  /** Ids of projects deleted since the start of the application. */
  removedProjectIds: ReadonlySet<string>;

  /**
   * Receives failed results as well as successful ones.
   */
  noteTranscribeSpeed(result: { ok: boolean }, startedAt: number): void;
  writeSpeed(stage: 'retime', fields: Record<string, unknown>): void;
  /** Returns the name of the log field that tells why an early measurement failed. */
  aheadWhyKey(reason: string): string;
  /** Notifies the user if another window is in front. */
  notifyIfAway(body: string): unknown;
  aiUsed(kind: 'transcribe'): void;
  /** Whether the project is being made in the background, without notifications. */
  autoDraftQuietFor(projectId: unknown): boolean;
}

type HeldAnswer = { ok: true } | { ok: false; reason: string };

/**
 * The fallback may have another type, so a missing language can stay undefined while a missing
 * path becomes an empty string.
 */
const textOr = <Other>(value: unknown, other: Other) => (typeof value === 'string' ? value : other);

/**
 * An item that is no record is not dropped. It becomes a word with empty text and NaN for its
 * numbers, so the words after it keep their places in the list.
 */
function cleanWords(value: unknown): RetimeWord[] {
  return listOf(value)
    .slice(0, MAX_WORDS)
    .map((item) => {
      const { index, text, start, end } = asRecord(item) ?? {};
      return {
        index: looseNumber(index),
        text: textOr(text, '').slice(0, MAX_WORD_TEXT),
        start: looseNumber(start),
        end: looseNumber(end),
      };
    });
}

/** Keeps one window more than allowed, so that too long a list is refused instead of silently shortened. */
function cleanWindows(value: unknown): RetimeWindow[] {
  return listOf(value)
    .slice(0, RETIME_AHEAD_MAX_WINDOWS + 1)
    .map((item) => {
      const { start, end } = asRecord(item) ?? {};
      return { start: looseNumber(start), end: looseNumber(end) };
    });
}

export function registerTranscribeChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: TranscribeServices,
): void {
  // writeSpeed is called without its object from here on, so its implementation must not depend on
  // "this".
  const { transcribe, dictionary, jobs, held, writeSpeed } = services;

  handle('qx:shorts:transcribe:get-state', async () => jobs.shownState(await transcribe.getState()));
  handle('qx:shorts:transcribe:download-model', async () =>
    withFailCode(await transcribe.downloadModel(), modelFailCode),
  );
  handle('qx:shorts:transcribe:cancel-download', () => transcribe.cancelDownload());
  handle('qx:shorts:transcribe:delete-model', () => transcribe.deleteModel());

  handle('qx:shorts:transcribe:start', async (_event, payload) => {
    const { result, first, startedAt } = await jobs.start(payload);
    // Equal requests share one job and get the same result. Without this check, one job would be
    // logged, announced and counted once for each request that joined it.
    if (first) {
      services.noteTranscribeSpeed(result, startedAt);
      if (result.ok) {
        // A background draft suppresses the notice alone; its use is still counted below.
        if (!services.autoDraftQuietFor(payload?.projectId)) services.notifyIfAway(FINISHED_NOTICE);
        services.aiUsed('transcribe');
      }
    }
    // A code that the answer already has wins over one derived from its reason and detail. For
    // example, 'audio-failed' with "No space left on device" gets 'space'.
    return withFailCode(result, (answer) => (answer.ok ? null : (answer.code ?? transcribeFailCode(answer))));
  });

  handle('qx:shorts:transcribe:get-held', (_event, payload) => jobs.held(payload));

  // With a project id, the request stops that project's dictionary pass or else its job. Without
  // one it goes to the controller, where 'retime' limits the stop to measurements and anything
  // else stops without that limit.
  handle('qx:shorts:transcribe:cancel', (_event, payload) => {
    const { projectId, only } = payload ?? {};
    if (typeof projectId === 'string') {
      return only === 'dict' ? jobs.stopDictPass(projectId) : jobs.cancel(projectId);
    }
    return only === 'retime' ? transcribe.cancel({ only }) : transcribe.cancel();
  });

  handle('qx:shorts:transcribe:retime', async (_event, payload) => {
    const startedAt = Date.now();
    const words = cleanWords(payload?.words);
    const answer = await transcribe.retime({
      videoPath: textOr(payload?.videoPath, ''),
      words,
      language: textOr(payload?.language, undefined),
      section: cleanTranscribeSection(payload?.section, payload?.durationSeconds),
    });
    // A failed answer has none of these counts. The empty record makes them undefined, so one call
    // can log both outcomes.
    const { repaired, windows, chunks, cachedChunks } = answer.ok
      ? answer
      : ({} as Record<string, undefined>);
    writeSpeed('retime', {
      ok: answer.ok,
      ms: Date.now() - startedAt,
      words: words.length,
      repaired,
      windows,
      chunks,
      cachedChunks,
    });
    return answer;
  });

  handle('qx:shorts:transcribe:retime-ahead', async (_event, payload) => {
    const startedAt = Date.now();
    const words = cleanWords(payload?.words);
    const windows = cleanWindows(payload?.windows);
    const answer = await transcribe.retimeAhead({
      videoPath: textOr(payload?.videoPath, ''),
      words,
      windows,
      language: textOr(payload?.language, undefined),
    });
    // The number of windows is the one after cleaning: if the page sends 40 and the limit is 32,
    // the log shows 33. A failure adds a field named after its reason, and the counts that help to
    // explain it.
    writeSpeed('retime', {
      ahead: true,
      ok: answer.ok,
      ms: Date.now() - startedAt,
      words: words.length,
      windows: windows.length,
      ...(!answer.ok && {
        [services.aheadWhyKey(answer.reason)]: true,
        matched: answer.matched,
        total: answer.total,
        loopWords: answer.loopWords,
      }),
    });
    return answer;
  });

  handle('qx:shorts:dictionary:list', () => dictionary.list());
  handle('qx:shorts:dictionary:add', (_event, entry) => dictionary.add(entry));
  handle('qx:shorts:dictionary:remove', (_event, payload) => dictionary.remove(payload?.from));

  // The core stores waiting transcripts itself. This request stores answers that only the page receives.
  handle('qx:shorts:held:put', async (_event, payload) => {
    const { projectId, kind, value } = payload ?? {};
    // This comes before anything is stored, so the page cannot put a transcript here.
    if (kind !== 'recommend' && kind !== 'longform') return failed('invalid');
    const id = textOr(projectId, '');
    // An answer can arrive after its project was deleted. Storing it would leave data for a
    // project that no longer exists.
    if (services.removedProjectIds.has(id)) return failed('removed');
    const answer = await held.put({ projectId: id, kind, value });
    if (answer.ok) services.markHeld(id, kind);
    return answer;
  });
}
