import { runProcess } from '#kit/process/run-process.ts';
import { integer, recordOf, text } from '#shared/project/checks/fields.ts';
import type { ServerRequest } from '../types.ts';
import { FIRST_SOUND } from '../whisper/whisper-runner.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';

type SoundFile = Pick<ServerRequest, 'videoPath' | 'cutFrom'> & Partial<Pick<ServerRequest, 'signal'>>;
/** Where a part begins in a source. */
type Place = NonNullable<ServerRequest['cutFrom']>;

/** What a sound is called, so that the answers to it are found again. */
export interface SoundName {
  soundId: string;
  /** Identifies the whole sound, if this is a part of one. */
  wholeId: string;
  /** Where this sound begins in the whole one, in milliseconds. */
  startMs: number;
}

/** A file that was made from another one, with its sound or a part of it. */
export interface SoundCopy {
  copyPath: string;
  /** A copy with the whole sound names no second. */
  source: Pick<Place, 'videoPath'> & Partial<Place>;
}

export type SoundNames = ReturnType<typeof createSoundNames>;

interface SoundNamesOptions {
  ffmpegPath: string;
  /** Returns how many seconds the sound starts after the source. */
  soundStart: (path: string) => Promise<number>;
  cache: AnswerCache;
}

/**
 * Most sounds start some milliseconds after their picture, and others when they are copied to another file. Shorter
 * delays don't count, so that the minutes of a part are recognised all the same.
 */
const HEARD_DELAY_SEC = 0.05;

const cleanName = recordOf<SoundName>(
  { soundId: text(1), wholeId: text(1), startMs: integer(0) },
  { required: ['soundId', 'wholeId', 'startMs'] },
);

const partOf = ({ wholeId }: SoundName, startMs: number): SoundName => ({
  soundId: `${wholeId}+${startMs / 1000}`,
  wholeId,
  startMs,
});

/**
 * Identifies sounds by their stored data. A sound that was downloaded separately keeps it when it is joined with its
 * video, while the decoded sound then begins some samples earlier or later. A part that was cut out was decoded, too, so it
 * is identified by the whole sound and the place where it begins there. So are the copies that the application makes of a
 * video, since their sound is compressed anew.
 */
export function createSoundNames({ ffmpegPath, soundStart, cache }: SoundNamesOptions) {
  const copyKey = (dataId: string) => answerKey(['copy'], dataId);

  /** Returns where a part begins in the whole sound, which may start later than its source. */
  async function startIn({ videoPath, second }: Place): Promise<number> {
    const delay = await soundStart(videoPath);
    const start = second - (delay < HEARD_DELAY_SEC ? 0 : delay);
    return Math.abs(start) < HEARD_DELAY_SEC ? 0 : Math.round(start * 1000);
  }

  async function nameOfFile(path: string, signal?: AbortSignal) {
    const args = ['-v', 'error', '-i', path, ...FIRST_SOUND, '-c', 'copy', '-f', 'hash', '-'];
    const { stdout: dataId } = await runProcess(ffmpegPath, args, { signal, killSignal: 'SIGKILL' });
    const origin = cleanName(await cache.read(copyKey(dataId)));
    return { dataId, ...(origin ?? { soundId: dataId, wholeId: dataId, startMs: 0 }) };
  }

  return {
    /** Returns null when the sound can't be read. */
    async nameOf({ videoPath, cutFrom, signal }: SoundFile): Promise<SoundName | null> {
      try {
        if (!cutFrom) return await nameOfFile(videoPath, signal);
        const whole = await nameOfFile(cutFrom.videoPath, signal);
        return partOf(whole, whole.startMs + (await startIn(cutFrom)));
      } catch {
        return null;
      }
    },

    /** Lets a copy find what was heard of its source, and the other way round. */
    async noteCopy({ copyPath, source }: SoundCopy): Promise<void> {
      const [copy, whole] = await Promise.all([nameOfFile(copyPath), nameOfFile(source.videoPath)]);
      if (copy.dataId === whole.dataId) return;
      const { second } = source;
      // A part that begins before the sound does has the sound from its beginning.
      const skippedMs = second === undefined ? 0 : Math.max(0, await startIn({ ...source, second }));
      const { soundId, wholeId, startMs } =
        second === undefined ? whole : partOf(whole, whole.startMs + skippedMs);
      await cache.write(copyKey(copy.dataId), { soundId, wholeId, startMs });
    },
  };
}
