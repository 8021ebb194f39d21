import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { StartRequest } from './controller/start.ts';
import { cleanTitle } from './controller/start-rules.ts';
import { createDictPasses, type DictPassHooks, type RunDictPass } from './dictionary/dict-passes.ts';
import { cleanTranscribeSection, sameSection } from './transcribe-section.ts';
import type { TranscribeDone, TranscribeResult, TranscribeSection, TranscribeState } from './types.ts';

const MAX_ENTRIES = 5000;
const MAX_DURATION_SECONDS = 7 * 24 * 60 * 60;
const MAX_DETAIL = 200;

/** What a page asks for, as it arrives. */
type StartPayload = Readonly<Record<string, unknown>> | null | undefined;

interface TranscribeRequest {
  /** Null for work outside any project: nobody joins it and nothing of it is kept. */
  projectId: string | null;
  videoPath: string;
  prompt: string;
  title: string;
  language?: string;
  provider?: 'whisper';
  /** Dictionary entries, kept beside the transcript for the page. */
  entries: unknown[];
  durationSeconds: number | null;
  section: TranscribeSection | null;
  dictPass: boolean;
}

/** What waits on the disk until the page takes it. */
interface HeldTranscript {
  transcript: Transcript;
  entries: unknown[];
  /** Absent for the whole source. */
  section?: TranscribeSection;
  /** The fingerprint of the video that was heard. */
  source?: string;
}

/** Fingerprints that nobody knows count as the same. */
const isSameSource = (one?: string, other?: string) => !one || !other || one === other;

const HELD = 'transcript';

interface HeldKey {
  projectId: string;
  kind: typeof HELD;
}

interface HeldTranscripts {
  read(key: HeldKey): Promise<unknown>;
  put(entry: HeldKey & { value: unknown }): Promise<{ ok: boolean }>;
  /** Changes what is held while nobody can take it; what was taken stays gone. */
  change(key: HeldKey, change: (value: unknown) => unknown): Promise<unknown>;
}

export interface TranscribeJobsOptions extends DictPassHooks {
  transcribe: { start(request: StartRequest): Promise<TranscribeResult>; dictPass: RunDictPass };
  board: {
    begin(start: {
      kind: 'transcribe';
      projectId: string | null;
      waiting: boolean;
      durationSeconds: number | null;
    }): string;
    progress(
      id: string,
      progress: { started?: boolean; percent?: number; phase?: string; runAt?: number; provider?: string },
    ): unknown;
    end(id: string, end: { ok: boolean; reason?: string }): unknown;
  };
  held: HeldTranscripts;
  /** One transcription at a time reaches the controller, in the order they were asked for. */
  turn: { run<Result>(job: () => Promise<Result>, signal: AbortSignal): Promise<Result>; idle(): boolean };
  /** Tells a source from any other that takes its place. */
  fingerprintOf: (videoPath: string) => Promise<string>;
  /** An edition's last touch. */
  polish: (transcript: Transcript) => { transcript?: Transcript };
  now?: () => number;
}

interface JobEntry {
  request: TranscribeRequest;
  /** The fingerprint of its video; undefined where nobody can tell, as for a file that is gone. */
  source?: string;
  hand: AbortController;
  result: Promise<TranscribeResult>;
  /** When the controller took it. */
  begunAt: number | null;
  fromHeld: boolean;
}

export interface StartedJob {
  result: TranscribeResult;
  /** This call's own job; false when it joined another or was answered from the disk. */
  first: boolean;
  /** Without the time spent waiting. */
  startedAt: number;
}

export type TranscribeJobs = ReturnType<typeof createTranscribeJobs>;

/**
 * Transcriptions by project. They run to their end even when the page leaves the project; the transcript then
 * waits on the disk until it comes back.
 */
export function createTranscribeJobs(options: TranscribeJobsOptions) {
  const { transcribe, board, held, turn, fingerprintOf, polish, now = Date.now } = options;
  const entries = new Map<string, JobEntry>();
  /** The rows whose job the controller has taken: only they follow its progress. */
  const takenRows = new Set<string>();
  let adopted: { audioPath: string; videoPath: string } | null = null;

  const cleanRequest = (payload: StartPayload): TranscribeRequest => {
    const { projectId, videoPath, prompt, title, language, provider, durationSeconds, section, dictPass } =
      payload ?? {};
    const text = (value: unknown) => (typeof value === 'string' ? value : '');
    const duration = Number.isFinite(durationSeconds) ? (durationSeconds as number) : 0;
    return {
      projectId: isValidId(projectId) ? projectId : null,
      videoPath: text(videoPath),
      prompt: text(prompt),
      title: cleanTitle(title),
      ...(typeof language === 'string' && { language }),
      ...(provider === 'whisper' && { provider }),
      entries: (Array.isArray(payload?.entries) ? payload.entries : [])
        .filter((entry) => typeof entry === 'object' && entry !== null)
        .slice(0, MAX_ENTRIES),
      durationSeconds: duration > 0 ? Math.min(duration, MAX_DURATION_SECONDS) : null,
      section: cleanTranscribeSection(section, durationSeconds),
      dictPass: dictPass !== false,
    };
  };

  const polished = (transcript: Transcript): Transcript => {
    try {
      return polish(transcript).transcript ?? transcript;
    } catch {
      return transcript;
    }
  };

  const heldFor = (value: unknown, section: TranscribeSection | null): HeldTranscript | null => {
    const record = asRecord(value) as HeldTranscript | null;
    return record && asRecord(record.transcript) && sameSection(record.section, section) ? record : null;
  };

  const dictPasses = createDictPasses({
    ...options,
    now,
    run: transcribe.dictPass,
    polished,
    async updateHeld(projectId, section, transcript) {
      await held.change({ projectId, kind: HELD }, (value) => {
        const record = heldFor(value, section);
        return record ? { ...record, transcript } : undefined;
      });
    },
  });

  /** Answers whether the page can find the transcript when it comes back. */
  const hold = async (
    projectId: string,
    { transcript }: TranscribeDone,
    { request, source }: JobEntry,
  ): Promise<boolean> => {
    const value: HeldTranscript = {
      transcript,
      entries: request.entries,
      ...(request.section && { section: request.section }),
      ...(source && { source }),
    };
    const { ok } = await held.put({ projectId, kind: HELD, value }).catch(() => ({ ok: false }));
    return ok;
  };

  const callController = async (entry: JobEntry, row: string, polite: boolean): Promise<TranscribeResult> => {
    const { videoPath, prompt, title, language, provider, section } = entry.request;
    const { signal } = entry.hand;
    const request: StartRequest = {
      videoPath,
      prompt,
      title,
      language,
      provider,
      section,
      polite,
      signal,
      onBegin() {
        entry.begunAt ??= now();
        takenRows.add(row);
        board.progress(row, { started: true });
      },
    };
    try {
      return await turn.run(() => transcribe.start(request), signal);
    } catch (error) {
      const { code, message } = error as { code?: unknown; message?: unknown };
      if (signal.aborted || code === 'aborted') return failed('cancelled');
      return { ...failed('transcribe-failed'), detail: String(message ?? error).slice(0, MAX_DETAIL) };
    } finally {
      takenRows.delete(row);
    }
  };

  const run = async (entry: JobEntry): Promise<TranscribeResult> => {
    const { request, hand } = entry;
    const { projectId, section, durationSeconds } = request;
    const waiting = !turn.idle();
    const row = board.begin({
      kind: 'transcribe',
      projectId,
      waiting,
      durationSeconds: section ? section.to - section.from : durationSeconds,
    });
    const answer = await callController(entry, row, waiting);
    if (!answer.ok) {
      board.end(row, { ok: false, reason: answer.reason });
      return answer;
    }
    const { dictBase, ...result } = { ...answer, transcript: polished(answer.transcript) };
    // Where nothing was heard there is nothing to keep: it would answer the next try, in another language, too.
    if (!projectId || hand.signal.aborted || result.transcript.words.length === 0) {
      board.end(row, { ok: true });
      return result;
    }
    // Held before the row ends: a page that sees the end looks for the transcript at once.
    const isHeld = await hold(projectId, result, entry);
    board.end(row, isHeld ? { ok: true } : { ok: false, reason: 'held-failed' });
    if (dictBase && isHeld && request.dictPass && !hand.signal.aborted) {
      dictPasses.launch(projectId, { ...request, language: dictBase.language }, dictBase.transcript);
    }
    return result;
  };

  /** Answers without hearing anything, where that is possible. */
  const answerAtOnce = async (entry: JobEntry, replaces: boolean): Promise<TranscribeResult | null> => {
    const { request, hand } = entry;
    const { projectId, videoPath } = request;
    if (projectId) entry.source = await fingerprintOf(videoPath).catch(() => undefined);
    if (projectId && !replaces) {
      const value = await held.read({ projectId, kind: HELD }).catch(() => null);
      const waiting = heldFor(value, request.section);
      // The words of another video would stand under this one.
      if (waiting && isSameSource(waiting.source, entry.source)) {
        entry.fromHeld = true;
        return { ok: true, transcript: waiting.transcript };
      }
      if (hand.signal.aborted) return failed('cancelled');
    }
    // It would lay the words of the old transcript over the new one.
    if (projectId) dictPasses.stop(projectId);
    return null;
  };

  /** The disk answers one job sooner than another: they still take their turns as they were asked for. */
  let lastBegun: Promise<unknown> = Promise.resolve();
  const answerOrRun = (entry: JobEntry, replaces: boolean): Promise<TranscribeResult> => {
    const answered = answerAtOnce(entry, replaces);
    const mayBegin = lastBegun.then(() => answered);
    const result = mayBegin.then((answer) => answer ?? run(entry));
    lastBegun = mayBegin.catch(() => {});
    return result;
  };

  /** A job that was told to stop is of no use to a new request, even while it winds down. */
  const canJoin = ({ request, hand }: JobEntry, other: TranscribeRequest) =>
    !hand.signal.aborted &&
    request.videoPath === other.videoPath &&
    request.language === other.language &&
    request.provider === other.provider &&
    sameSection(request.section, other.section);

  return {
    async start(payload: StartPayload): Promise<StartedJob> {
      const calledAt = now();
      const request = cleanRequest(payload);
      const { projectId } = request;
      const other = projectId ? entries.get(projectId) : undefined;
      if (other && canJoin(other, request)) {
        return { result: await other.result, first: false, startedAt: calledAt };
      }
      other?.hand.abort();

      const entry: JobEntry = {
        request,
        hand: new AbortController(),
        // Begins when the entry stands, so that an identical request finds it and joins.
        result: Promise.resolve().then(() => answerOrRun(entry, other !== undefined)),
        begunAt: null,
        fromHeld: false,
      };
      if (projectId) entries.set(projectId, entry);
      try {
        const result = await entry.result;
        return { result, first: !entry.fromHeld, startedAt: entry.begunAt ?? calledAt };
      } finally {
        if (projectId && entries.get(projectId) === entry) entries.delete(projectId);
      }
    },

    /**
     * A project's job began on the sound of a download, and now its video is there. The job, or the transcript that it
     * left, becomes that video's: the project's own start then joins it or is answered from the disk.
     */
    async adopt(
      projectId: string,
      audioPath: string,
      { videoPath, durationSeconds }: { videoPath: string; durationSeconds?: number | null },
    ): Promise<void> {
      const source = await fingerprintOf(videoPath).catch(() => undefined);
      // The video may be a little shorter than its site said.
      const fitted = (section: unknown) => cleanTranscribeSection(section, durationSeconds);
      adopted = { audioPath, videoPath };
      const entry = entries.get(projectId);
      if (entry?.request.videoPath === audioPath) {
        entry.source = source;
        entry.request.videoPath = videoPath;
        entry.request.section = fitted(entry.request.section);
      }
      const renamed = (value: unknown) => {
        const record = asRecord(value);
        return record ? { ...record, source, section: fitted(record.section) ?? undefined } : undefined;
      };
      await held.change({ projectId, kind: HELD }, renamed).catch(() => {});
    },

    /** A project knows its job by its video, and never learns of the sound that came before it. */
    shownState: (state: TranscribeState): TranscribeState =>
      adopted && state.job?.videoPath === adopted.audioPath
        ? { ...state, job: { ...state.job, videoPath: adopted.videoPath } }
        : state,

    /** Stops all work for a project. Answers whether there was any. */
    cancel(projectId: unknown): boolean {
      if (!isValidId(projectId)) return false;
      const passStopped = dictPasses.stop(projectId);
      const entry = entries.get(projectId);
      entry?.hand.abort();
      return entry !== undefined || passStopped;
    },

    stopDictPass: (projectId: unknown): boolean => isValidId(projectId) && dictPasses.stop(projectId),

    /** For the end of the application: whoever waits would begin as soon as the running job has ended. */
    stopAll(): void {
      dictPasses.stopAll();
      for (const { hand } of entries.values()) hand.abort();
    },

    /** Copies the controller's progress into the rows of the jobs that it has taken. */
    onControllerState({ job }: Pick<TranscribeState, 'job'>): void {
      // Alignment of words that were heard before has no row.
      if (!job || job.phase === 'aligning') return;
      const { progress: percent, phase, startedAt: runAt, provider = 'local' } = job;
      for (const row of takenRows) board.progress(row, { percent, phase, runAt, provider });
    },
  };
}
