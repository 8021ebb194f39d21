import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { asRecord, listOf, textOf } from '#shared/record.ts';
import type { StartRequest } from './controller/start.ts';
import { cleanTitle } from './controller/start-rules.ts';
import { createDictPasses, type DictPassHooks, type RunDictPass } from './dictionary/dict-passes.ts';
import { cleanTranscribeSection, sameSection } from './transcribe-section.ts';
import type { TranscribeDone, TranscribeResult, TranscribeSection, TranscribeState } from './types.ts';

const MAX_ENTRIES = 5000;
const MAX_DURATION_SECONDS = 7 * 24 * 60 * 60;
const MAX_DETAIL = 200;

/** The page's request, unchecked. */
type StartPayload = Readonly<Record<string, unknown>> | null | undefined;

interface TranscribeRequest {
  /** Null for work outside of projects. Other requests can't join it, and its result isn't stored. */
  projectId: string | null;
  videoPath: string;
  prompt: string;
  title: string;
  language?: string;
  provider?: 'whisper';
  /** Dictionary entries, stored with the transcript for the page. */
  entries: unknown[];
  durationSeconds: number | null;
  section: TranscribeSection | null;
  dictPass: boolean;
}

/** A transcript that waits on the disk until the page takes it. */
interface HeldTranscript {
  transcript: Transcript;
  entries: unknown[];
  /** Absent when the whole source was transcribed. */
  section?: TranscribeSection;
  /** Fingerprint of the transcribed video. */
  source?: string;
}

/** Compares fingerprints of videos. An unknown one counts as matching. */
const isSameSource = (one?: string, other?: string) => !one || !other || one === other;

const HELD = 'transcript';

interface HeldKey {
  projectId: string;
  kind: typeof HELD;
}

interface HeldTranscripts {
  read(key: HeldKey): Promise<unknown>;
  put(entry: HeldKey & { value: unknown }): Promise<{ ok: boolean }>;
  /** Changes a stored value without letting the page take it meanwhile. A value that was taken stays removed. */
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
  /** Passes one transcription at a time to the controller, in the order of the requests. */
  turn: { run<Result>(job: () => Promise<Result>, signal: AbortSignal): Promise<Result>; idle(): boolean };
  /** Returns a fingerprint that changes when another file takes the source's place. */
  fingerprintOf: (videoPath: string) => Promise<string>;
  /** Lets the edition correct the finished transcript. */
  polish: (transcript: Transcript) => { transcript?: Transcript };
  now?: () => number;
}

interface JobEntry {
  request: TranscribeRequest;
  /** Fingerprint of the video. Undefined when it can't be determined, for example for a deleted file. */
  source?: string;
  hand: AbortController;
  result: Promise<TranscribeResult>;
  /** Time at which the controller started the job. */
  begunAt: number | null;
  fromHeld: boolean;
}

export interface StartedJob {
  result: TranscribeResult;
  /** False when this call joined another job or was answered from the disk. */
  first: boolean;
  /** Time at which the work began, after any waiting. */
  startedAt: number;
}

export type TranscribeJobs = ReturnType<typeof createTranscribeJobs>;

function cleanRequest(payload: StartPayload): TranscribeRequest {
  const { projectId, videoPath, prompt, title, language, provider, durationSeconds, section, dictPass } =
    payload ?? {};
  const duration = Number.isFinite(durationSeconds) ? (durationSeconds as number) : 0;
  return {
    projectId: isValidId(projectId) ? projectId : null,
    videoPath: textOf(videoPath),
    prompt: textOf(prompt),
    title: cleanTitle(title),
    ...(typeof language === 'string' && { language }),
    ...(provider === 'whisper' && { provider }),
    entries: listOf(payload?.entries)
      .filter((entry) => typeof entry === 'object' && entry !== null)
      .slice(0, MAX_ENTRIES),
    durationSeconds: duration > 0 ? Math.min(duration, MAX_DURATION_SECONDS) : null,
    section: cleanTranscribeSection(section, durationSeconds),
    dictPass: dictPass !== false,
  };
}

/** Returns a stored transcript if it is one of this section. */
function heldFor(value: unknown, section: TranscribeSection | null): HeldTranscript | null {
  const record = asRecord(value) as HeldTranscript | null;
  return record && asRecord(record.transcript) && sameSection(record.section, section) ? record : null;
}

/**
 * Runs transcriptions for projects. They continue when the page leaves the project, and the transcript then waits on
 * the disk until the page comes back.
 */
export function createTranscribeJobs(options: TranscribeJobsOptions) {
  const { transcribe, board, held, turn, fingerprintOf, polish, now = Date.now } = options;
  const entries = new Map<string, JobEntry>();
  /** Jobs that the controller has started. Only they show its progress. */
  const takenRows = new Set<string>();
  let adopted: { audioPath: string; videoPath: string } | null = null;

  const polished = (transcript: Transcript): Transcript => {
    try {
      return polish(transcript).transcript ?? transcript;
    } catch {
      return transcript;
    }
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

  /** Returns whether the transcript was stored for the page's return. */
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
    // An empty transcript isn't stored, because it would also be returned for the next attempt in another language.
    if (!projectId || hand.signal.aborted || result.transcript.words.length === 0) {
      board.end(row, { ok: true });
      return result;
    }
    // The transcript is stored before the job is reported as finished, because the page then looks for it at once.
    const isHeld = await hold(projectId, result, entry);
    board.end(row, isHeld ? { ok: true } : { ok: false, reason: 'held-failed' });
    if (dictBase && isHeld && request.dictPass && !hand.signal.aborted) {
      dictPasses.launch(projectId, { ...request, language: dictBase.language }, dictBase.transcript);
    }
    return result;
  };

  const fingerprintIfReadable = (videoPath: string) => fingerprintOf(videoPath).catch(() => undefined);

  /** Returns the stored transcript of a project, unless it is that of another video or another section. */
  const readHeld = async (
    projectId: string,
    { section, source }: Pick<TranscribeRequest, 'section'> & Pick<JobEntry, 'source'>,
  ): Promise<Transcript | null> => {
    const value = await held.read({ projectId, kind: HELD }).catch(() => null);
    const waiting = heldFor(value, section);
    return waiting && isSameSource(waiting.source, source) ? waiting.transcript : null;
  };

  /** Returns a stored transcript if there is one. */
  const answerAtOnce = async (entry: JobEntry, replaces: boolean): Promise<TranscribeResult | null> => {
    const { request, hand } = entry;
    const { projectId, videoPath, section } = request;
    if (projectId) entry.source = await fingerprintIfReadable(videoPath);
    if (projectId && !replaces) {
      const transcript = await readHeld(projectId, { section, source: entry.source });
      if (transcript) {
        entry.fromHeld = true;
        return { ok: true, transcript };
      }
      if (hand.signal.aborted) return failed('cancelled');
    }
    // An old dictionary pass would overwrite the new transcript with the old words.
    if (projectId) dictPasses.stop(projectId);
    return null;
  };

  /** Jobs start in the order of their requests, even when one finishes reading the disk sooner. */
  let lastBegun: Promise<unknown> = Promise.resolve();
  const answerOrRun = (entry: JobEntry, replaces: boolean): Promise<TranscribeResult> => {
    const answered = answerAtOnce(entry, replaces);
    const mayBegin = lastBegun.then(() => answered);
    const result = mayBegin.then((answer) => answer ?? run(entry));
    lastBegun = mayBegin.catch(() => {});
    return result;
  };

  /** A job that was told to stop can't be joined, even while it is still ending. */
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
        // Starts only after the entry is stored, so that an identical request finds it and joins.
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

    /** Returns the transcript that waits for a project. Other than `start`, this never transcribes anything. */
    async held(payload: StartPayload): Promise<Transcript | null> {
      const { projectId, videoPath, section } = cleanRequest(payload);
      if (!projectId) return null;
      return readHeld(projectId, { section, source: await fingerprintIfReadable(videoPath) });
    },

    /**
     * Assigns a job that began with a download's sound to the finished video. The project's own request then joins the
     * job or gets its stored transcript.
     */
    async adopt(
      projectId: string,
      audioPath: string,
      { videoPath, durationSeconds }: { videoPath: string; durationSeconds?: number | null },
    ): Promise<void> {
      const source = await fingerprintIfReadable(videoPath);
      // The video may be slightly shorter than its website stated.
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

    /** The page knows a job by its video, so the path of the separate sound file is replaced. */
    shownState: (state: TranscribeState): TranscribeState =>
      adopted && state.job?.videoPath === adopted.audioPath
        ? { ...state, job: { ...state.job, videoPath: adopted.videoPath } }
        : state,

    /** Stops all work for a project. Returns whether there was any. */
    cancel(projectId: unknown): boolean {
      if (!isValidId(projectId)) return false;
      const passStopped = dictPasses.stop(projectId);
      const entry = entries.get(projectId);
      entry?.hand.abort();
      return entry !== undefined || passStopped;
    },

    stopDictPass: (projectId: unknown): boolean => isValidId(projectId) && dictPasses.stop(projectId),

    /**
     * Used when the application quits. Waiting jobs are stopped too, because they would start as soon as the running
     * one ends.
     */
    stopAll(): void {
      dictPasses.stopAll();
      for (const { hand } of entries.values()) hand.abort();
    },

    /** Copies the controller's progress to the jobs that it has started. */
    onControllerState({ job }: Pick<TranscribeState, 'job'>): void {
      // Aligning existing words isn't listed as a job.
      if (!job || job.phase === 'aligning') return;
      const { progress: percent, phase, startedAt: runAt, provider = 'local' } = job;
      for (const row of takenRows) board.progress(row, { percent, phase, runAt, provider });
    },
  };
}
