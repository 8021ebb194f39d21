/** Reports a flow's progress to every window, with a small picture of each scene that has one. */
import { join } from 'node:path';
import { RecentMap } from '#kit/recent-map.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { isChurch } from '#shared/edition.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type { RunProgress, ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import { progressBoardOf, runSummary } from '../run/run-views.ts';
import { isFinished } from '../run/scene-material.ts';
import type { FlowServices } from './services.ts';
import { scratchThumbOf } from './thumbs.ts';

const THUMBS_KEPT = 200;

export function createStoryBoards({ push, frameOf }: Pick<FlowServices, 'push' | 'frameOf'>) {
  const scratchCardThumbs = new RecentMap<string, string | null>(THUMBS_KEPT);

  async function scratchCardThumb(path: string): Promise<string | null> {
    if (!scratchCardThumbs.has(path)) {
      const thumb = await scratchThumbOf(path, isMovie(path) ? frameOf : undefined).catch(() => null);
      scratchCardThumbs.set(path, thumb && `data:image/jpeg;base64,${thumb}`);
    }
    return scratchCardThumbs.get(path) ?? null;
  }

  return function scratchBoardSender(run: ScratchRun, dir: string) {
    const { flow } = run;
    const live = new Set<string>();
    const inTurn = createSerialQueue();

    /** Updates are sent in order. Each shows the record as it is at the time of sending. */
    function send(fields: Omit<RunProgress, 'flow'>): void {
      inTurn(async () => {
        if (isChurch()) return push('qx:shorts:scratch:run-progress', { flow, ...fields });
        const board = progressBoardOf(
          run,
          live,
          (fields.percent ?? (run.status === 'built' ? 100 : 0)) / 100,
        );
        const cards = [];
        for (const { file, ...card } of board.cards)
          cards.push({ ...card, image: file && (await scratchCardThumb(join(dir, file))) });
        push('qx:shorts:scratch:run-progress', { flow, ...fields, board: { ...board, cards } });
      }).catch(() => {});
    }
    if (!isChurch()) send(runSummary(run));

    return {
      step({ key }: ScratchStep): void {
        live.add(key);
        if (!isChurch()) send(runSummary(run));
      },
      progress(done: number, all: number): void {
        for (const step of run.steps) if (isFinished(step) || run.status === 'paused') live.delete(step.key);
        send({ done, all });
      },
      bake: (percent: number) => send({ phase: 'bake', percent }),
    };
  };
}
