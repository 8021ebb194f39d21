import type { DiagLog } from '#diagnostics/diagnostic-log.ts';
import { roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';

const SPEED_STAGES = [
  'peek',
  'download',
  'transcribe',
  'recommend',
  'retime',
  'flow',
  'editor',
  'precision',
  'drive',
  'cards',
  'dictionary',
] as const;
export type SpeedStage = (typeof SPEED_STAGES)[number];

const MAX_FIELDS = 24;
const MAX_PEEKS = 8;
/** A longer pause means that the user was doing something else, so it isn't measured. */
const SPEED_WAIT_LIMIT_MS = 60 * 60_000;
const FIELD_NAME = /^[a-z][A-Za-z]{0,23}$/;

/**
 * Returns a log line with only numbers and booleans, because the user may send the log. Addresses, titles and names can
 * never get into it. Returns null for an unknown stage.
 */
export function speedLine(stage: unknown, fields: unknown): string | null {
  const record = asRecord(fields);
  if (!SPEED_STAGES.includes(stage as SpeedStage) || !record) return null;
  const kept = Object.entries(record)
    .filter(
      ([name, value]) => FIELD_NAME.test(name) && (typeof value === 'boolean' || Number.isFinite(value)),
    )
    .slice(0, MAX_FIELDS)
    .map(([name, value]) => [name, typeof value === 'number' ? roundTo(value, 1) : value]);
  return `${stage} ${JSON.stringify(Object.fromEntries(kept))}`;
}

const TIMINGS = [
  'wavMs',
  'whisperMs',
  'geminiMs',
  'chunks',
  'cachedChunks',
  'recoveredChunks',
  'parseMs',
  'audioSeconds',
  'refillWindows',
  'refillWords',
  'refillMs',
  'refillDropped',
  'dictFixed',
] as const;

/** Converts the result of a transcription to log fields. Missing values are left out. */
export function transcribeSpeed(result: unknown, ms: number): Record<string, unknown> {
  const { ok, timings, transcript, early } = asRecord(result) ?? {};
  const times = asRecord(timings) ?? {};
  const words = ok === true ? asRecord(transcript)?.words : null;
  return {
    ok: ok === true,
    ms,
    ...Object.fromEntries(TIMINGS.filter((name) => name in times).map((name) => [name, times[name]])),
    ...(times.levelsTimeout === true && { levelsTimeout: true }),
    ...asRecord(times.whisper),
    ...(Array.isArray(words) && { words: words.length }),
    ...(early === true && { early }),
  };
}

const AHEAD_WHY_KEYS = new Map([
  ['busy', 'whyBusy'],
  ['cancelled', 'whyCancelled'],
  ['mismatch', 'whyMismatch'],
  ['too-many', 'whyTooMany'],
  ['transcribe-failed', 'whyTranscribe'],
  ['audio-failed', 'whyAudio'],
  ['no-words', 'whyNoWords'],
  ['no-source', 'whyNoSource'],
  ['model-not-ready', 'whyModel'],
  ['unavailable', 'whyUnavailable'],
]);

/** Converts the reason of a failed early alignment to a field name, because log lines contain no texts. */
export function aheadWhyKey(reason: string): string {
  return AHEAD_WHY_KEYS.get(reason) ?? 'whyOther';
}

export type SpeedLines = ReturnType<typeof createSpeedLines>;

/** Logs how long the steps from a link to its clips took, and how long the user waited between them. */
export function createSpeedLines(log: () => Pick<DiagLog, 'write'> | null, now: () => number = Date.now) {
  /** Time at which the check of each link ended. An entry is removed by the step that measures from it. */
  const peekAt = new Map<string, number>();
  let transcribedAt: number | undefined;

  const writeSpeed = (stage: SpeedStage, fields: Record<string, unknown>) => {
    const line = speedLine(stage, fields);
    if (line) log()?.write('speed', line);
  };

  const waitSince = (since: number | undefined) => {
    const wait = since === undefined ? undefined : now() - since;
    return wait !== undefined && wait <= SPEED_WAIT_LIMIT_MS ? wait : undefined;
  };

  return {
    writeSpeed,

    notePeek(address: string): void {
      peekAt.set(address, now());
      const [first] = peekAt.keys();
      if (peekAt.size > MAX_PEEKS) peekAt.delete(first!);
    },

    /** Returns undefined when there is no earlier time, or when it is too long ago. */
    waitSincePeek(address: string): number | undefined {
      const since = peekAt.get(address);
      peekAt.delete(address);
      return waitSince(since);
    },

    noteTranscribeSpeed(result: { ok: boolean }, startedAt: number): void {
      writeSpeed('transcribe', transcribeSpeed(result, now() - startedAt));
      if (result.ok) transcribedAt = now();
    },

    waitSinceTranscribe(): number | undefined {
      const since = transcribedAt;
      transcribedAt = undefined;
      return waitSince(since);
    },
  };
}
