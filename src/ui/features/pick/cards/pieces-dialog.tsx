// Shows the pieces of a combined scene before it becomes a clip. The user can replace a piece by another range, and
// restore it.
import { useState } from 'react';
import { sentencesIn, wholeRange } from '#editing/proposals/asking/ask.ts';
import { replaceCandidatePiece, restoreCandidatePiece } from '#editing/proposals/candidate-cuts.ts';
import type { CandidatePiece, Project, RecommendCandidate } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { RangeSlider } from '#ui/kit/controls/range-slider.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { ASK, PIECES } from '../ko-pick.ts';
import styles from '../pick.module.css';
import { changeSession } from '../pick.ts';

interface PiecesDialogProps {
  project: Project;
  candidate: RecommendCandidate;
  onClose: () => void;
}

type Range = { from: number; to: number };

const rangeOf = ({ startSeconds, endSeconds }: CandidatePiece): Range => ({
  from: startSeconds,
  to: endSeconds,
});
const timesOf = ({ from, to }: Range) => `${clockText(from)} ~ ${clockText(to)}`;

export function PiecesDialog({ project, candidate, onClose }: PiecesDialogProps) {
  const { pieces = [], originalPieces = [] } = candidate;
  const [draft, setDraft] = useState<{ place: number; range: Range } | null>(null);
  const [fault, setFault] = useState<string | null>(null);
  const whole = wholeRange(project);
  const gone = originalPieces.filter(
    (one) =>
      !pieces.some((piece) => piece.startSeconds === one.startSeconds && piece.endSeconds === one.endSeconds),
  );
  const keep = (changed: RecommendCandidate | null, why: string) => {
    setFault(changed ? null : why);
    if (!changed) return;
    setDraft(null);
    changeSession(project.id, ({ candidates }) => ({
      candidates: candidates.map((one) => (one.id === changed.id ? changed : one)),
    }));
  };
  const words = (range: Range) => (
    <p>
      <b className="figures">{timesOf(range)}</b>
      {sentencesIn(project.transcript!, range)
        .map(({ text }) => text)
        .join(' ')}
    </p>
  );
  return (
    <Dialog
      title={PIECES.title}
      wide
      onClose={onClose}
      actions={<Button onClick={onClose}>{PIECES.close}</Button>}
    >
      <ol className={styles.pieces}>
        {pieces.map((piece, place) =>
          draft?.place === place ? (
            <li key={piece.startSeconds}>
              {words(draft.range)}
              <Button
                kind="main"
                onClick={() => keep(replaceCandidatePiece(candidate, place, draft.range), PIECES.overlaps)}
              >
                {PIECES.take}
              </Button>
              <RangeSlider
                labels={ASK.rangeEnds}
                from={Math.round(draft.range.from - whole.from)}
                to={Math.round(draft.range.to - whole.from)}
                max={Math.ceil(whole.to - whole.from)}
                gap={1}
                textOf={(seconds) => clockText(whole.from + seconds)}
                onChange={({ from, to }) =>
                  setDraft({
                    place,
                    range: { from: whole.from + from, to: Math.min(whole.to, whole.from + to) },
                  })
                }
              />
            </li>
          ) : (
            <li key={piece.startSeconds}>
              {words(rangeOf(piece))}
              <Button onClick={() => setDraft({ place, range: rangeOf(piece) })}>{PIECES.change}</Button>
            </li>
          ),
        )}
        {gone.map((piece) => (
          <li key={`gone ${piece.startSeconds}`} data-gone>
            {words(rangeOf(piece))}
            <Button onClick={() => keep(restoreCandidatePiece(candidate, piece), PIECES.noRoom)}>
              {PIECES.restore}
            </Button>
          </li>
        ))}
      </ol>
      <OutcomeLine outcome={fault ? { text: fault, failed: true } : null} />
    </Dialog>
  );
}
