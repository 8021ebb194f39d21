import { Check, Play, Square } from 'lucide-react';
import type { ScratchBoard } from '#shared/scratch/run.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { ProgressBar, Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { page } from '../flow/page-state.ts';
import { canResume, goOn, stopRun } from '../flow/run-flow.ts';
import { type RunState, type RunView, runs } from '../flow/run-state.ts';
import { CARD_STATES, FAILURES, PICK_NAMES, RUN, STAGE_NAMES, WAITING } from '../ko-scratch.ts';
import { Section, useScrollTo } from './parts.tsx';
import styles from './run.module.css';
import { ScenePicture } from './scene-picture.tsx';
import shared from './scratch.module.css';

function Board({
  board: { rail, current, ratio, cards },
  isPaused,
}: {
  board: ScratchBoard;
  isPaused?: boolean;
}) {
  const reached = current === 'done' ? rail.length : rail.indexOf(current);
  return (
    <>
      <ol className={styles.rail}>
        {rail.map((stage, place) => (
          <li key={stage} aria-current={place === reached ? 'step' : undefined}>
            <span>
              {STAGE_NAMES[stage]}
              {place < reached && <Check size={14} />}
            </span>
            <ProgressBar
              label={STAGE_NAMES[stage]}
              percent={place < reached ? 100 : place === reached ? Math.round(ratio * 100) : 0}
            />
          </li>
        ))}
      </ol>
      <ol className={styles.cards}>
        {cards.map(({ said, kind, state, image, moved, fell }, index) => {
          const isAtWork = state === 'drawing' || state === 'moving';
          const pick = fell && !image ? 'card' : kind;
          const shown = isPaused && isAtWork ? 'wait' : state;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a run's scenes never move
            <li key={index} data-state={fell ? 'fell' : shown}>
              <ScenePicture pick={pick} src={image}>
                {isAtWork && !isPaused && <Spinner />}
              </ScenePicture>
              <small>
                {fell
                  ? RUN.fell(PICK_NAMES[kind], image ? RUN.otherPhoto : PICK_NAMES.card)
                  : `${PICK_NAMES[kind]} · ${moved ? RUN.moved : CARD_STATES[shown]}`}
              </small>
              <p>{said}</p>
            </li>
          );
        })}
      </ol>
    </>
  );
}

const countOf = ({ done, all }: RunView) => all > 0 && RUN.count(done, all);

function Running({ view }: { view: RunView }) {
  const { title, board, done, all, percent, startedAt, isStopping, waiting } = view;
  const seconds = Math.max(0, Math.floor((useNow(1000, true) - startedAt) / 1000));
  const ref = useScrollTo(`${startedAt} ${board !== null}`);
  return (
    <Section
      ref={ref}
      title={RUN.running}
      aside={[title, countOf(view), RUN.elapsed(seconds)].filter(Boolean).join(' · ')}
    >
      <div className={shared.actions}>
        <p className={shared.note} role="status">
          {waiting ? failureText(WAITING, waiting) : RUN.mayLeave}
        </p>
        <Button size="large" icon={<Square size={14} />} busy={isStopping} onClick={stopRun}>
          {RUN.stop}
        </Button>
      </div>
      {board ? (
        <Board board={board} />
      ) : (
        <ProgressBar label={RUN.running} percent={percent ?? (all > 0 ? (100 * done) / all : null)} />
      )}
    </Section>
  );
}

function Paused({ view, reason, hasRecord }: NonNullable<RunState['paused']>) {
  const goesOn = hasRecord && canResume(reason);
  // While its script is shown, the button there goes on with it, and what was corrected is made anew.
  const isCorrected = useStore(page, ({ script }) => script?.settings.flow === view.flow);
  const ref = useScrollTo(view);
  return (
    <Section
      ref={ref}
      title={goesOn ? RUN.paused : RUN.failed}
      aside={[view.title, countOf(view)].filter(Boolean).join(' · ')}
    >
      <div className={shared.actions}>
        <div className={styles.why}>
          <p className={reason === 'cancelled' ? undefined : shared.failed} role="alert">
            {failureText(FAILURES.run, reason)}
          </p>
          {goesOn && !isCorrected && <p className={shared.note}>{RUN.nothingLost}</p>}
        </div>
        {goesOn && !isCorrected && (
          <Button kind="main" size="large" icon={<Play size={15} />} onClick={() => void goOn(view.flow)}>
            {RUN.resume}
          </Button>
        )}
      </div>
      {view.board && <Board board={view.board} isPaused />}
    </Section>
  );
}

export function RunSection() {
  const { progress, paused } = useStore(runs, (state) => state);
  return progress ? <Running view={progress} /> : paused && <Paused {...paused} />;
}
