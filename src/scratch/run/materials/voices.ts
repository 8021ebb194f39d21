/** Gets recordings of one or all lines from the server. A file beside each sound tells which request it belongs to. */
import { readdir, readFile } from 'node:fs/promises';
import { extname, join, parse } from 'node:path';
import { cleaned, isListOf, isOneOf, isWholeWithin, tidied } from '#ai/create/field-rules.ts';
import { fileSize } from '#kit/file-facts.ts';
import { jsonOf } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';
import { isFlowFile } from '#shared/scratch/ids.ts';
import { SCENES_MAX, SCRATCH_LANGUAGES } from '#shared/scratch/plan.ts';
import { isUuid } from '#shared/uuid.ts';
import type { MaterialFailure } from '../../channels/requests.ts';
import {
  acknowledge,
  fetchInto,
  type JobCall,
  requireRequestId,
  runJob,
  sha256Of,
  uuidOf,
} from './ai-job.ts';
import { placeInto, writeFailure, writeWhole } from './place.ts';
import { splitVoice, type VoiceFfmpeg } from './split-voice.ts';

interface Speaker {
  voiceId?: string;
  language?: string;
}

interface Voice {
  ok: true;
  path: string;
  jobId: string;
  seconds?: number;
  tempo?: number;
  /** Set when the recording was already in the folder. */
  skipped?: true;
}

/**
 * Returns the speed-up that the server leaves to the application. Any other value means that the voice already has its
 * final speed.
 */
export const tempoOf = (value: unknown) =>
  typeof value === 'number' && value > 1 && value <= 1.5 ? roundTo(value, 3) : undefined;

/** Returns the id for a line that is recorded separately. The server derives the same id from `set` and `fix`. */
export function voicePartId(set: string, line: number): string {
  const digest = sha256Of(`qx-thumb:voice-part:${set.toLowerCase()}:${Math.max(0, Math.floor(line))}`);
  return uuidOf(digest, '5', (8 + (Number.parseInt(digest[16]!, 16) % 4)).toString(16));
}

const voiceOf = (
  path: string,
  { jobId, seconds, tempo }: { jobId?: unknown; seconds?: unknown; tempo?: unknown },
): Voice => ({
  ok: true,
  path,
  jobId: String(jobId),
  seconds: typeof seconds === 'number' && seconds > 0 ? seconds : undefined,
  tempo: tempoOf(tempo),
});

const soundBeside = (dir: string, stem: string, side: Record<string, unknown> | null) =>
  join(dir, isFlowFile(side?.file) ? side.file : `${stem}.mp3`);

async function received({ dir, requestId }: Pick<JobCall, 'dir' | 'requestId'>, stem: string) {
  const side = asRecord(await readFile(join(dir, `${stem}.json`)).then(jsonOf, () => null));
  const path = soundBeside(dir, stem, side);
  if (side?.requestId !== requestId || (await fileSize(path)) === 0) return null;
  return { side, voice: { ...voiceOf(path, side), skipped: true as const } };
}

const HEARD = 'voice-heard-';
/** The name of a recording that isn't named after a scene. */
export const heardStem = (requestId: string) => HEARD + requestId;
export const hasOwnName = (file: string) => file.startsWith(HEARD);

export interface Sound {
  path: string;
  tempo?: number;
}

/** Answers a request for a line with a copy of the sound that `find` returns, unless the request has one. */
export async function hearAgain(
  { dir, requestId, said }: Pick<JobCall, 'dir' | 'requestId'> & { said: Said },
  find: () => Promise<Sound | null>,
) {
  const stem = heardStem(requestId);
  const known = await received({ dir, requestId }, stem);
  if (known) return known.voice;
  const sound = await find();
  if (!sound) return null;
  const { path, tempo } = sound;
  const file = stem + extname(path);
  const placed = await placeInto(dir, path, file);
  if (!placed.ok) return null;
  // It stays known here, whatever becomes of the other film.
  await writeWhole(
    join(dir, `${stem}.json`),
    JSON.stringify({ requestId, file, tempo, said: saidIn(said) }),
  ).catch(() => {});
  return { ...placed, skipped: true as const };
}

interface Said extends Speaker {
  text: string;
  /** Who has paid for it. */
  account: string | null;
}

const saidIn = ({ account, text, voiceId = '', language = '' }: Said) => [account, text, voiceId, language];

/** Finds a line that was heard before its film was made. No record of a film tells of it. */
export async function heardIn(dir: string, said: Said): Promise<Sound | null> {
  for (const name of await readdir(dir).catch(() => [])) {
    const stem = parse(name).name;
    if (!hasOwnName(name) || name !== `${stem}.json`) continue;
    const side = asRecord(await readFile(join(dir, name)).then(jsonOf, () => null));
    if (same(side?.said, saidIn(said)))
      return { path: soundBeside(dir, stem, side), tempo: tempoOf(side?.tempo) };
  }
  return null;
}

/** Copies a recording into a flow's folder under a name that no scene has. The flow finds it by the id of its request. */
export async function copyVoice(from: string, to: string, file: string) {
  const side = `${parse(file).name}.json`;
  const requestId = asRecord(await readFile(join(from, side)).then(jsonOf, () => null))?.requestId;
  if (!isUuid(requestId)) return null;
  const name = `${heardStem(requestId)}.mp3`;
  const placed = await placeInto(to, join(from, file), name);
  const answer = placed.ok ? await placeInto(to, join(from, side), `${heardStem(requestId)}.json`) : placed;
  return answer.ok ? { ok: true as const, requestId, file: name } : answer;
}

async function speak(call: JobCall, stem: string, { voiceId, language }: Speaker, request: object) {
  const job = await runJob(call, {
    kind: 'scratch',
    ...request,
    voiceId: voiceId || undefined,
    language: isOneOf(SCRATCH_LANGUAGES, language) ? language : undefined,
  });
  if (!job.ok) return job;
  const placed = await fetchInto(call, job, 'audio', () => `${stem}.mp3`);
  return placed.ok ? { ok: true as const, voice: voiceOf(placed.path, job), pauses: job.pauses } : placed;
}

/**
 * After the acknowledgement, only the file beside the sound can answer this request id again. So nothing is
 * acknowledged before that file is written.
 */
async function settle(call: JobCall, stem: string, { jobId, seconds, tempo }: Voice, more?: object | false) {
  const side = JSON.stringify({ requestId: call.requestId, jobId, seconds, tempo, ...more });
  await writeWhole(join(call.dir, `${stem}.json`), side).then(
    () => acknowledge(call, jobId),
    () => {},
  );
}

interface VoiceWish extends Speaker {
  text: string;
  scene: unknown;
  /** Identifies the recording of all lines that this one replaces a part of, and the line's number in it. */
  part?: { set?: string; fix?: number };
  /**
   * Set when the user listened to the voice before the run. Its file isn't named after a scene, because scenes may
   * still be moved.
   */
  heard?: boolean;
  account?: string | null;
}

export async function voiceFor(call: JobCall, wish: VoiceWish): Promise<Voice | MaterialFailure> {
  requireRequestId(call.requestId);
  const { scene, part } = wish;
  const prompt = part ? tidied(wish.text) : cleaned(wish.text);
  if (!prompt || !isWholeWithin(scene, 0, 99)) return failed('invalid');
  const heard = heardStem(call.requestId);
  const stem = wish.heard ? heard : `voice-${scene}`;
  // The user may have listened to it just before the application was closed. Only the run asks for it then.
  const known = (await received(call, heard)) ?? (await received(call, stem));
  if (known) return known.voice;

  const request = part
    ? { option: 'voice-part', prompt, set: part.set, fix: part.fix ?? scene }
    : { option: 'voice', prompt };
  const spoken = await speak(call, stem, wish, request);
  if (!spoken.ok) return spoken;
  const { account = null } = wish;
  await settle(call, stem, spoken.voice, wish.heard && { said: saidIn({ ...wish, account }) });
  return spoken.voice;
}

/** `parts` is null when the recording couldn't be split into lines. This doesn't count as a failure. */
export async function voiceAllFor(
  call: JobCall,
  wish: Speaker & { lines: readonly string[] },
  ffmpeg: VoiceFfmpeg,
): Promise<(Voice & { parts: string[] | null }) | MaterialFailure> {
  const { requestId, dir, signal } = call;
  requireRequestId(requestId);
  const lines = wish.lines.map(tidied);
  if (!isListOf(lines, 1, SCENES_MAX) || lines.includes('')) return failed('invalid');
  const stem = 'voice-all';
  const cut = (voice: Voice) =>
    splitVoice({ file: voice.path, chars: lines.map((line) => [...line].length), dir, signal }, ffmpeg).then(
      (parts) => ({ ...voice, parts }),
      (error): MaterialFailure => {
        const failure = signal?.aborted ? failed('canceled') : writeFailure(error);
        return { ...failure, jobId: voice.jobId, requestId, paidFetchFailed: true };
      },
    );

  const known = await received(call, stem);
  if (known) {
    const { voice, side } = known;
    if (isListOf(side.parts, lines.length, lines.length)) return { ...voice, parts: side.parts.map(String) };
    return side.split === 'failed' ? { ...voice, parts: null } : cut(voice);
  }

  const spoken = await speak(call, stem, wish, { option: 'voice-all', voiceLines: lines });
  if (!spoken.ok) return spoken;
  const answer = spoken.pauses === false ? { ...spoken.voice, parts: null } : await cut(spoken.voice);
  if (answer.ok)
    await settle(call, stem, answer, answer.parts ? { parts: answer.parts } : { split: 'failed' });
  return answer;
}
