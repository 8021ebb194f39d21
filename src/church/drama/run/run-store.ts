/** Stores the records of runs. Each run has one object in memory, which all code reads and changes. */
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { unlessMissing } from '#kit/file-facts.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { rm } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { keepSpareCopy, readOrSpare } from '#kit/spare-copy.ts';
import { asRecord } from '#shared/record.ts';
import { type DramaRun, RUN_ID_RE } from '../drama-types.ts';

const RUN_FILE = 'run.json';
export const RUN_VERSION = 1;
const HALF_FILE = /\.part(\.cube)?$/;

function runOf(text: string): DramaRun | null {
  try {
    const record = asRecord(JSON.parse(text));
    return record?.v === RUN_VERSION && Array.isArray(record.items) ? (record as unknown as DramaRun) : null;
  } catch {
    return null;
  }
}

async function sweepHalfFiles(runDir: string): Promise<void> {
  const names = await readdir(runDir, { recursive: true }).catch(() => []);
  await Promise.allSettled(
    names.filter((name) => HALF_FILE.test(name)).map((name) => rm(join(runDir, name))),
  );
}

export function createRunStore(dir: string) {
  const live = new Map<string, DramaRun>();
  const joinRead = createJoinedWork<DramaRun | null>();
  const inTurn = createSerialQueue();
  let writes = 0;

  /** Rejects when the record exists but can't be read. */
  async function load(id: string): Promise<DramaRun | null> {
    if (!RUN_ID_RE.test(id)) return null;
    return (
      live.get(id) ??
      joinRead(id, async () => {
        const run = await readOrSpare(join(dir, id, RUN_FILE), runOf);
        if (!run) return null;
        // The folder's name is used as the id, because paths are built from it.
        run.id = id;
        // Removes incomplete files. They must be from an earlier start, since no work begins before a run is first
        // read.
        await sweepHalfFiles(join(dir, id));
        live.set(id, run);
        return run;
      })
    );
  }

  const readRun = (id: string) => load(id).catch(() => null);

  async function each(read: typeof load): Promise<DramaRun[]> {
    const runs = await Promise.all(((await readdir(dir).catch(unlessMissing)) ?? []).map(read));
    return runs.filter((run) => run !== null);
  }

  /** The record is copied at the time of the call, so that the last write has the newest state. */
  function writeRun(run: DramaRun): Promise<void> {
    const text = JSON.stringify(run);
    const path = join(dir, run.id, RUN_FILE);
    writes += 1;
    const temporaryPath = `${path}.${process.pid}.${writes}.part`;
    return inTurn(async () => {
      await mkdir(join(dir, run.id), { recursive: true });
      await replaceFile(path, text, { temporaryPath });
      await keepSpareCopy(path);
    });
  }

  return {
    readRun,
    writeRun,
    readable: () => each(readRun).catch(() => []),
    /** Rejects when any record can't be read. */
    all: () => each(load),
    async add(run: DramaRun): Promise<void> {
      live.set(run.id, run);
      await writeRun(run).catch((error) => {
        live.delete(run.id);
        throw error;
      });
    },
    episodeDir: (run: DramaRun, index: number) => join(dir, run.id, String(index)),
    idle: () => inTurn(() => {}),
  };
}
