import { Clapperboard, Shuffle, Undo2 } from 'lucide-react';
import type { Ref } from 'react';
import { BASE_FEEL } from '#editing/scratch/run/feels.ts';
import { isChurch } from '#shared/edition.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { askFeels, choicesOf, runFeel } from '../flow/feel-flow.ts';
import { openMade } from '../flow/run-flow.ts';
import { backToEarlierFilm, type FeelsPanel, type Made, runs, type Take } from '../flow/run-state.ts';
import { RESULT } from '../ko-scratch.ts';
import { Section, useScrollTo } from './parts.tsx';
import styles from './run.module.css';
import { ScenePicture } from './scene-picture.tsx';
import shared from './scratch.module.css';

function Feels({ take, feels }: { take: Take; feels: FeelsPanel }) {
  const { state, picked, isStarting, failure } = feels;
  const why = failure ?? (state === 'earlier' ? RESULT.feelsEarlier : undefined);
  const ref = useScrollTo(state);
  return (
    <Section ref={ref} title={RESULT.feels}>
      {state === 'loading' && <PanelState kind="loading" title={RESULT.feelsLoading} />}
      {state === 'failed' && (
        <PanelState
          kind="failed"
          title={RESULT.feelsFailed}
          action={{ label: RESULT.retry, onClick: askFeels }}
        />
      )}
      {(state === 'ready' || state === 'earlier') && (
        <>
          <div className={styles.feels} role="radiogroup" aria-label={RESULT.feels}>
            {choicesOf(take).map(({ key, label, top, said, from, seconds, scenes }) => (
              // biome-ignore lint/a11y/useSemanticElements: a card with a picture and four lines
              <button
                key={key}
                type="button"
                role="radio"
                aria-label={label}
                aria-checked={key === picked}
                disabled={isStarting}
                onClick={() => runs.set({ feels: { state, picked: key } })}
              >
                <ScenePicture pick={take.first.run.picks[from] ?? 'card'} src={take.first.pictures?.[from]} />
                <small>{`${label} · ${RESULT.about(scenes.length, Math.round(seconds))}`}</small>
                <strong>{top}</strong>
                <span>{said}</span>
              </button>
            ))}
          </div>
          <div className={shared.actions}>
            <p className={why ? shared.failed : shared.note} role={why && 'alert'}>
              {why ?? RESULT.feelsHint}
            </p>
            {state === 'earlier' && (
              <Button kind="quiet" size="large" onClick={askFeels}>
                {RESULT.retry}
              </Button>
            )}
            <Button kind="quiet" size="large" onClick={() => runs.set({ feels: null })}>
              {RESULT.close}
            </Button>
            <Button
              kind="main"
              size="large"
              icon={<Clapperboard size={16} />}
              off={!picked && RESULT.pickFirst}
              busy={isStarting}
              onClick={runFeel}
            >
              {picked === BASE_FEEL.id ? RESULT.open : RESULT.runFeel}
            </Button>
          </div>
        </>
      )}
    </Section>
  );
}

export function ResultSection({ made, ref }: { made: Made; ref: Ref<HTMLElement> }) {
  const { title, pictures, lacks, take } = made;
  const { feels, earlierFilms } = useStore(runs, (state) => state);
  return (
    <>
      <Section ref={ref} title={RESULT.title} aside={title}>
        <div className={styles.strip}>
          {[...new Set(pictures)].map((src) => src && <ScenePicture key={src} pick="image" src={src} />)}
        </div>
        <div className={shared.actions}>
          <p className={styles.lacks}>{lacks}</p>
          {earlierFilms.length > 0 && !feels && (
            <Button kind="quiet" size="large" icon={<Undo2 size={15} />} onClick={backToEarlierFilm}>
              {RESULT.earlierFilm}
            </Button>
          )}
          {take?.first.run.planId && !isChurch() && !feels && (
            <Button size="large" icon={<Shuffle size={15} />} onClick={askFeels}>
              {RESULT.feels}
            </Button>
          )}
          <Button size="large" onClick={() => void openMade(made)}>
            {RESULT.open}
          </Button>
        </div>
      </Section>
      {take && feels && <Feels take={take} feels={feels} />}
    </>
  );
}
