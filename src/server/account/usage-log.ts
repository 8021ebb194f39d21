import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { localMonth } from '#shared/local-time.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { jsonOf } from '../http-call.ts';
import type { UsageKind, UsageRow, UsageUnit } from '../requests.ts';
import { userMark } from './user-mark.ts';

const USAGE_KINDS: readonly UsageKind[] = [
  'recommend',
  'translate',
  'tts',
  'copy',
  'longform',
  'channel',
  'channel-plan',
  'design',
];
const USAGE_UNITS: readonly UsageUnit[] = ['count', 'chars', 'seconds'];
const MAX_AMOUNT = 10_000_000;
const OWNER_ONLY = 0o600;
/** This much of an order's random id tells it from the others in the log. */
const ORDER_MARK_LENGTH = 8;

/** Keeps only these four fields, so that the log contains nothing of a project or a request. */
function cleanRow(value: unknown): UsageRow | null {
  const { at, amount, ...named } = asRecord(value) ?? {};
  const time = typeof at === 'string' ? Date.parse(at) : Number.NaN;
  const kind = USAGE_KINDS.find((each) => each === named.kind);
  const unit = USAGE_UNITS.find((each) => each === named.unit);
  const isAmount = typeof amount === 'number' && amount >= 0 && amount <= MAX_AMOUNT;
  if (Number.isNaN(time) || !kind || !unit || !isAmount) return null;
  return { at: new Date(time).toISOString(), kind, amount: Math.round(amount), unit };
}

const linesOf = (text: string) => text.split('\n').filter((line) => line.trim() !== '');

export type UsageLog = ReturnType<typeof createUsageLog>;

interface UsageLogOptions {
  /** The id of the user who is signed in. */
  account(): string | null;
  maxLines?: number;
}

/** A local log of successful AI requests, one per line. Never rejects. */
export function createUsageLog(file: string, { account, maxLines = 2000 }: UsageLogOptions) {
  const inTurn = createSerialQueue();
  const read = () => readFile(file, 'utf8').catch(() => '');

  const mark = (user = account()) => (user === null ? undefined : userMark(user));

  async function write(row: UsageRow & { by?: string; of?: string[] }): Promise<boolean> {
    await mkdir(dirname(file), { recursive: true });
    const before = await read();
    const counted = new Set(linesOf(before).flatMap((line) => listOf(asRecord(jsonOf(line))?.of)));
    if (row.of?.every((order) => counted.has(order))) return false;
    // Starts a new line if the last one was cut off by a crash, so that the new entry isn't lost.
    const added = `${before === '' || before.endsWith('\n') ? '' : '\n'}${JSON.stringify(row)}\n`;
    const lines = linesOf(before + added);
    if (lines.length <= maxLines) await appendFile(file, added, { mode: OWNER_ONLY });
    else {
      const temporaryPath = `${file}.${process.pid}.tmp`;
      await replaceFile(file, `${lines.slice(-maxLines).join('\n')}\n`, { mode: OWNER_ONLY, temporaryPath });
    }
    return true;
  }

  return {
    /**
     * Adds an entry. Returns whether it was written. `orders` are the ids of what was paid for. An answer that is repeated
     * for them, such as after a restart, counts once. `user` is who ordered it, if that isn't who is signed in.
     */
    async append(value: unknown, orders: readonly string[] = [], user?: string): Promise<boolean> {
      const row = cleanRow(value);
      if (!row) return false;
      const of = orders.map((id) => id.slice(0, ORDER_MARK_LENGTH));
      const line = { ...row, by: mark(user), of: of.length > 0 ? of : undefined };
      return inTurn(() => write(line)).catch(() => false);
    },

    /** The user's entries of a month such as "2026-03" on his calendar, newest first. */
    async list(month: unknown): Promise<UsageRow[]> {
      if (typeof month !== 'string' || !/^\d{4}-\d{2}$/.test(month)) return [];
      // Entries that name nobody count for everybody.
      const mine = [undefined, mark()];
      return linesOf(await inTurn(read))
        .map(jsonOf)
        .filter((line) => mine.includes(asRecord(line)?.by as string | undefined))
        .flatMap((line) => cleanRow(line) ?? [])
        .filter(({ at }) => localMonth(new Date(at)) === month)
        .reverse()
        .sort((one, other) => Date.parse(other.at) - Date.parse(one.at));
    },

    idle: () => inTurn(() => {}),
  };
}
