// Joins the church's card to the end of a video: without encoding when their headers match, else by encoding both.
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { escapeConcatPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { asFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { failed } from '#shared/answer.ts';
import type { ChurchDeps, TailCard } from '../../hub/church-deps.ts';
import type { MediaTools } from '../media-tools.ts';
import { TAIL_SECONDS } from '../requests.ts';
import { sameHeaders, tailPlan } from '../traits.ts';
import { concatCopyArgs, fullEncodeArgs, pictureOf, tailEncodeArgs } from './tail-args.ts';

/** Seconds by which the joined file may differ from the length of both parts. */
const LENGTH_SLACK = 0.5;
const STDERR_KEEP = 4096;
/** Share of the progress for making the card. */
const TAIL_SHARE = 0.1;

interface TailJob extends Pick<TailCard, 'ending' | 'aspect'>, Pick<ChurchDeps, 'cardGraph'> {
  src: string;
  /** The file is created complete or not at all. */
  out: string;
  /** A folder only for this call. The caller removes it. */
  tempDir: string;
  tools: MediaTools;
  signal: AbortSignal;
  onProgress(ratio: number | null): void;
}

type TailAnswer =
  | { ok: true; mode: 'copy' | 'encode' }
  | { ok: false; reason: 'probe' | 'card' | 'ffmpeg' | 'cancelled'; stderr?: string };

async function joinTail(job: TailJob): Promise<TailAnswer> {
  const { src, out, tempDir, ending, aspect, tools, signal, onProgress } = job;
  onProgress(null);
  const traits = await tools.probeFile(src);
  if (!traits) return failed('probe');
  const { width, height, fps } = pictureOf(traits);
  const card = { tempDir, ending, aspect, width, height, frameRate: fps, seconds: TAIL_SECONDS };
  const graph = await job.cardGraph(card).catch(() => null);
  signal.throwIfAborted();
  if (!graph) return failed('card');

  const tail = join(tempDir, 'library-tail.mp4');
  onProgress(0);
  await tools.encode(tailEncodeArgs({ graph, out: tail, traits }), graph.duration, (ratio) =>
    onProgress(ratio * TAIL_SHARE),
  );

  const seconds = traits.durationSeconds + graph.duration;
  const write = (args: string[]) =>
    tools.encode(args, seconds, (ratio) => onProgress(TAIL_SHARE + ratio * (1 - TAIL_SHARE)));
  const copyJoin = async (part: string) => {
    const list = join(tempDir, 'library-tail.txt');
    await writeFile(list, [src, tail].map((path) => `file '${escapeConcatPath(path)}'\n`).join(''));
    await write(concatCopyArgs({ list, out: part }));
    const joined = await tools.probeFile(part);
    return Boolean(joined?.audio && Math.abs(joined.durationSeconds - seconds) <= LENGTH_SLACK);
  };

  let isCopy = tailPlan(traits).mode === 'copy' && sameHeaders(traits, await tools.probeFile(tail));
  await replaceThrough(out, `${out}.part.mp4`, async (part) => {
    isCopy &&= await copyJoin(part).catch(() => false);
    if (isCopy) return;
    onProgress(TAIL_SHARE);
    const toFilm = await asFilmColours(traits.video.colours, join(tempDir, 'colours.cube'));
    await write(fullEncodeArgs({ src, tail, out: part, traits, toFilm }));
  });
  onProgress(1);
  return { ok: true, mode: isCopy ? 'copy' : 'encode' };
}

/** Never rejects. `stderr` lets the caller recognise a full disk. */
export const addTail = (job: TailJob): Promise<TailAnswer> =>
  joinTail(job).catch((error) =>
    job.signal.aborted
      ? failed('cancelled')
      : { ok: false, reason: 'ffmpeg', stderr: String(error).slice(-STDERR_KEEP) },
  );
