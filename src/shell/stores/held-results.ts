import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { createLateFiles } from '#kit/late-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';

const HELD_KINDS = ['transcript', 'recommend', 'longform'] as const;
export type HeldKind = (typeof HELD_KINDS)[number];

const MIB = 1024 * 1024;
/** A transcript takes up to 13 KB a minute, and users tend to leave long sources running unattended. */
const MAX_BYTES: Readonly<Record<HeldKind, number>> = {
  transcript: 32 * MIB,
  recommend: 4 * MIB,
  longform: 4 * MIB,
};

const isHeldKind = (value: unknown): value is HeldKind => HELD_KINDS.includes(value as HeldKind);

/**
 * Identifies a value. The key may come from the page, so both parts are checked before they are used in a file name.
 */
interface HeldKey {
  projectId?: unknown;
  kind?: unknown;
}

interface HeldDrop extends HeldKey {
  /** Only what the page has taken is dropped, and no newer value that has arrived since. */
  isTaken?: unknown;
}

export type HeldStore = ReturnType<typeof createHeldStore>;

/**
 * Stores the result of a job whose project isn't open, until the page takes it, even after a restart. The project's own
 * files aren't changed, so this can't conflict with the page's saves.
 */
export function createHeldStore(dir: string) {
  /** Without this queue, taking an old value could delete a new one that arrives at the same time. */
  const inTurn = createSerialQueue();
  const files = createLateFiles();
  /**
   * By the path of a value that a page has taken, tells whether that page is still open. The value stays on the disk until
   * the page has saved it, so that the next page or start offers it again if this one ended before.
   */
  const takers = new Map<string, () => boolean>();
  const isTakenNow = (path: string) => takers.get(path)?.() === true;

  const pathOf = ({ projectId, kind }: HeldKey) =>
    isValidId(projectId) && isHeldKind(kind) ? join(dir, `${projectId}.${kind}.json`) : null;

  const readText = async (key: HeldKey) => {
    const path = pathOf(key);
    return path === null || isTakenNow(path) ? null : files.read(path);
  };
  const parse = (text: string | null): unknown => {
    try {
      return text === null ? null : JSON.parse(text);
    } catch {
      return null;
    }
  };

  /** On a full disk, the value is written later. */
  const write = (path: string, text: string) => {
    takers.delete(path);
    return files.write(path, text).catch(() => {});
  };

  const drop = ({ isTaken, ...key }: HeldDrop) =>
    inTurn(async () => {
      const path = pathOf(key);
      if (path === null || (!takers.delete(path) && isTaken)) return false;
      return files.remove(path);
    });

  const heldKinds = async () => {
    const written = await readdir(dir).catch(() => []);
    const names = new Set([...written, ...files.unwrittenPaths().map((path) => basename(path))]);
    for (const path of takers.keys()) if (isTakenNow(path)) names.delete(basename(path));
    const held = new Map<string, HeldKind[]>();
    for (const name of [...names].sort()) {
      const [projectId, kind, json, ...rest] = name.split('.');
      if (!isValidId(projectId) || !isHeldKind(kind) || json !== 'json' || rest.length > 0) continue;
      held.set(projectId, [...(held.get(projectId) ?? []), kind]);
    }
    return held;
  };

  return {
    drop,

    /** Whether quitting now would lose a value. */
    hasUnwritten: files.hasUnwritten,

    /** Returns the kinds of stored results for every project. */
    async list(): Promise<Record<string, HeldKind[]>> {
      return Object.fromEntries(await heldKinds());
    },

    /**
     * Stores a value for a project and kind. A transcript replaces the one before. Whatever else still waits there was paid
     * for by itself, so the value then becomes a list with the latest at the end. On a full disk it can be taken at once,
     * too, and is written later.
     */
    async put({ value, ...key }: HeldKey & { value?: unknown }) {
      const path = pathOf(key);
      const own = path === null ? undefined : jsonOf(value);
      if (path === null || own === undefined) return failed('invalid');
      return inTurn(async () => {
        const waiting = key.kind === 'transcript' ? null : parse(await readText(key));
        const text = waiting === null ? own : JSON.stringify([waiting, value].flat());
        if (Buffer.byteLength(text) > MAX_BYTES[key.kind as HeldKind]) return failed('too-big');
        await write(path, text);
        return { ok: true as const };
      });
    },

    /**
     * Changes a value without letting the page take it meanwhile. A value that was taken stays removed, and undefined
     * leaves it unchanged.
     */
    async change(key: HeldKey, change: (value: unknown) => unknown): Promise<void> {
      const path = pathOf(key);
      if (path === null) return;
      await inTurn(async () => {
        const value = parse(await readText(key));
        const text = value === null ? undefined : jsonOf(change(value));
        if (text !== undefined && Buffer.byteLength(text) <= MAX_BYTES[key.kind as HeldKind]) {
          await write(path, text);
        }
      });
    },

    /**
     * Returns a value once for as long as the page that takes it is open. The page drops it when it is saved. A damaged file
     * is deleted at once.
     */
    take(key: HeldKey, isPageOpen = () => true): Promise<unknown> {
      return inTurn(async () => {
        const text = await readText(key);
        if (text === null) return null;
        const [path, value] = [pathOf(key)!, parse(text)];
        if (value === null) await files.remove(path);
        else takers.set(path, isPageOpen);
        return value;
      });
    },

    async read(key: HeldKey): Promise<unknown> {
      return parse(await readText(key));
    },

    async peek(projectId: unknown): Promise<HeldKind[]> {
      const held = (await heldKinds()).get(projectId as string) ?? [];
      return HELD_KINDS.filter((kind) => held.includes(kind));
    },

    async dropAll(projectId: unknown): Promise<number> {
      const dropped = await Promise.all(HELD_KINDS.map((kind) => drop({ projectId, kind })));
      return dropped.filter(Boolean).length;
    },
  };
}

/** Returns undefined for a value that can't be written as JSON. */
function jsonOf(value: unknown): string | undefined {
  try {
    return value === null ? undefined : JSON.stringify(value);
  } catch {
    return undefined;
  }
}
