/**
 * Converts sound recordings and broadcast files to MP4 when they are added to the source library. All later steps then
 * work with an ordinary video. One conversion runs at a time.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, readdir, realpath, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { fileSize, freeBytesOf } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { isProcessAlive } from '#kit/process/process-alive.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import { asFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { clamp } from '#shared/numbers.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import type { ConversionKind, IntakeProgress } from '../requests.ts';
import { createIntakeCache, intakeCacheKey } from './intake-cache.ts';
import { IntakeFailure, intakeKind } from './intake-kinds.ts';
import {
  audioStillArgs,
  INTAKE_STILL,
  type IntakePlan,
  type ProbeFacts,
  planIntake,
  readProbe,
  remuxArgs,
  soundLengthArgs,
  transcodeArgs,
} from './intake-plan.ts';

/** The free disk space must be at least this many times the size of the input. */
const SPACE_FACTOR = { remux: 1.1, transcode: 1.5 };
const AUDIO_BYTES_PER_SECOND = 65_536;
/** On Windows, an ffmpeg that was just killed keeps its file open for a moment. */
const REMOVAL = { recursive: true, force: true, maxRetries: 5, retryDelay: 200 };

export type IntakeServices = Pick<
  ChurchDeps,
  | 'userDataDir'
  | 'intakeTempDir'
  | 'shippedAssetsDir'
  | 'ffprobePath'
  | 'runFfmpeg'
  | 'persistMoved'
  | 'keepAwake'
> & { freeBytes?: typeof freeBytesOf };

interface Prepared {
  /** Path of the file to use from now on. */
  path: string;
  /** File name as the user knows it. */
  name: string;
  /** The kind of conversion that was finally used. */
  kind: ConversionKind | 'as-is';
  /** True when an earlier conversion was reused. */
  reused: boolean;
}

interface Run {
  signal: AbortSignal;
  send(progress: IntakeProgress): void;
}

interface Job {
  src: string;
  size: number;
  facts: ProbeFacts;
  plan: Exclude<IntakePlan, { mode: 'refuse' }>;
  dir: string;
  out: string;
}

export type ChurchIntake = ReturnType<typeof createChurchIntake>;

export function createChurchIntake(deps: IntakeServices) {
  const { freeBytes = freeBytesOf } = deps;
  const tempDir = join(deps.intakeTempDir, 'church-intake');
  const image = join(deps.shippedAssetsDir, 'canvas-backgrounds', `${INTAKE_STILL.backdrop}.png`);
  const cache = createIntakeCache(join(deps.userDataDir, 'church-intake.json'));
  const removeDir = (dir: string) => rm(dir, REMOVAL).catch(() => {});
  // Another instance with its own user data may share this temporary folder and be converting, so its files stay.
  const isLeftOver = (name: string) => !/^\d+-/.test(name) || !isProcessAlive(Number.parseInt(name, 10));
  const swept = readdir(tempDir).then(
    (names) => Promise.all(names.filter(isLeftOver).map((name) => removeDir(join(tempDir, name)))),
    () => {},
  );
  let current: { stop: AbortController; work: Promise<Prepared> } | null = null;

  const probe = (src: string, { signal }: Run): Promise<ProbeFacts | null> =>
    runProcess(deps.ffprobePath(), ['-v', 'error', '-show_streams', '-show_format', '-of', 'json', src], {
      signal,
    })
      .then(({ stdout }) => readProbe(JSON.parse(stdout)))
      .catch(() => null);

  const soundSeconds = (src: string, { signal }: Run): Promise<number | null> =>
    deps.runFfmpeg(soundLengthArgs(src), { signal, killSignal: 'SIGKILL' }).then(
      ({ stdout }) => parseProgress(stdout),
      () => null,
    );

  /**
   * Runs one conversion and returns whether it produced a video. Throws when the disk is full or the user cancelled,
   * since another conversion would fail as well.
   */
  async function step(kind: ConversionKind, args: string[], job: Job, { signal, send }: Run) {
    const { durationSeconds } = job.facts;
    const needed =
      kind === 'audio' ? durationSeconds * AUDIO_BYTES_PER_SECOND : job.size * SPACE_FACTOR[kind];
    if ((await freeBytes(job.dir)) < needed) throw new IntakeFailure('intake-space');
    signal.throwIfAborted();
    send({ kind, ratio: null });
    let unfinished = '';
    const onStdout = (text: string) => {
      const lines = (unfinished + text).split('\n');
      unfinished = lines.pop()!;
      const seconds = parseProgress(lines.join('\n'));
      if (seconds !== null && durationSeconds > 0)
        send({ kind, ratio: clamp(seconds / durationSeconds, 0, 1) });
    };
    try {
      await deps.runFfmpeg(args, { signal, killSignal: 'SIGKILL', onStdout });
      return (await fileSize(job.out)) > 0;
    } catch (error) {
      signal.throwIfAborted();
      if (errorFailCode(error) === 'space') throw new IntakeFailure('intake-space');
      await rm(job.out, { force: true });
      return false;
    }
  }

  async function encode(job: Job, run: Run): Promise<ConversionKind> {
    const { src, out, dir } = job;
    const { mode, audioCopy, deinterlace } = job.plan;
    if (mode === 'audio') {
      const seconds = await soundSeconds(src, run);
      const still = seconds && audioStillArgs({ image, audio: src, seconds, out, audioCopy });
      if (still && (await step(mode, still, job, run))) return mode;
      throw new IntakeFailure('intake-failed');
    }
    const { codec, width, height, colours } = job.facts.video!;
    const remux = remuxArgs({ src, out, audioCopy, hevc: codec === 'hevc' });
    if (mode === 'remux' && (await step(mode, remux, job, run))) return mode;
    const toFilm = await asFilmColours(colours, join(dir, 'colours.cube'));
    const transcode = transcodeArgs({ src, out, deinterlace, width, height, toFilm });
    if (await step('transcode', transcode, job, run)) return 'transcode';
    throw new IntakeFailure('intake-failed');
  }

  async function convert(filePath: string, kind: 'audio' | 'broadcast', run: Run): Promise<Prepared> {
    const { signal } = run;
    const name = basename(filePath);
    const persist = async (path: string) => {
      const stored = await deps.persistMoved(path, { signal });
      signal.throwIfAborted();
      return stored.filePath;
    };
    await swept;
    const src = await realpath(filePath).catch(() => null);
    const file = src ? await stat(src).catch(() => null) : null;
    if (!src || !file?.isFile() || file.size === 0) throw new IntakeFailure('intake-unreadable');
    const key = intakeCacheKey({ realPath: src, size: file.size, mtimeMs: file.mtimeMs });
    const known = await cache.find(key);
    if (known) return { path: await persist(known.path), name, kind: known.kind, reused: true };

    const facts = await probe(src, run);
    const plan = planIntake(kind, facts);
    if (plan.mode === 'refuse')
      throw new IntakeFailure(plan.reason === 'no-audio' ? 'intake-no-audio' : 'intake-unreadable');
    const dir = join(tempDir, `${process.pid}-${randomBytes(8).toString('hex')}`);
    const out = join(dir, 'out.mp4');
    try {
      await mkdir(dir, { recursive: true });
      const taken = await encode({ src, size: file.size, facts: facts!, plan, dir, out }, run);
      const path = await persist(out);
      await cache.remember({ key, path, kind: taken, size: await fileSize(path) });
      return { path, name, kind: taken, reused: false };
    } finally {
      await removeDir(dir);
    }
  }

  return {
    /** Rejects with an `IntakeFailure`, or with another error when the file could not be stored. */
    async prepare(filePath: string, options: { send?: Run['send'] } = {}): Promise<Prepared> {
      const kind = intakeKind(filePath);
      if (kind === 'unsupported') throw new IntakeFailure('intake-unsupported');
      if (kind === 'as-is') return { path: filePath, name: basename(filePath), kind, reused: false };
      if (current) throw new IntakeFailure('intake-busy');
      const send: Run['send'] = (progress) => {
        try {
          options.send?.(progress);
        } catch {
          // Sending the progress fails when the window is closing, which doesn't matter.
        }
      };
      const stop = new AbortController();
      const work = deps.keepAwake.during('intake', () =>
        convert(filePath, kind, { signal: stop.signal, send }),
      );
      current = { stop, work };
      try {
        return await work;
      } catch (error) {
        throw stop.signal.aborted ? new IntakeFailure('intake-cancelled') : error;
      } finally {
        current = null;
        send({ done: true });
      }
    },

    /** Returns whether a running conversion was told to stop. It removes its files itself. */
    cancel(): boolean {
      if (!current || current.stop.signal.aborted) return false;
      current.stop.abort();
      return true;
    },

    isBusy: () => current !== null,
    idle: () => Promise.allSettled([current?.work]),
  };
}
