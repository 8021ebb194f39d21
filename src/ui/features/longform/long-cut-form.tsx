import { useMemo } from 'react';
import { type CutSettings, LINE_LENGTHS } from '#editing/longform/cut-settings.ts';
import { longformKeepMap } from '#editing/longform/long-cut.ts';
import { type LongformPlan, MAX_LONGFORM_MUST_INCLUDE } from '#editing/longform/plan.ts';
import { wholeRange } from '#editing/proposals/asking/ask.ts';
import { hasSpreadWords } from '#editing/script/heard-times.ts';
import type { Project } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { usePauses } from '#ui/editor/controls/workspace-actions.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { ChoiceChip, FormRow } from '#ui/kit/controls/choice-rows.tsx';
import { NumberInput, Segmented, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useNow } from '#ui/kit/state/use-now.ts';
import { LONG } from './ko-long-cut.ts';
import type { LongCut } from './long-cut-run.ts';
import styles from './longform.module.css';

const LINE_CHOICES = [
  { value: '', label: LONG.lineAuto },
  ...LINE_LENGTHS.map((chars) => ({ value: String(chars), label: LONG.chars(chars) })),
];

interface LongCutProps {
  project: Project;
  long: LongCut;
}

export function LongCutForm({ project, long }: LongCutProps) {
  const { settings, change, wish, setWish, usesAi } = long;
  const { tempo, pause, pauseAuto, fillers, hook, points, lineChars } = settings;
  return (
    <>
      <KeepMapView project={project} settings={settings} plan={null} />
      <FormRow name={LONG.tempo}>
        {/* Each tempo has its own rule for pauses. */}
        <Segmented
          label={LONG.tempo}
          value={tempo}
          choices={LONG.tempos}
          onChange={(next) => change({ tempo: next, pause: undefined })}
        />
      </FormRow>
      <FormRow name={LONG.takeOut}>
        <ChoiceChip on={fillers} onClick={() => change({ fillers: !fillers })}>
          {LONG.fillers}
        </ChoiceChip>
        <ChoiceChip on={pauseAuto} onClick={() => change({ pauseAuto: !pauseAuto })}>
          {LONG.pauses}
        </ChoiceChip>
        {pauseAuto && (
          <span className={styles.rule}>
            {LONG.over}
            <NumberInput
              label={LONG.over}
              unit="초"
              value={pause.overSeconds}
              onSend={(overSeconds) => change({ pause: { ...pause, overSeconds } })}
            />
            {LONG.keep}
            <NumberInput
              label={LONG.keep}
              unit="초"
              value={pause.keepSeconds}
              onSend={(keepSeconds) => change({ pause: { ...pause, keepSeconds } })}
            />
          </span>
        )}
      </FormRow>
      <FormRow name={LONG.add}>
        <ChoiceChip on={hook} onClick={() => change({ hook: !hook })}>
          {LONG.hook}
        </ChoiceChip>
        {(usesAi ? (['numbers', 'chapters'] as const) : (['numbers'] as const)).map((kind) => (
          <ChoiceChip
            key={kind}
            on={points[kind]}
            onClick={() => change({ points: { ...points, [kind]: !points[kind] } })}
          >
            {LONG[kind]}
          </ChoiceChip>
        ))}
        <Select
          label={LONG.lineChars}
          value={String(lineChars ?? '')}
          choices={LINE_CHOICES}
          onChange={(chars) => change({ lineChars: Number(chars) })}
        />
      </FormRow>
      {long.offersAi && (
        <FormRow name={LONG.ai} note={LONG.aiNote}>
          <ChoiceChip on={usesAi} onClick={() => long.setAi(!usesAi)}>
            {LONG.aiOn}
          </ChoiceChip>
          {usesAi && (
            <>
              <Segmented
                label={LONG.target}
                value={wish.target}
                choices={LONG.targets}
                onChange={(target) => setWish({ ...wish, target })}
              />
              <TextField
                className={styles.must}
                label={LONG.must}
                placeholder={LONG.must}
                maxLength={MAX_LONGFORM_MUST_INCLUDE}
                value={wish.mustInclude}
                onChange={(mustInclude) => setWish({ ...wish, mustInclude })}
              />
            </>
          )}
        </FormRow>
      )}
    </>
  );
}

export function LongCutProgress({ project, long }: LongCutProps) {
  const { stage, startedAt, settings, plan } = long.run!;
  const now = useNow(1000);
  const isPlanning = stage === 'planning';
  return (
    <section className={styles.progress} role="status">
      <h1>{LONG.stages[stage]}</h1>
      <p>{isPlanning ? LONG.leave : plan?.summary}</p>
      <KeepMapView project={project} settings={settings} plan={plan} />
      <ProgressBar percent={null} label={LONG.stages[stage]} />
      {isPlanning && (
        <>
          <p className="figures">{clockText(Math.max(0, now - startedAt) / 1000)}</p>
          <div className={styles.ways}>
            <Button onClick={long.skipPlan}>{LONG.skip}</Button>
            <Button kind="quiet" onClick={long.stop}>
              {LONG.stop}
            </Button>
          </div>
        </>
      )}
    </section>
  );
}

/** Shows the whole source as a bar, in which kept parts are bright. */
function KeepMapView({
  project,
  settings,
  plan,
}: {
  project: Project;
  settings: CutSettings;
  plan: LongformPlan | null;
}) {
  const map = useMemo(() => longformKeepMap(project, plan, settings), [project, plan, settings]);
  const hasListened = usePauses(({ measured, failed }) => measured || failed);
  const isListening = !hasListened && project.transcript !== undefined && hasSpreadWords(project.transcript);
  if (!map) return <OutcomeLine outcome={{ text: LONG.nothing, failed: true }} />;
  const { from, to } = wholeRange(project);
  const percent = (seconds: number) => `${(100 * seconds) / (to - from)}%`;
  return (
    <figure className={styles.map}>
      <figcaption>
        <strong className="figures">
          {LONG.lengths(clockText(map.sourceSeconds), clockText(map.keptSeconds))}
        </strong>
        <span>{isListening ? LONG.stages.listening : LONG.counts(map.pauses, map.fillers)}</span>
      </figcaption>
      <svg viewBox={`${from} 0 ${to - from} 1`} preserveAspectRatio="none" role="img" aria-label={LONG.map}>
        <path d={map.keeps.map((keep) => `M${keep.from} 0H${keep.to}V1H${keep.from}Z`).join('')} />
      </svg>
      {plan && (
        <ol>
          {plan.chapters.map(({ title, start, end }) => (
            <li
              key={`${start} ${title}`}
              style={{ left: percent(start - from), width: percent(end - start) }}
            >
              {title}
            </li>
          ))}
        </ol>
      )}
    </figure>
  );
}
