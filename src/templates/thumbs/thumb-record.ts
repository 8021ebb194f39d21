/**
 * Stores the state of AI thumbnails: the pictures that arrived, open requests, and the sets with their corrections. It
 * is kept after the application quits, so that nothing is made twice.
 */
import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, readdir, readFile, stat, utimes, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileExists } from '#kit/file-facts.ts';
import { isPathInside } from '#kit/path-inside.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import type { ThumbAspect, ThumbMode } from '#shared/thumb-rules.ts';

const DAY_MS = 24 * 60 * 60_000;
const SERVER_KEEP_MS = DAY_MS;
const BUNDLE_KEEP_MS = 2 * DAY_MS;

export interface Owned {
  /**
   * Where the video was when its first thumbnail was ordered, with a suffix if another one was there before it. `placeOf`
   * tells where it is now.
   */
  inputPath: string;
  /** Identifies the account without storing its id. */
  acct?: string;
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

export interface ThumbHold extends Owned {
  mode: Exclude<ThumbMode, 'fix'>;
  aspect: ThumbAspect;
  requestId: string;
  refUrl: string;
  prompt: string;
  words: string;
  lines: string[];
  second: number;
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
  /** Temporary folder for frames that are being sent to the server. Earlier versions kept corrections in it. */
  dir: string;
  resultsDir: string;
  now(): number;
}

/** Presses with the same key are one request. `which` is the aspect ratio, or the set that is corrected. */
export const keyOf = ({ acct, inputPath }: Owned, mode: ThumbMode, which: string) =>
  JSON.stringify([acct ?? '', inputPath, mode, which]);
const holdKey = (hold: ThumbHold) => keyOf(hold, hold.mode, hold.aspect);

export const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});
const namesIn = (dir: string) => readdir(dir).catch(() => []);
const printAt = (path: string) => quickFingerprint(path).catch(() => null);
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
  /**
   * Pairs of `inputPath` and fingerprint, by which a video is found again after it was moved or renamed. A video that was
   * replaced at its place has several.
   */
  let prints: [string, string][] = [];
  /** The present paths of moved videos, by `inputPath`. */
  const places = new Map<string, string>();
  const asidePath = `${recordPath}.bak`;
  const inTurn = createSerialQueue();
  let seq = 0;
  let isWritable = true;
  let hasAdopted = false;

  const placeOf = (inputPath: string) => places.get(inputPath) ?? inputPath;
  const printsOf = (inputPath: string) =>
    prints.filter(([each]) => each === inputPath).map(([, print]) => print);
  const entries = (): Owned[] => [...slots.values(), ...holds.values(), ...bundles.values()];

  /** Stores what must be on the disk before a request is sent. Rejects when writing fails. */
  const writeFirst = () =>
    inTurn(async () => {
      if (!isWritable) throw new Error('the record of AI thumbnails is left as it is');
      const named = new Set(entries().map(({ inputPath }) => inputPath));
      const record = {
        version: 1,
        seq,
        slots: [...slots],
        holds: [...holds],
        bundles: [...bundles],
        prints: prints.filter(([inputPath]) => named.has(inputPath)),
        places: [...places].filter(([inputPath]) => named.has(inputPath)),
      };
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

  async function restoreSlot(ticket: string, slot: ThumbSlot): Promise<void> {
    const { framePath } = slot;
    const isResult = isPathInside(resultsDir, framePath);
    if (!(isResult || isPathInside(dir, framePath)) || !Number.isFinite(slot.at)) return;
    if (!(await fileExists(framePath))) return;
    if (!isResult) {
      slot.framePath = join(resultsDir, basename(framePath));
      await mkdir(resultsDir, { recursive: true });
      await copyFile(framePath, slot.framePath);
    }
    slots.set(ticket, slot);
  }

  async function sweepUnnamed(folder: string, changedAfter: number): Promise<void> {
    const named = new Set([...slots.values()].map(({ framePath }) => framePath));
    for (const path of (await namesIn(folder)).map((name) => join(folder, name)))
      if (!named.has(path) && (await changedAt(path)) > changedAfter) await remove(path);
  }

  async function restore(): Promise<void> {
    const stored = await read();
    if (!stored) return remove(dir);
    for (const [ticket, slot] of pairsOf<ThumbSlot>(stored.slots, 'framePath', 'inputPath'))
      await restoreSlot(ticket, slot).catch(() => {});
    for (const [, hold] of pairsOf<ThumbHold>(stored.holds, 'requestId', 'prompt', 'inputPath'))
      holds.set(holdKey(hold), hold);
    for (const [id, bundle] of pairsOf<ThumbBundle>(stored.bundles, 'inputPath'))
      if (now() - bundle.at < BUNDLE_KEEP_MS) bundles.set(id, bundle);
    prints = pairsOf<string>(stored.prints);
    for (const [inputPath, path] of pairsOf<string>(stored.places)) places.set(inputPath, path);
    seq = Number.isInteger(stored.seq) ? Number(stored.seq) : 0;
    await write();
    await sweepUnnamed(dir, 0);
    await sweepUnnamed(resultsDir, await changedAt(asidePath));
  }

  function dropSlot([ticket, slot]: [string, ThumbSlot]): Promise<void> {
    slots.delete(ticket);
    return remove(slot.framePath);
  }

  /** Returns where the video is now if it was only renamed, and another one has taken its path. */
  async function renamedTo(inputPath: string, path: string): Promise<string | undefined> {
    const own = printsOf(inputPath);
    const folder = dirname(path);
    const beside = (await namesIn(folder)).map((name) => join(folder, name));
    for (const place of [placeOf(inputPath), ...beside]) {
      const size = (await stat(place).catch(() => null))?.size;
      if (place === path || !own.some((print) => print.startsWith(`${size}:`))) continue;
      if (own.includes((await printAt(place)) ?? '')) return place;
    }
    return undefined;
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

    placeOf,

    /** Returns the `inputPath` of the video that is now at this path. */
    async inputPathOf(path: string): Promise<string> {
      const print = await printAt(path);
      const known = new Set(entries().map(({ inputPath }) => inputPath));
      const last = [...known].find((each) => placeOf(each) === path);
      if (!print || (last && printsOf(last).includes(print))) return last ?? path;

      for (const [inputPath, other] of prints) {
        // The same video at both places is a copy, which has its own thumbnails.
        if (other !== print || !known.has(inputPath) || (await printAt(placeOf(inputPath))) === print)
          continue;
        places.set(inputPath, path);
        return inputPath;
      }

      const earlier = last ?? (known.has(path) ? path : undefined);
      const movedTo = earlier && (await renamedTo(earlier, path));
      if (movedTo) places.set(earlier, movedTo);
      // A video that was replaced by its next version keeps its thumbnails.
      const inputPath = earlier && !movedTo ? earlier : known.has(path) ? `${path}#${print}` : path;
      places.set(inputPath, path);
      // Without thumbnails, an earlier video at this place doesn't count.
      if (!known.has(inputPath)) prints = prints.filter(([each]) => each !== inputPath);
      prints.push([inputPath, print]);
      return inputPath;
    },

    /** Entries without an account are assigned to the first account that asks in this run. */
    async adopt(acct: string): Promise<void> {
      if (hasAdopted) return;
      hasAdopted = true;
      const held = [...holds.values()];
      const untagged = entries().filter((entry) => !entry.acct);
      if (untagged.length === 0) return;
      for (const entry of untagged) entry.acct = acct;
      holds.clear();
      for (const hold of held) holds.set(holdKey(hold), hold);
      await write();
    },

    /** Returns the picture's ticket. The caller must write the state. */
    keepAiSlot(picture: Omit<ThumbSlot, 'at' | 'seq'>): string {
      seq += 1;
      const ticket = randomUUID();
      slots.set(ticket, { ...picture, at: now(), seq });
      return ticket;
    },
  };
}
