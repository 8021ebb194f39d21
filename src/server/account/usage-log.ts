import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { localMonth } from '#shared/local-time.ts';
import { asRecord } from '#shared/record.ts';
import { jsonOf } from '../http-call.ts';
import type { UsageKind, UsageRow, UsageUnit } from '../requests.ts';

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

/** A local log of successful AI requests, one per line. Never rejects. */
export function createUsageLog(file: string, maxLines = 2000) {
  const inTurn = createSerialQueue();
  const read = () => readFile(file, 'utf8').catch(() => '');

  async function write(row: UsageRow): Promise<true> {
    await mkdir(dirname(file), { recursive: true });
    const before = await read();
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
    /** Adds an entry. Returns whether it was written. */
    async append(value: unknown): Promise<boolean> {
      const row = cleanRow(value);
      return row !== null && inTurn(() => write(row)).catch(() => false);
    },

    /** The entries of a month such as "2026-03" on the user's calendar, newest first. */
    async list(month: unknown): Promise<UsageRow[]> {
      if (typeof month !== 'string' || !/^\d{4}-\d{2}$/.test(month)) return [];
      return linesOf(await inTurn(read))
        .flatMap((line) => cleanRow(jsonOf(line)) ?? [])
        .filter(({ at }) => localMonth(new Date(at)) === month)
        .reverse()
        .sort((one, other) => Date.parse(other.at) - Date.parse(one.at));
    },

    idle: () => inTurn(() => {}),
  };
}
