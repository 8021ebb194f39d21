/**
 * Stores the state of AI thumbnails: the pictures that arrived, open requests, and the sets with their corrections. It
 * is kept after the application quits, so that nothing is made twice.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, stat, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileExists } from '#kit/file-facts.ts';
import { isPathInside } from '#kit/path-inside.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import type { ThumbAspect, ThumbMode } from '#shared/thumb-rules.ts';

const DAY_MS = 24 * 60 * 60_000;
const SERVER_KEEP_MS = DAY_MS;
const BUNDLE_KEEP_MS = 2 * DAY_MS;
const RESULTS_MAX = 120;

export interface Owned {
  /** The fingerprint of the video, by which it is known after it was moved or renamed. */
  video: string;
  /** Where the video was when its thumbnail was ordered. */
  inputPath: string;
  /** Identifies the account without storing its id. */
  acct: string;
}

interface ThumbSlot extends Owned {
  framePath: string;
  at: number;
  bundle: string | null;
  mode: ThumbMode;
  seq: number;
  lines: string[];
  second: number;
  aspect: ThumbAspect;
  /** Identifies the picture within its request, so that downloading a job again adds only missing pictures. */
  origin?: string;
}

/** Only a press with all of this is the same request. */
export interface ThumbWish extends Owned {
  mode: ThumbMode;
  aspect: ThumbAspect;
  prompt: string;
  second: number;
  /** Ticket of the AI picture to start from, or empty for a frame of the video. */
  from: string;
}

export interface ThumbHold extends ThumbWish {
  requestId: string;
  refUrl: string;
  words: string;
  lines: string[];
  sends: number;
  /** True when the server knows the request id. */
  accepted: boolean;
  sentAt: number;
}

export interface ThumbBundle extends Owned {
  at: number;
  /** Number of the last completed correction. */
  used: number;
  closed: boolean;
  /** Number of a correction whose result is still open. */
  pending: number | null;
  pendingPrompt?: string | null;
  pendingRef?: string | null;
  pendingId?: string | null;
  /** When that correction was first sent. */
  pendingAt?: number | null;
  /** How often the correction `failFix` has failed. */
  fails?: number;
  failFix?: number;
}

export interface ThumbRecordOptions {
  recordPath: string;
  /** Temporary folder for frames that are being sent to the server. */
  dir: string;
  resultsDir: string;
  now(): number;
}

export const keyOf = ({ acct, video, mode, aspect, prompt, second, from }: ThumbWish) =>
  JSON.stringify([acct, video, mode, aspect, prompt, second, from]);

export const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});
const namesIn = (dir: string) => readdir(dir).catch(() => []);
const changedAt = async (path: string) => (await stat(path).catch(() => null))?.mtimeMs ?? 0;

/** Returns the pairs of a stored list whose given fields are strings. */
function pairsOf<Entry>(list: unknown, ...texts: (keyof Entry & string)[]): [string, Entry][] {
  return (Array.isArray(list) ? list : []).filter(
    (pair) => typeof pair?.[0] === 'string' && texts.every((name) => typeof pair[1]?.[name] === 'string'),
  );
}

export type ThumbRecord = ReturnType<typeof createThumbRecord>;

export function createThumbRecord({ recordPath, dir, resultsDir, now }: ThumbRecordOptions) {
  const slots = new Map<string, ThumbSlot>();
  const holds = new Map<string, ThumbHold>();
  const bundles = new Map<string, ThumbBundle>();
  const asidePath = `${recordPath}.bak`;
  const inTurn = createSerialQueue();
  let seq = 0;
  let isWritable = true;

  /** Stores what must be on the disk before a request is sent. Rejects when writing fails. */
  const writeFirst = () =>
    inTurn(async () => {
      if (!isWritable) throw new Error('the record of AI thumbnails is left as it is');
      const record = { version: 1, seq, slots: [...slots], holds: [...holds], bundles: [...bundles] };
      await mkdir(dirname(recordPath), { recursive: true });
      await replaceFile(recordPath, JSON.stringify(record));
    });

  /** Returns whether the state is on the disk. After a failure, the next write tries again. */
  const write = () =>
    writeFirst().then(
      () => true,
      () => false,
    );

  /** Returns null when the board starts empty. Rejects for a record that must not be changed. */
  async function read(): Promise<Record<string, unknown> | null> {
    const text = await readFile(recordPath, 'utf8').catch((error) => {
      if (error.code !== 'ENOENT') throw error;
      return null;
    });
    const stored = text === null ? null : asRecord(jsonOf(text));
    if (stored?.version === 1) return stored;
    if (text !== null) await rename(recordPath, asidePath);
    else if ((await namesIn(resultsDir)).length > 0) await writeFile(asidePath, '', { flag: 'a' });
    else return null;
    // The time of this copy tells later starts which pictures the lost record may have named.
    await utimes(asidePath, new Date(), new Date());
    return null;
  }

  async function restore(): Promise<void> {
    const stored = await read();
    await remove(dir);
    if (!stored) return;
    for (const [ticket, slot] of pairsOf<ThumbSlot>(stored.slots, 'framePath', 'inputPath'))
      if (isPathInside(resultsDir, slot.framePath) && (await fileExists(slot.framePath)))
        slots.set(ticket, slot);
    for (const [, hold] of pairsOf<ThumbHold>(stored.holds, 'requestId', 'prompt', 'inputPath'))
      holds.set(keyOf(hold), hold);
    for (const [id, bundle] of pairsOf<ThumbBundle>(stored.bundles, 'inputPath'))
      if (now() - bundle.at < BUNDLE_KEEP_MS) bundles.set(id, bundle);
    seq = Number.isInteger(stored.seq) ? Number(stored.seq) : 0;
    await write();
    const named = new Set([...slots.values()].map(({ framePath }) => framePath));
    const lostAt = await changedAt(asidePath);
    for (const path of (await namesIn(resultsDir)).map((name) => join(resultsDir, name)))
      if (!named.has(path) && (await changedAt(path)) > lostAt) await remove(path);
  }

  function dropSlot([ticket, slot]: [string, ThumbSlot]): Promise<void> {
    slots.delete(ticket);
    return remove(slot.framePath);
  }

  return {
    slots,
    holds,
    bundles,
    write,
    writeFirst,
    dropSlot,
    isLost: ({ sentAt }: Pick<ThumbHold, 'sentAt'>) => now() - sentAt > SERVER_KEEP_MS,
    resultsDir,
    idle: () => inTurn(() => {}),

    /** Everything waits for this first. False means that the record couldn't be read. It is then never written. */
    aiReady: restore().then(
      () => true,
      () => (isWritable = false),
    ),

    /**
     * Returns the picture's ticket. When the folder is full, the oldest picture goes, if possible one of another video. The
     * caller must write the state.
     */
    keepAiSlot(picture: Omit<ThumbSlot, 'at' | 'seq'>): string {
      while (slots.size >= RESULTS_MAX) {
        const kept = [...slots];
        void dropSlot(kept.find(([, { video }]) => video !== picture.video) ?? kept[0]!);
      }
      seq += 1;
      const ticket = randomUUID();
      slots.set(ticket, { ...picture, at: now(), seq });
      return ticket;
    },
  };
}
