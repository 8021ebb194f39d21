import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';

const COACH_MAX = 50;

const isPanel = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-z-]{1,32}$/.test(value);

export interface TourState {
  /** True when any version of the tour was seen. */
  seenTour: boolean;
  seenAt: string | null;
  tourVersion: number | null;
}

interface HintState {
  coach: string[];
  coachOff: boolean;
}

const isVersion = (value: unknown): value is number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 99;

function tourFields(record: Record<string, unknown>): TourState {
  const seenTour = record.seenTour === true;
  return {
    seenTour,
    seenAt: typeof record.seenAt === 'string' ? record.seenAt : null,
    // Records without a version are from the time of the first tour.
    tourVersion: !seenTour ? null : isVersion(record.tourVersion) ? record.tourVersion : 1,
  };
}

function hintFields({ coach, coachOff }: Record<string, unknown>): HintState {
  const names = Array.isArray(coach) ? coach.filter(isPanel) : [];
  return { coach: [...new Set(names)].slice(0, COACH_MAX), coachOff: coachOff === true };
}

export type OnboardingStore = ReturnType<typeof createOnboardingStore>;

/**
 * Stores which tour and hints the user has seen. A missing or damaged file counts as nothing seen, because showing the
 * tour twice is better than never. A file that temporarily can't be read is never overwritten.
 */
export function createOnboardingStore(filePath: string, now: () => number = Date.now) {
  const inTurn = createSerialQueue();

  const read = async (): Promise<Record<string, unknown>> => {
    const text = await readFile(filePath, 'utf8').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return '';
      throw error;
    });
    try {
      return asRecord(JSON.parse(text)) ?? {};
    } catch {
      return {};
    }
  };

  /** If writing fails, the user only sees a tour or hint again, so the page doesn't wait for it. */
  const write = async ({ seenTour, seenAt, tourVersion }: TourState, { coach, coachOff }: HintState) => {
    const record = {
      version: 1,
      seenTour,
      seenAt,
      ...(tourVersion !== null && { tourVersion }),
      ...(coach.length > 0 && { coach }),
      ...(coachOff && { coachOff }),
    };
    try {
      await mkdir(dirname(filePath), { recursive: true });
      await replaceFile(filePath, `${JSON.stringify(record, null, 2)}\n`);
    } catch {}
  };

  return {
    async get(): Promise<{ ok: true } & TourState> {
      return { ok: true, ...tourFields(await read().catch(() => ({}))) };
    },

    /** Setting the tour to "not seen" also shows all hints again. */
    async set(seenTour: unknown, version?: unknown) {
      if (typeof seenTour !== 'boolean' || (version !== undefined && !isVersion(version))) {
        return failed('invalid');
      }
      return inTurn(async () => {
        const tour: TourState = seenTour
          ? { seenTour, seenAt: new Date(now()).toISOString(), tourVersion: version ?? 1 }
          : { seenTour, seenAt: null, tourVersion: null };
        const record = seenTour ? await read().catch(() => null) : {};
        if (!record) return failed('unreadable');
        await write(tour, hintFields(record));
        return { ok: true as const, ...tour };
      });
    },

    /** Marks a hint as seen, or switches hints off. Without either, it only returns the state. */
    coach(input?: { panel?: unknown; off?: unknown } | null) {
      return inTurn(async () => {
        const record = await read().catch(() => null);
        if (!record) return { ok: false as const };
        const { coach, coachOff } = hintFields(record);
        const { panel, off } = input ?? {};
        const isNew = isPanel(panel) && !coach.includes(panel);
        const seen = isNew && coach.length < COACH_MAX ? [...coach, panel] : coach;
        const isOff = coachOff || off === true;
        if (seen !== coach || isOff !== coachOff) {
          await write(tourFields(record), { coach: seen, coachOff: isOff });
        }
        return { ok: true as const, seen, off: isOff };
      });
    },
  };
}
