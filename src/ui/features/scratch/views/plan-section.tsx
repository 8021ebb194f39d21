import { Check, CircleAlert, Clapperboard, Scissors, Undo2 } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { genericBrand, keepBrand, trimScenes } from '#editing/scratch/plan/plan-edits.ts';
import { SCENES_MIN } from '#editing/scratch/plan/planned.ts';
import { picturesToDraw } from '#editing/scratch/run/run-request.ts';
import { plannedSeconds } from '#editing/scratch/text.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { showAsFilmed } from '../flow/as-filmed.ts';
import { isOutdated } from '../flow/ask-plan.ts';
import {
  backToEarlierScript,
  cutPlan,
  editPlan,
  isOld,
  isPreviewing,
  page,
  preparedRun,
  type Script,
} from '../flow/page-state.ts';
import { runScript } from '../flow/run-flow.ts';
import { fetchLost } from '../flow/scene-previews.ts';
import { MESSAGES, PLAN, SETTINGS } from '../ko-scratch.ts';
import { MessageLine, Section, useScrollTo } from './parts.tsx';
import styles from './plan.module.css';
import { SceneCard } from './scene-card.tsx';
import shared from './scratch.module.css';

export function PlanSection({ script }: { script: Script }) {
  const input = useStore(page, (state) => state.input);
  const voiceId = useStore(page, (state) => state.voiceId);
  const hasEarlier = useStore(page, ({ earlierScripts }) => earlierScripts.length > 0);
  const busy = useStore(page, (state) =>
    state.asking ? MESSAGES.planning : isPreviewing(state) && SETTINGS.previewing,
  );
  const isStale = useStore(page, isOutdated);
  const run = useMemo(() => preparedRun(script, { input, voiceId }), [script, input, voiceId]);
  const ref = useScrollTo(run.flow);
  // biome-ignore lint/correctness/useExhaustiveDependencies: an earlier script may have come back
  useEffect(() => {
    fetchLost();
    void showAsFilmed();
  }, [run.flow]);
  const { planned, request } = script;
  const { scenes, asks, brandAsk } = planned.plan;
  const seconds = plannedSeconds(scenes, request.language);
  // Reduces the scenes to the requested length, or by one scene.
  const fewer = Math.max(
    SCENES_MIN,
    Math.min(scenes.length - 1, Math.round((scenes.length * request.seconds) / seconds)),
  );
  const shorter = trimScenes(planned, fewer);
  const isThere = (at: number) =>
    run.scenes[at]!.preview !== undefined || isMovie(script.filmed?.[scenes[at]!.id ?? -1]);
  const videos = run.picks.filter((pick, at) => (pick === 'video' || pick === 'i2v') && !isThere(at)).length;
  const about = PLAN.about(scenes.length, Math.round(seconds)) + PLAN.toDraw(picturesToDraw(run), videos);
  return (
    <Section ref={ref} title={PLAN.title} aside={about}>
      <MessageLine at="plan" />
      {[isStale && MESSAGES.stale, isOld(script) && MESSAGES.oldScript].map(
        (text) =>
          text && (
            <p key={text} className={styles.ask} role="status">
              <CircleAlert size={15} />
              {text}
            </p>
          ),
      )}
      <div className={styles.head}>
        <strong>{run.plan.title}</strong>
        <span>{run.plan.hook}</span>
      </div>
      {asks?.map(({ kind, said, kept, why }) => (
        <p key={kind} className={styles.ask} data-kept={kept}>
          {kept ? <Check size={15} /> : <CircleAlert size={15} />}
          {kept ? PLAN.kept(said) : PLAN.notKept(said, why)}
        </p>
      ))}
      {brandAsk?.map(({ name, generic }) => (
        <div key={name} className={shared.banner}>
          <span>{PLAN.brand(name, generic)}</span>
          <Button kind="quiet" onClick={() => editPlan((before) => keepBrand(before, name))}>
            {PLAN.brandNo}
          </Button>
          <Button onClick={() => editPlan((before) => genericBrand(before, name))}>{PLAN.brandYes}</Button>
        </div>
      ))}
      <ol className={styles.scenes}>
        {scenes.map((_, index) => (
          <SceneCard
            // biome-ignore lint/suspicious/noArrayIndexKey: a card begins anew when the scenes have moved
            key={`${run.flow} ${scenes.length} ${index}`}
            script={script}
            run={run}
            index={index}
            busy={busy}
          />
        ))}
      </ol>
      <div className={shared.actions}>
        {scenes.length > SCENES_MIN && (
          <Button
            icon={<Scissors size={15} />}
            off={busy || (!shorter && PLAN.cantShorten)}
            onClick={() => cutPlan(() => shorter!)}
          >
            {PLAN.shorten(fewer)}
          </Button>
        )}
        {hasEarlier && (
          <Button kind="quiet" icon={<Undo2 size={15} />} off={busy} onClick={backToEarlierScript}>
            {PLAN.earlier}
          </Button>
        )}
        <p className={shared.note}>{PLAN.labelled}</p>
        <Button
          kind="main"
          size="large"
          icon={<Clapperboard size={16} />}
          off={busy || (run.plan.scenes.some(({ text }) => !text) && PLAN.blankLine)}
          onClick={runScript}
        >
          {PLAN.make}
        </Button>
      </div>
    </Section>
  );
}
