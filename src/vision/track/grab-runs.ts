// Decodes a clip with many short consecutive cuts only once for all of them, in advance of the detection.
import type { SourceSeconds } from '#shared/clocks.ts';
import { asRecord } from '#shared/record.ts';
import type { Piece, RunFrames } from '../detect/face-frames.ts';

/** Seconds. A cut is searched in pieces of this length, so that memory doesn't grow with its length. */
const CHUNK_SECONDS = 15;
const RUN_SECONDS = 20;
const SAME_TIME = 1e-6;

export function piecesOf({ sourceStart, sourceEnd }: Piece): Piece[] {
  const length = Math.max(1, Math.ceil((sourceEnd - sourceStart - SAME_TIME) / CHUNK_SECONDS));
  return Array.from({ length }, (_, index) => ({
    sourceStart: sourceStart + index * CHUNK_SECONDS,
    sourceEnd: Math.min(sourceEnd, sourceStart + (index + 1) * CHUNK_SECONDS),
  }));
}

interface GrabRunOptions {
  isPieceKnown(piece: Piece): boolean;
  areScenesKnown(cut: Piece): boolean;
  grabRun(pieces: Piece[], scenes: boolean): Promise<RunFrames | null>;
  /** Number of simultaneous ffmpeg runs. */
  parallel: number;
}

/** When a function returns undefined, that part must be read or searched separately. */
export function createGrabRuns(
  cuts: readonly Piece[],
  { isPieceKnown, areScenesKnown, grabRun, parallel }: GrabRunOptions,
) {
  const groups: Piece[][] = [];
  for (const cut of cuts) {
    const group = groups.at(-1) ?? [];
    const [start = 0, end = Number.NaN] = [group[0]?.sourceStart, group.at(-1)?.sourceEnd];
    if (Math.abs(cut.sourceStart - end) <= SAME_TIME && end - start < RUN_SECONDS) group.push(cut);
    else groups.push([cut]);
  }
  const runs = groups
    .map((group) => ({
      cuts: group,
      pieces: group.flatMap(piecesOf).filter((piece) => !isPieceKnown(piece)),
    }))
    .filter(({ pieces }) => pieces.length > 0);
  const answers: Promise<RunFrames | null>[] = [];

  function ask(index: number): void {
    const run = runs[index];
    if (!run || answers[index]) return;
    answers[index] = Promise.allSettled([answers[index - parallel]])
      .then(() => grabRun(run.pieces, !run.cuts.every(areScenesKnown)))
      .catch((error) => {
        if (['timeout', 'aborted'].includes(asRecord(error)?.code as string)) throw error;
        return null;
      });
    answers[index].catch(() => {});
  }

  async function runOf(cut: Piece) {
    const index = runs.findIndex((run) => run.cuts.includes(cut));
    if (index < 0) return undefined;
    for (let ahead = 0; ahead <= parallel; ahead++) ask(index + ahead);
    const frames = await answers[index];
    return frames ? { pieces: runs[index]!.pieces, frames } : undefined;
  }

  return {
    /** Returns the frames only once, because they are then removed from memory. */
    async takeFrames(cut: Piece, piece: Piece): Promise<Buffer[] | undefined> {
      const run = await runOf(cut);
      const place = run?.pieces.findIndex(({ sourceStart }) => sourceStart === piece.sourceStart) ?? -1;
      return run?.frames.pieces[place]?.splice(0);
    },

    async scenes(cut: Piece): Promise<SourceSeconds[] | undefined> {
      const run = await runOf(cut);
      if (
        !run ||
        run.pieces[0]!.sourceStart > cut.sourceStart ||
        run.pieces.at(-1)!.sourceEnd < cut.sourceEnd - SAME_TIME
      )
        return undefined;
      return run.frames.scenes.filter((time) => time >= cut.sourceStart - SAME_TIME && time < cut.sourceEnd);
    },
  };
}
