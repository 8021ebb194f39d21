// Makes a smaller copy beside a finished film, for a messenger or a church's website.
import { stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { buildToolArgs, stemOf } from '#templates/tools/tool-args.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';

const SHARE_SUFFIX = '-카톡용';
/**
 * This limit only ends a conversion that hangs. On an old computer, converting a sermon takes longer than the sermon
 * itself.
 */
const SHARE_TIMEOUT_MS = 15 * 60_000;
const TIMEOUT_MS_A_SECOND = 6000;
const MAX_PATH = 4096;

const shareOutputPath = (madePath: string) =>
  join(dirname(madePath), `${stemOf(madePath) || '영상'}${SHARE_SUFFIX}.mp4`);
const sharePartPath = (outputPath: string) =>
  join(dirname(outputPath), `.${basename(outputPath, '.mp4')}.part.mp4`);

const isPath = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_PATH && !value.includes('\0') && isAbsolute(value);

export function createShareCopy(
  deps: Pick<ChurchDeps, 'runFfmpeg' | 'probeVideo' | 'fileMarks' | 'resolveOutput' | 'reveal'>,
) {
  /** Aborted when the application quits. No conversion can start afterwards. */
  const stop = new AbortController();
  const { signal } = stop;
  let running: Promise<unknown> | null = null;

  async function compress(input: string, output: string): Promise<void> {
    const { durationSeconds, hasAudio } = await deps.probeVideo(input);
    if (!durationSeconds) throw new Error('the film has no length');
    signal.throwIfAborted();
    const options = { level: 'small' } as const;
    const marks = await deps.fileMarks(input);
    const film = { input, output, durationSeconds, hasAudio, marks };
    const { args } = buildToolArgs({ tool: 'compress', options, ...film });
    const timeoutMs = Math.max(SHARE_TIMEOUT_MS, TIMEOUT_MS_A_SECOND * durationSeconds);
    await deps.runFfmpeg(args, { signal, killSignal: 'SIGKILL', timeoutMs });
    if ((await fileSize(output)) === 0) throw new Error('ffmpeg wrote nothing');
  }

  async function make(madePath: string) {
    const path = shareOutputPath(madePath);
    const [film, copy] = await Promise.all([stat(madePath), stat(path).catch(() => null)]);
    const isFresh = copy?.isFile() && copy.size > 0 && copy.mtimeMs >= film.mtimeMs;
    if (!isFresh) await replaceThrough(path, sharePartPath(path), (part) => compress(madePath, part));
    try {
      deps.reveal(path);
    } catch {
      // The copy exists even if it can't be shown in its folder.
    }
    return { ok: true as const, path, bytes: await fileSize(path) };
  }

  return {
    /** Accepts only films made by the application. Never rejects. */
    async run(payload: unknown): Promise<OkAnswer<{ path: string; bytes: number }>> {
      const filePath = asRecord(payload)?.filePath;
      const madePath = isPath(filePath) && (await deps.resolveOutput(filePath).catch(() => null));
      if (!madePath) return failed('not-ours');
      if (running) return failed('busy');
      if (signal.aborted) return failed('failed');
      const work = make(madePath).catch(() => failed('failed'));
      running = work;
      return work.finally(() => {
        running = null;
      });
    },
    cancel: () => stop.abort(),
    isBusy: () => running !== null,
    idle: async () => running,
  };
}

export const registerShareCopy: ChurchStep = ({ deps }) => {
  const shareCopy = createShareCopy(deps);
  deps.registerHandle('church:share-copy', (_event, payload) => shareCopy.run(payload));
  deps.busyTests.set(shareCopy.isBusy, 'file');
  return shareCopy;
};
