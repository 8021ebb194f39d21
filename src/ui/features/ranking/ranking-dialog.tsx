import { RefreshCw, X } from 'lucide-react';
import { useMemo, useState } from 'react';
import { RANKING_TEXTS } from '#editing/layers/ko-ranking.ts';
import {
  fillRankingSlots,
  hereScene,
  RANK_COUNTS,
  type RankScene,
  type RankSlotBoard,
  rankingBoardProblem,
  rankingCommands,
  rankingScenes,
  sceneLength,
} from '#editing/layers/ranking.ts';
import { same } from '#shared/project/checks/fields.ts';
import { newId, type Project } from '#shared/project/project-types.ts';
import { clockSeconds, clockText } from '#shared/time-text.ts';
import { type PickedClips, proposalsOf } from '#ui/features/pick/pick.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Segmented, Slider } from '#ui/kit/controls/fields.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import type { FlowApply } from '#ui/places/steps.ts';
import { RANKING } from './ko-ranking.ts';
import styles from './ranking.module.css';

const COUNTS = Array.from(
  { length: RANK_COUNTS.max - RANK_COUNTS.min + 1 },
  (_, step) => RANK_COUNTS.min + step,
);
const NEW_BOARD: RankSlotBoard = { count: 5, slots: Array.from({ length: RANK_COUNTS.max }, () => ({})) };

interface RankingDialogProps {
  project: Project;
  startAt: number;
  onClips: (clips: PickedClips, flow: FlowApply) => void;
  onClose: () => void;
}

export function RankingDialog({ project, startAt, onClips, onClose }: RankingDialogProps) {
  const [board, setBoard] = useState(NEW_BOARD);
  const [at, setAt] = useState(startAt);
  /** Keys of scenes that the user has rejected. They aren't offered again. */
  const [refused, setRefused] = useState<readonly string[]>([]);
  /** The board for which no scene was found. */
  const [stuck, setStuck] = useState<RankSlotBoard | null>(null);
  const scenes = useMemo(() => rankingScenes(project, proposalsOf(project)?.candidates ?? []), [project]);
  const { playbackUrl: src = '', durationSeconds = 0 } = project.source ?? {};
  const slots = board.slots.slice(0, board.count);
  const problem = rankingBoardProblem(board);
  const here = hereScene(project, at).ranges[0]!;
  const spoken = project.transcript?.sentences.filter(
    ({ start, end }) => start < here.end && end > here.start,
  );

  const put = (place: number, scene?: RankScene) =>
    setBoard({ ...board, slots: board.slots.with(place, { scene }) });
  const fill = () => {
    const next = fillRankingSlots(board, scenes);
    setBoard(next);
    if (rankingBoardProblem(next)?.kind === 'missing') setStuck(next);
  };
  const swap = (place: number, { ranges }: RankScene) => {
    const keys = [...refused, ...scenes.filter((scene) => same(scene.ranges, ranges)).map(({ key }) => key)];
    const offered = scenes.filter(({ key }) => !keys.includes(key));
    // Without the other empty slots, this one gets the best remaining scene.
    const others = slots.filter((slot, index) => index !== place && slot.scene);
    const { scene } = fillRankingSlots({ count: others.length + 1, slots: [{}, ...others] }, offered)
      .slots[0]!;
    setRefused(scene ? keys : []);
    if (scene) put(place, scene);
    else setStuck(board);
  };
  const make = () => {
    const clipId = newId();
    onClose();
    onClips(
      { commands: rankingCommands(project, board, clipId, newId), clipIds: [clipId] },
      { from: 'ranking' },
    );
  };
  const seconds = Math.round(slots.reduce((sum, { scene }) => sum + (scene ? sceneLength(scene) : 0), 0));

  return (
    <Dialog
      title={RANKING.title}
      onClose={onClose}
      actions={
        <>
          <p
            className={styles.problem}
            role="status"
            data-wrong={stuck === board || (problem && problem.kind !== 'missing') || undefined}
          >
            {stuck === board ? RANKING.noMore : (problem?.text ?? RANKING.ready(seconds))}
          </p>
          <Button off={problem?.kind !== 'missing' && RANKING.isFull} onClick={fill}>
            {RANKING.fill}
          </Button>
          <Button kind="main" off={problem?.text} onClick={make}>
            {RANKING.make}
          </Button>
        </>
      }
    >
      <p>{RANKING.hint}</p>
      <div className={styles.body}>
        <div className={styles.source}>
          <div className={styles.picture}>
            <VideoStill src={src} at={at} />
          </div>
          <div className={styles.scrub}>
            <Slider
              label={RANKING.place}
              value={at}
              min={0}
              max={durationSeconds}
              step={0.5}
              onChange={setAt}
            />
            <time>{clockText(at)}</time>
          </div>
          <p className={styles.spoken}>{spoken?.map(({ text }) => text).join(' ')}</p>
        </div>
        <div className={styles.board}>
          <Segmented
            label={RANKING.count}
            value={String(board.count)}
            choices={COUNTS.map((count) => ({ value: String(count), label: RANKING.upTo(count) }))}
            onChange={(count) => setBoard({ ...board, count: Number(count) })}
          />
          <ol>
            {slots.map(({ scene }, place) => {
              const rank = RANKING_TEXTS.rank(place + 1);
              const start = scene?.ranges[0]?.start ?? 0;
              const isWrong = problem?.kind !== 'missing' && problem?.ranks.includes(place + 1);
              return (
                <li key={rank} data-wrong={isWrong || undefined}>
                  <strong>{rank}</strong>
                  {scene ? (
                    <button type="button" className={styles.scene} onClick={() => setAt(start)}>
                      <span>{scene.label}</span>
                      <small>{RANKING.scene(clockText(start), clockSeconds(sceneLength(scene)))}</small>
                    </button>
                  ) : (
                    <span className={styles.empty}>{RANKING.empty}</span>
                  )}
                  {scene && (
                    <>
                      <IconButton
                        icon={<RefreshCw size={14} />}
                        label={RANKING.another(rank)}
                        onClick={() => swap(place, scene)}
                      />
                      <IconButton
                        icon={<X size={14} />}
                        label={RANKING.clear(rank)}
                        onClick={() => put(place)}
                      />
                    </>
                  )}
                  <Button
                    aria-label={RANKING.putHere(rank)}
                    onClick={() => put(place, hereScene(project, at))}
                  >
                    {RANKING.here}
                  </Button>
                </li>
              );
            })}
          </ol>
        </div>
      </div>
    </Dialog>
  );
}
