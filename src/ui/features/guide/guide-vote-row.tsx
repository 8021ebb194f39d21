import type { KeyboardEvent } from 'react';
import { GUIDE_VOTE_REASONS, type GuideVote } from '#diagnostics/feedback/formats.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { VOTE_COPY } from './ko-guide.ts';

interface GuideVoteRowProps {
  article: string;
  saved?: GuideVote;
  /** The user is being asked for a reason. */
  asking: boolean;
  /** The user has just voted, so the thanks are announced to screen readers. */
  thanked: boolean;
  onYes(): void;
  onNo(): void;
  onReason(reason: NonNullable<GuideVote['reason']>): void;
  onReasonKey(event: KeyboardEvent<HTMLElement>, place: number): void;
}

export function GuideVoteRow({
  article,
  saved,
  asking,
  thanked,
  onYes,
  onNo,
  onReason,
  onReasonKey,
}: GuideVoteRowProps) {
  const echoed = asking || saved?.helpful ? undefined : saved?.reason;
  return (
    <div className="cguide-vote" data-guide-vote={article}>
      <div className="cguide-vote-row">
        <span className="cguide-vote-ask">{VOTE_COPY.ask}</span>
        <Button className="chip" pressed={!asking && saved?.helpful === true} onClick={onYes}>
          {VOTE_COPY.yes}
        </Button>
        <Button
          className="chip"
          data-guide-vote-no
          pressed={asking || saved?.helpful === false}
          onClick={onNo}
        >
          {VOTE_COPY.no}
        </Button>
      </div>
      {asking && (
        <div className="cguide-reasons" role="radiogroup" aria-label={VOTE_COPY.reasonsLabel}>
          <span className="cguide-vote-ask" aria-hidden>
            {VOTE_COPY.reasonsLabel}
          </span>
          {GUIDE_VOTE_REASONS.map((reason, place) => (
            <Button
              key={reason}
              className="chip"
              role="radio"
              aria-checked={false}
              data-guide-reason={reason}
              tabIndex={place === 0 ? 0 : -1}
              onClick={() => onReason(reason)}
              onKeyDown={(event) => onReasonKey(event, place)}
            >
              {VOTE_COPY.reasons[reason]}
            </Button>
          ))}
        </div>
      )}
      {(thanked || echoed) && (
        <p className="cguide-thanks" role={thanked ? 'status' : undefined}>
          {VOTE_COPY.thanks[echoed ?? 'none']}
        </p>
      )}
    </div>
  );
}
